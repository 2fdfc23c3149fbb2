import { existsSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { getInstallation } from '../../../services/app/installation';
import { SERIES_FILES } from '../../../services/series/seriesFolders';

/** The series of an installation, found by their folders: opening the registry would write to it. */

export interface LiveSeries {
  slug: string;
  folder: string;
  dbPath: string;
}

export const liveSeriesRoot = (): string => join(getInstallation().userDataFolder, 'series');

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

/** The items of a variable that holds a list, trimmed and without the empty ones. */
export const listIn = (value: string | undefined, separator = ','): string[] =>
  (value ?? '')
    .split(separator)
    .map((item) => item.trim())
    .filter(Boolean);
