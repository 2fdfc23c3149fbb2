import { closeSync, fsyncSync, mkdirSync, mkdtempSync, openSync, realpathSync, rmSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { lockUserData } from '../../../../../desktop';
import { checkpointDatabase, getRawDatabase } from '../../../db/database';
import { getInstallation } from '../../../services/app/installation';
import { copySeries, requireDatabaseAt, requireSeriesIn, withCopyOfSeries, withOpenedSeries } from './copies';
import { userDataHolding } from './liveSeries';
import { timeStamp } from './report';

/** What every run does before it writes into an author's series. */

/**
 * Whether the application that the series belongs to is open. If not, it can't start until this process ends. The
 * database itself can't tell: an application that is idle holds no lock on it.
 */
export function isApplicationOpen(dbPath: string): boolean {
  requireDatabaseAt(dbPath);
  const byPlace = [resolve(dbPath), realpathSync(dbPath)]
    .map((path) => dirname(dirname(path)))
    .flatMap((root) => (basename(root) === 'series' ? dirname(root) : []));
  return [userDataHolding(dbPath), ...byPlace].some((userData) => userData !== undefined && !lockUserData(userData));
}

export function requireApplicationClosed(dbPath: string): void {
  if (!isApplicationOpen(dbPath)) return;
  throw new Error(`Taleweft is open, so nothing was written to ${dbPath}. Close it, then start the run again.`);
}

/** A new folder named after the time, so that a second run never replaces the state before the first. */
export function makeStampedFolder(parent: string, label: string): string {
  mkdirSync(parent, { recursive: true });
  return mkdtempSync(join(parent, `${timeStamp()}-${label}-`));
}

export const backupsFolder = (): string => join(getInstallation().userDataFolder, 'backups');

/** A power cut must not keep the repair and lose its backup. */
export function flushToDisk(path: string): void {
  const file = openSync(path, 'r+');
  try {
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

/** Answers the path of the backup: one file, in a stamped folder below `parent`. */
export async function backUpSeries(dbPath: string, parent = backupsFolder()): Promise<string> {
  const folder = makeStampedFolder(parent, basename(dirname(resolve(dbPath))));
  const backupPath = join(folder, basename(dbPath));
  try {
    await copySeries(dbPath, backupPath);
    requireSeriesIn(backupPath, dbPath);
    // Takes away what that reader left beside it.
    checkpointDatabase(backupPath);
    flushToDisk(backupPath);
  } catch (failure) {
    rmSync(folder, { recursive: true, force: true });
    throw failure;
  }
  return backupPath;
}

/** The series itself is in force. The backup comes before the opening, which may upgrade the file. */
export async function withBackedUpSeries<T>(dbPath: string, job: (backupPath: string) => T | Promise<T>): Promise<T> {
  requireApplicationClosed(dbPath);
  const backupPath = await backUpSeries(dbPath);
  console.log(`  backup   : ${backupPath}`);
  return withOpenedSeries(dbPath, () => job(backupPath));
}

/**
 * One transaction on the series in force around a job that waits; the job's own become savepoints. Sound only because a
 * run has its process and its connection to itself. Nothing is kept of a job that throws, or whose answer `keeps` rejects.
 */
export async function inOneTransaction<T>(
  job: () => T | Promise<T>,
  keeps: (answer: T) => boolean = () => true,
): Promise<T> {
  const raw = getRawDatabase();
  raw.exec('BEGIN IMMEDIATE');
  try {
    const answer = await job();
    if (keeps(answer)) raw.exec('COMMIT');
    return answer;
  } catch (failure) {
    // A job prints its report before the commit, which a full disk can still refuse.
    console.log('  rolled back: no change that this run has reported for the series was kept');
    throw failure;
  } finally {
    if (raw.inTransaction) raw.exec('ROLLBACK');
  }
}

/** A repair of the series at a path, whole or not at all. A dry run is given a copy. */
export const repairSeries = <T>(
  dbPath: string,
  { isDryRun = false }: { isDryRun?: boolean },
  repair: () => T | Promise<T>,
): Promise<T> => (isDryRun ? withCopyOfSeries : withBackedUpSeries)(dbPath, () => inOneTransaction(repair));
