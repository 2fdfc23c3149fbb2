import { randomUUID } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { checkpointDatabase } from '../../db/database';
import { createSeries, listSeries, setActiveSeries } from '../../db/queries/series/series';
import { inRegistryTransaction } from '../../db/registry';
import { isEmptyDatabase, SIDECARS, setDatabaseAside } from '../../files/databaseFiles';
import { moveIntoPlace, syncFile, syncFolder } from '../../files/diskSync';
import { failureMessage } from '../app/failureMessage';
import { createLogger } from '../app/logger';
import { seriesPaths } from './seriesFolders';

/** Early versions kept one story for the whole installation, in one file. It becomes the first series. */

const logger = createLogger('Migration');

export function migrateExistingData(userDataFolder: string): string | null {
  const legacy = join(userDataFolder, 'plotkiln.db');
  if (!existsSync(legacy)) {
    logger.info('No existing plotkiln.db found — fresh install');
    return null;
  }
  const { dbPath, screenwritersDir } = seriesPaths(userDataFolder, 'kelmo', 'plotkiln.db');
  // A power cut has emptied the copy before it was on the disk. One that is missing may have been moved by the author.
  const emptiedSeries = listSeries().find((series) => series.dbPath === dbPath && isEmptyDatabase(dbPath));
  if (listSeries().length > 0 && (!emptiedSeries || isEmptyDatabase(legacy))) {
    logger.info('Registry already has series — skipping migration');
    return null;
  }
  logger.info('Found existing plotkiln.db — migrating to series structure');
  mkdirSync(screenwritersDir, { recursive: true });
  putCopyInPlace(legacy, dbPath);
  if (emptiedSeries) return emptiedSeries.id;

  const id = randomUUID();
  const description = 'Migrated from existing database';
  inRegistryTransaction(() => {
    createSeries(id, { name: 'Kelmo', description }, 'kelmo', dbPath, screenwritersDir);
    setActiveSeries(id);
  });
  logger.info('Created registry entry for "Kelmo" and set as active');
  return id;
}

/** The copy is on the disk, and so is the way to it, before anything lists it. */
function putCopyInPlace(legacy: string, dbPath: string): void {
  const stagedPath = `${dbPath}.part`;
  try {
    copyWhole(legacy, stagedPath);
    syncFile(stagedPath);
  } catch (failure) {
    const why = failureMessage(failure);
    throw new Error(`The story of an earlier version could not be copied from ${legacy} (${why})`, { cause: failure });
  }
  // What stands there may be the series that the author last worked on.
  const keptPath = setDatabaseAside(dbPath);
  if (keptPath) logger.warn(`Kept the database that was there as ${keptPath}`);
  moveIntoPlace(stagedPath, dbPath);
  const root = dirname(dirname(dbPath));
  for (const folder of [root, dirname(root)]) syncFolder(folder);
  logger.info(`Copied DB to ${dbPath}`);
}

/** Copies a database with what it has committed but not yet folded into its file. The original stays as it is. */
function copyWhole(from: string, to: string): void {
  for (const sidecar of ['', ...SIDECARS]) rmSync(to + sidecar, { force: true });
  copyFileSync(from, to);
  for (const sidecar of ['-wal', '-journal'])
    if (existsSync(from + sidecar)) copyFileSync(from + sidecar, to + sidecar);
  checkpointDatabase(to);
}
