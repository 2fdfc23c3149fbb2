import { randomUUID } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { checkpointDatabase } from '../../db/database';
import { createSeries, listSeries, setActiveSeries } from '../../db/queries/series/series';
import { inRegistryTransaction } from '../../db/registry';
import { SIDECARS, setDatabaseAside } from '../../files/databaseFiles';
import { failureMessage } from '../app/failureMessage';
import { createLogger } from '../app/logger';

/** Early versions kept one story for the whole installation, in one file. It becomes the first series. */

const logger = createLogger('Migration');

export function migrateExistingData(userDataFolder: string): string | null {
  const legacy = join(userDataFolder, 'plotkiln.db');
  if (!existsSync(legacy)) {
    logger.info('No existing plotkiln.db found — fresh install');
    return null;
  }
  if (listSeries().length > 0) {
    logger.info('Registry already has series — skipping migration');
    return null;
  }
  logger.info('Found existing plotkiln.db — migrating to series structure');
  const folder = join(userDataFolder, 'series', 'kelmo');
  const screenwritersDir = join(folder, 'screenwriters');
  mkdirSync(screenwritersDir, { recursive: true });

  const dbPath = join(folder, 'plotkiln.db');
  const staged = `${dbPath}.part`;
  try {
    copyWhole(legacy, staged);
  } catch (failure) {
    const why = failureMessage(failure);
    throw new Error(`The story of an earlier version could not be copied from ${legacy} (${why})`, { cause: failure });
  }
  // What stands there may be the series that the author last worked on.
  const kept = setDatabaseAside(dbPath);
  if (kept) logger.warn(`Kept the database that was there as ${kept}`);
  renameSync(staged, dbPath);
  logger.info(`Copied DB to ${dbPath}`);

  const id = randomUUID();
  const description = 'Migrated from existing database';
  inRegistryTransaction(() => {
    createSeries(id, { name: 'Kelmo', description }, 'kelmo', dbPath, screenwritersDir);
    setActiveSeries(id);
  });
  logger.info('Created registry entry for "Kelmo" and set as active');
  return id;
}

/** Copies a database with what it has committed but not yet folded into its file. The original stays as it is. */
function copyWhole(from: string, to: string): void {
  for (const sidecar of ['', ...SIDECARS]) rmSync(to + sidecar, { force: true });
  copyFileSync(from, to);
  for (const sidecar of ['-wal', '-journal'])
    if (existsSync(from + sidecar)) copyFileSync(from + sidecar, to + sidecar);
  checkpointDatabase(to);
}
