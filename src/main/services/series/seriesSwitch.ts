import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { safeName, slugify } from '../../../shared/common/safeName';
import { createSerialQueue } from '../../../shared/common/serialQueue';
import type { SeriesRecord } from '../../../shared/types/series';
import { closeDatabase, openDatabasePath, switchDatabase } from '../../db/database';
import {
  createSeries,
  getActiveSeries,
  getSeriesBySlug,
  requireSeries,
  setActiveSeries,
} from '../../db/queries/series/series';
import { failureMessage } from '../app/failureMessage';
import type { GraphClient } from '../graph/GraphClient';
import { ensureBook } from '../sections/chapterFactory';
import { rebuildGraphForSeriesSwitch } from './GraphRebuilder';
import { purgeSeries } from './seriesPurge';

/** One switch at a time: two of them would leave the graph holding parts of both series. */
const inTurn = createSerialQueue();

/** Opens the file of a series that has one, in place of the open one. What keeps it shut is told in a sentence. */
export function openSeries({ name, dbPath }: SeriesRecord): void {
  // SQLite would make a new file, and the author would find an empty story.
  if (!existsSync(dbPath)) throw new Error(`“${name}” could not be opened because its file is gone: ${dbPath}`);
  try {
    switchDatabase(dbPath);
  } catch (failure) {
    const why = failureMessage(failure);
    throw new Error(`“${name}” could not be opened. Its file is as it was: ${dbPath} (${why})`, { cause: failure });
  }
}

/** Opens `series` in place of the open one. When that fails half-way, the earlier series is open again. */
async function openInstead(series: SeriesRecord, graphClient: GraphClient, open: () => void): Promise<void> {
  const earlier = { path: openDatabasePath(), id: getActiveSeries() };
  try {
    open();
    setActiveSeries(series.id);
    await rebuildGraphForSeriesSwitch(graphClient);
  } catch (failure) {
    if (earlier.path === '') closeDatabase();
    else switchDatabase(earlier.path);
    if (earlier.id) setActiveSeries(earlier.id);
    await rebuildGraphForSeriesSwitch(graphClient);
    throw failure;
  }
}

export function switchSeries(id: string, graphClient: GraphClient): Promise<SeriesRecord> {
  return inTurn(async () => {
    const series = requireSeries(id);
    await openInstead(series, graphClient, () => openSeries(series));
    return series;
  });
}

/** Makes a series with its first book and opens it. When that fails, nothing of it stays behind. */
export function createAndOpenSeries(
  { name, description }: { name: string; description?: string },
  userDataFolder: string,
  graphClient: GraphClient,
): Promise<SeriesRecord> {
  const folderOf = (slug: string): string => join(userDataFolder, 'series', slug);
  // What lies in a folder without a series may be the book of a registry that was lost.
  const isTaken = (slug: string): boolean =>
    getSeriesBySlug(slug) !== null || (existsSync(folderOf(slug)) && readdirSync(folderOf(slug)).length > 0);

  return inTurn(async () => {
    const slug = folderNameFor(name, isTaken);
    if (isTaken(slug)) throw new Error(`A series with slug "${slug}" already exists`);
    const folder = folderOf(slug);
    const dbPath = join(folder, 'taleweft.db');
    mkdirSync(folder, { recursive: true });
    const series = createSeries(randomUUID(), { name, description }, slug, dbPath, join(folder, 'screenwriters'));
    try {
      await openInstead(series, graphClient, () => {
        switchDatabase(dbPath);
        ensureBook(name);
      });
    } catch (failure) {
      purgeSeries(series, userDataFolder);
      throw failure;
    }
    return series;
  });
}

/** A name without its signs and capitals. */
const wordsOf = (name: string): string => safeName(name, '').toLowerCase();

/**
 * The name of a new series' folder. It has room for a to z and digits only, so "Книга 1" and "Роман 1" would share one:
 * where letters are lost, only a story of the same name stands in the way, and any other gets a number.
 */
function folderNameFor(name: string, isTaken: (slug: string) => boolean): string {
  const slug = slugify(name);
  const namesake = getSeriesBySlug(slug);
  if (slug === wordsOf(name) || (namesake && wordsOf(namesake.name) === wordsOf(name))) return slug;
  const wanted = slug || 'series';
  let free = wanted;
  for (let number = 2; isTaken(free); number += 1) free = `${wanted}-${number}`;
  return free;
}
