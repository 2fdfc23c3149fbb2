import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { slugify } from '../../shared/safeName';
import type { SeriesRecord } from '../../shared/types/series';
import { closeDatabase, openDatabasePath, switchDatabase } from '../db/database';
import { createSeries, getActiveSeries, getSeries, getSeriesBySlug, setActiveSeries } from '../db/queries/series';
import { ensureBook } from './chapterFactory';
import type { GraphClient } from './GraphClient';
import { rebuildGraphForSeriesSwitch } from './GraphRebuilder';
import { purgeSeries } from './seriesPurge';

/** One switch at a time: two of them would leave the graph holding parts of both series. */
let lastSwitch: Promise<unknown> = Promise.resolve();

function inTurn<T>(job: () => Promise<T>): Promise<T> {
  const turn = lastSwitch.then(job, job);
  lastSwitch = turn.catch(() => undefined);
  return turn;
}

/** Opens `series` in place of the open one. When that fails half-way, the earlier series is open again. */
async function openInstead(series: SeriesRecord, graphClient: GraphClient, prepare: () => void = () => {}) {
  const earlier = { path: openDatabasePath(), id: getActiveSeries() };
  try {
    switchDatabase(series.dbPath);
    prepare();
    setActiveSeries(series.id);
    await rebuildGraphForSeriesSwitch(graphClient);
  } catch (failure) {
    if (earlier.path === '') closeDatabase();
    else {
      switchDatabase(earlier.path);
      if (earlier.id) setActiveSeries(earlier.id);
    }
    await rebuildGraphForSeriesSwitch(graphClient);
    throw failure;
  }
}

export function switchSeries(id: string, graphClient: GraphClient): Promise<SeriesRecord> {
  return inTurn(async () => {
    const series = getSeries(id);
    if (!series) throw new Error(`Series not found: ${id}`);
    await openInstead(series, graphClient);
    return series;
  });
}

/** A name without a letter a to z or a digit still gets a folder of its own. */
function freeSlug(name: string, userDataFolder: string): string {
  const slug = slugify(name);
  if (slug !== '') return slug;
  const taken = (candidate: string) =>
    getSeriesBySlug(candidate) !== null || existsSync(join(userDataFolder, 'series', candidate));
  let number = 1;
  while (taken(number === 1 ? 'series' : `series-${number}`)) number += 1;
  return number === 1 ? 'series' : `series-${number}`;
}

/** Makes a series with its first book and opens it. When that fails, nothing of it stays behind. */
export function createAndOpenSeries(
  { name, description }: { name: string; description?: string },
  userDataFolder: string,
  graphClient: GraphClient,
): Promise<SeriesRecord> {
  return inTurn(async () => {
    const slug = freeSlug(name, userDataFolder);
    const folder = join(userDataFolder, 'series', slug);
    const dbPath = join(folder, 'taleweft.db');
    if (getSeriesBySlug(slug) || existsSync(dbPath)) throw new Error(`A series with slug "${slug}" already exists`);
    mkdirSync(folder, { recursive: true });
    const series = createSeries(
      randomUUID(),
      { name, description },
      slug,
      dbPath,
      join(dirname(dbPath), 'screenwriters'),
    );
    try {
      await openInstead(series, graphClient, () => ensureBook(name));
    } catch (failure) {
      purgeSeries(series, userDataFolder);
      throw failure;
    }
    return series;
  });
}
