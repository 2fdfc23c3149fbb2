import { randomUUID } from 'node:crypto';
import { existsSync, lstatSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { slugify } from '../../../shared/common/safeName';
import { createSerialQueue } from '../../../shared/common/serialQueue';
import { BUNDLE_DB_ENTRY } from '../../../shared/exchange/bundleFormat';
import type { SeriesRecord } from '../../../shared/types/app/series';
import { createSeries, getSeriesBySlug, listSeries } from '../../db/queries/series/series';
import { moveIntoPlace } from '../../files/diskSync';
import { seriesPaths } from '../series/seriesFolders';

/** Whatever is imported becomes a new series: made in a hidden folder, moved into place, and only then registered. */

export interface ImportTarget {
  slug: string;
  finalDir: string;
  stagingDir: string;
}

const STAGING_PREFIX = '.importing-';
const MAX_VARIANTS = 1000;

/** Two imports of one series would choose the same folder. */
export const afterOtherImports = createSerialQueue();

function freeSlug(desired: string, userDataDir: string): string {
  const base = desired || 'imported-series';
  const isFree = (slug: string): boolean =>
    getSeriesBySlug(slug) === null && !lstatSync(seriesPaths(userDataDir, slug).folder, { throwIfNoEntry: false });
  if (isFree(base)) return base;
  for (let number = 1; number < MAX_VARIANTS; number += 1) {
    const slug = number === 1 ? `${base}-imported` : `${base}-imported-${number}`;
    if (isFree(slug)) return slug;
  }
  throw new Error(`Could not find a free name for "${base}" — ${MAX_VARIANTS} variants are taken.`);
}

export const proposeSlugFor = (name: string, userDataDir: string): string => freeSlug(slugify(name), userDataDir);

/** Only a name that the author typed has to be new; a file keeps its own. */
export function assertTypedNameFree(nameOverride?: string | null): void {
  const typed = nameOverride?.trim().toLowerCase();
  if (!typed) return;
  const namesake = listSeries().find(({ name }) => name.trim().toLowerCase() === typed);
  if (namesake) throw new Error(`You already have a series named “${namesake.name}”. Choose a new name.`);
}

const removeFolder = (folder: string): void => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });

export const discardImport = ({ stagingDir }: ImportTarget): void => removeFolder(stagingDir);

/** An import that was under way when the application ended has left its folder, and nothing else would remove it. */
function removeAbandonedImports(root: string): void {
  for (const name of readdirSync(root)) {
    if (name.startsWith(STAGING_PREFIX) && !name.endsWith(`-${process.pid}`)) removeFolder(join(root, name));
  }
}

/** Chooses the folders; neither exists afterwards. */
export function prepareImportTarget(desiredName: string, fallbackSlug: string, userDataDir: string): ImportTarget {
  const root = join(userDataDir, 'series');
  const slugOfName = slugify(desiredName);
  // The fallback is the sender's word. With a separator or a dot it could lead anywhere, also into another series.
  if (!slugOfName && /[\\/.]/.test(fallbackSlug)) {
    throw new Error(`Refusing to import outside the series directory: ${join(root, fallbackSlug)}`);
  }
  const slug = freeSlug(slugOfName || slugify(fallbackSlug), userDataDir);
  mkdirSync(root, { recursive: true });
  const stagingDir = join(root, `${STAGING_PREFIX}${slug}-${process.pid}`);
  removeAbandonedImports(root);
  removeFolder(stagingDir);
  return { slug, finalDir: seriesPaths(userDataDir, slug).folder, stagingDir };
}

/** Makes the staged folder a series. When that fails, neither folder nor row is left. */
export function landImport(
  target: ImportTarget,
  newId: (() => string) | undefined,
  name: string,
  description: string,
): SeriesRecord {
  const { slug, finalDir, stagingDir } = target;
  try {
    // The author may have made a series of that name meanwhile.
    if (existsSync(finalDir)) throw new Error(`Refusing to import into an existing directory: ${finalDir}`);
    moveIntoPlace(stagingDir, finalDir);
  } catch (failure) {
    discardImport(target);
    throw failure;
  }
  try {
    const [dbPath, screenwritersDir] = [join(finalDir, BUNDLE_DB_ENTRY), join(finalDir, 'screenwriters')];
    return createSeries((newId ?? randomUUID)(), { name, description }, slug, dbPath, screenwritersDir);
  } catch (failure) {
    removeFolder(finalDir);
    throw failure;
  }
}
