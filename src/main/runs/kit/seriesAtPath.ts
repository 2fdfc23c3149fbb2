import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { getTableName } from 'drizzle-orm';
import { closeDatabase, getRawDatabase, initDatabase, readSeriesFile, schema } from '../../db/database';
import { copyDatabase } from '../../db/queries/exchange/stagedCopy';
import { getInstallation } from '../../services/app/installation';
import { withTemporaryFolder } from './series';

/** For runs that are pointed at an author's series by its path. */

/** Opened as a series, any other file would become an empty one, and the run would report that all is well. */
function requireSeries(dbPath: string): void {
  const found = readSeriesFile(dbPath, () => getRawDatabase().pragma('table_list') as { name: string }[]);
  const ours = new Set<string>(Object.values(schema).map(getTableName));
  if (!found.some(({ name }) => ours.has(name))) throw new Error(`${dbPath} is not the database of a series.`);
}

async function withOpened<T>(dbPath: string, job: () => T | Promise<T>): Promise<T> {
  initDatabase(dbPath);
  try {
    return await job();
  } finally {
    closeDatabase();
  }
}

/** The series is neither upgraded nor locked, however long the job takes, and what the job writes is thrown away. */
export function withCopyOfSeries<T>(dbPath: string, job: () => T | Promise<T>): Promise<T> {
  requireSeries(dbPath);
  return withTemporaryFolder(async (folder) => {
    const copyPath = join(folder, 'series.db');
    await copyDatabase(dbPath, copyPath);
    return withOpened(copyPath, job);
  });
}

/** Each backup has a folder of its own, named after the time: a second run never replaces the state before the first. */
async function backUp(dbPath: string): Promise<string> {
  const backups = join(getInstallation().userDataFolder, 'backups');
  mkdirSync(backups, { recursive: true });
  const stamp = new Date().toISOString().replace(/[:.]/g, '-');
  const folder = mkdtempSync(join(backups, `${stamp}-${basename(dirname(resolve(dbPath)))}-`));
  const backupPath = join(folder, basename(dbPath));
  try {
    await copyDatabase(dbPath, backupPath);
  } catch (failure) {
    rmSync(folder, { recursive: true, force: true });
    throw failure;
  }
  return backupPath;
}

/** The backup comes before the opening, which may upgrade the file. */
export async function withBackedUpSeries<T>(dbPath: string, job: () => T | Promise<T>): Promise<T> {
  requireSeries(dbPath);
  console.log(`  backup   : ${await backUp(dbPath)}`);
  return withOpened(dbPath, job);
}
