import { existsSync, readdirSync, realpathSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { applicationDataFolder } from '../../../../../desktop';
import { getInstallation } from '../../../services/app/installation';
import { SERIES_FILES } from '../../../services/series/seriesFolders';

/** The series of an installation, found by their folders: opening the registry would write to it. */

export interface LiveSeries {
  slug: string;
  folder: string;
  dbPath: string;
}

export const liveSeriesRoot = (): string => join(getInstallation().userDataFolder, 'series');

/** The user data of the installed application, which a checkout doesn't take for its own. */
const installedUserData = (): string => join(applicationDataFolder(), 'taleweft');

export const knownUserData = (): string[] => [getInstallation().userDataFolder, installedUserData()];

/** Null when no folder of that name lies directly in the root, or it holds no database. */
export function findLiveSeries(slug: string, root = liveSeriesRoot()): LiveSeries | null {
  const folder = join(root, slug);
  if (dirname(folder) !== join(root, '.')) return null;
  const dbPath = SERIES_FILES.map((file) => join(folder, file)).find(existsSync);
  return dbPath ? { slug, folder, dbPath } : null;
}

export function requireLiveSeries(slug: string, root = liveSeriesRoot()): LiveSeries {
  const series = findLiveSeries(slug, root);
  if (!series) throw new Error(`There is no series in ${join(root, slug)}.`);
  return series;
}

/** By the names of their folders. One that begins with a dot is still being made. */
export function listLiveSeries(root = liveSeriesRoot()): LiveSeries[] {
  const slugs = (existsSync(root) ? readdirSync(root) : []).filter((slug) => !slug.startsWith('.'));
  return slugs.sort().flatMap((slug) => findLiveSeries(slug, root) ?? []);
}

/** The user data that has this database among its series, however the path is spelled and through whatever links. */
export function userDataHolding(dbPath: string): string | undefined {
  const file = realpathSync.native(dbPath);
  return knownUserData().find((userData) =>
    listLiveSeries(join(userData, 'series')).some((series) => realpathSync.native(series.dbPath) === file),
  );
}

/** The items of a variable that holds a list, trimmed and without the empty ones. */
export const listIn = (value: string | undefined, separator = ','): string[] =>
  (value ?? '')
    .split(separator)
    .map((item) => item.trim())
    .filter(Boolean);
