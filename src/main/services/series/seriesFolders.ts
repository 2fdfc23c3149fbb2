import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join, win32 } from 'node:path';
import { safeName, slugify } from '../../../shared/common/safeName';
import type { SeriesRecord } from '../../../shared/types/app/series';
import { readFirstBookTitle } from '../../db/queries/series/firstBookTitle';
import {
  createSeries,
  getActiveSeries,
  getSeriesBySlug,
  listSeries,
  setActiveSeries,
  setSeriesPaths,
} from '../../db/queries/series/series';
import { inRegistryTransaction } from '../../db/registry';
import { isEmptyDatabase } from '../../files/databaseFiles';
import { createLogger } from '../app/logger';

/** Every series has a folder in the user data. The folders hold the stories; the registry only lists them. */

const log = createLogger('Series');

const SERIES_FILE = 'taleweft.db';
/** The story that an early version left keeps the name of its file. */
export const SERIES_FILES = [SERIES_FILE, 'plotkiln.db'];

export function seriesPaths(userDataFolder: string, slug: string, file = SERIES_FILE) {
  const folder = join(userDataFolder, 'series', slug);
  return { folder, dbPath: join(folder, file), screenwritersDir: join(folder, 'screenwriters') };
}

/** A name without its punctuation and capitals; its pictures tell it from others as letters do. */
const wordsOf = (name: string): string =>
  safeName(name, '').toLowerCase() + (name.match(/\p{Extended_Pictographic}/gu) ?? []).join('');

const fitsFolder = (name: string): boolean => wordsOf(name) !== '' && slugify(name) === wordsOf(name);

/**
 * The name of a new series' folder. It has room for a to z and digits only, so "Книга 1" and "Роман 1" would share one:
 * where either name loses letters, only a story of the same name stands in the way, and any other gets a number.
 */
export function chooseFolderName(userDataFolder: string, name: string): string {
  function isTaken(slug: string): boolean {
    const { folder } = seriesPaths(userDataFolder, slug);
    // What lies in a folder without a series may be a book all the same.
    return getSeriesBySlug(slug) !== null || (existsSync(folder) && readdirSync(folder).length > 0);
  }
  const slug = slugify(name);
  const holder = getSeriesBySlug(slug);
  const isNamesake = holder !== null && wordsOf(holder.name) === wordsOf(name);
  const bothFit = fitsFolder(name) && (holder === null || fitsFolder(holder.name));
  if (isNamesake || (bothFit && isTaken(slug))) throw new Error(`A series with slug "${slug}" already exists`);

  const base = slug || 'series';
  let folderName = base;
  for (let number = 2; isTaken(folderName); number += 1) folderName = `${base}-${number}`;
  return folderName;
}

/** The series whose folder a new one of that name would want; by its words, where a folder's name would lose letters. */
export const findSeriesCalled = (name: string): SeriesRecord | null =>
  fitsFolder(name)
    ? getSeriesBySlug(slugify(name))
    : (listSeries().find((series) => wordsOf(series.name) === wordsOf(name)) ?? null);

/**
 * The registry of user data that was moved or copied still names the files in the earlier place. Null when the series
 * has no folder in this one.
 */
export function currentPaths(userDataFolder: string, { slug, dbPath }: Pick<SeriesRecord, 'slug' | 'dbPath'>) {
  // The path may come from another system; that of Windows knows both separators.
  const { folder, ...paths } = seriesPaths(userDataFolder, slug, win32.basename(dbPath));
  return existsSync(folder) ? paths : null;
}

export function followMovedFolders(userDataFolder: string): void {
  for (const series of listSeries()) {
    const paths = currentPaths(userDataFolder, series);
    if (!paths || paths.dbPath === series.dbPath) continue;
    setSeriesPaths(series.id, paths);
    log.info(`"${series.name}" now lies at ${paths.dbPath}`);
  }
}

/** Only the registry knew the name, but a series gives it to its first book, which may still have it. */
function nameOfFound(slug: string, dbPath: string): string {
  try {
    const title = readFirstBookTitle(dbPath);
    return title && slug.startsWith(slugify(title)) ? title : slug;
  } catch (failure) {
    // It is listed all the same: opening it tells the author what is wrong.
    log.warn(`${dbPath} could not be read`, failure);
    return slug;
  }
}

/**
 * Lists the series whose folders the registry doesn't know: it was lost, or the application ended just before a new
 * series got its row. Without an active series, the one written last becomes it.
 */
export function registerUnlistedFolders(userDataFolder: string): SeriesRecord[] {
  const root = join(userDataFolder, 'series');
  const dbPaths = new Set(listSeries().map(({ dbPath }) => dbPath));
  const folders = (existsSync(root) ? readdirSync(root) : [])
    // A name with a dot before it is that of a series still being made.
    .filter((slug) => !slug.startsWith('.') && getSeriesBySlug(slug) === null)
    .flatMap((slug) => {
      const paths = SERIES_FILES.map((file) => seriesPaths(userDataFolder, slug, file)).find(
        ({ dbPath }) => existsSync(dbPath) && !isEmptyDatabase(dbPath),
      );
      return paths && !dbPaths.has(paths.dbPath) ? [{ slug, ...paths, writtenAt: statSync(paths.dbPath).mtimeMs }] : [];
    })
    .sort((one, other) => one.writtenAt - other.writtenAt);

  return inRegistryTransaction(() => {
    const newSeries = folders.map(({ slug, dbPath, screenwritersDir }) =>
      createSeries(randomUUID(), { name: nameOfFound(slug, dbPath) }, slug, dbPath, screenwritersDir),
    );
    const newestSeries = newSeries.at(-1);
    if (newestSeries && getActiveSeries() === null) setActiveSeries(newestSeries.id);
    return newSeries;
  });
}
