import { chmodSync, copyFileSync, existsSync, mkdirSync, realpathSync, renameSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { getTableName } from 'drizzle-orm';
import {
  checkpointDatabase,
  closeDatabase,
  initDatabase,
  openReadOnlyDatabase,
  type RawDatabase,
  readSeriesFile,
  schema,
} from '../../../db/database';
import { registryPathIn } from '../../../db/registry';
import { listTables } from '../../../db/upgrade/probes';
import { removeDatabase } from '../../../files/databaseFiles';
import { followMovedFolders } from '../../../services/series/seriesFolders';
import { withRegistryIn, withTemporaryFolder } from '../series';
import { contentFilesOf, hashDatabases } from './liveFiles';
import type { LiveSeries } from './liveSeries';

/** SQLite never meets the original: even a read-only connection leaves files beside it. */

const COPY_ATTEMPTS = 5;

/** Opening a mistyped path would make an empty series there. */
export function requireDatabaseAt(dbPath: string): void {
  if (!existsSync(dbPath)) throw new Error(`There is no database at ${dbPath}.`);
}

function requireCopyable(dbPath: string, copyPath: string): void {
  requireDatabaseAt(dbPath);
  if (existsSync(copyPath) && realpathSync(copyPath) === realpathSync(dbPath)) {
    throw new Error(`The copy of ${dbPath} would take its place. Choose another folder for it.`);
  }
}

/** Copies the database and its log byte for byte, again if somebody wrote to them meanwhile. */
export async function copyDatabaseFiles(dbPath: string, copyPath: string): Promise<void> {
  requireCopyable(dbPath, copyPath);
  // The log lies beside the file itself, not beside a link to it.
  const original = realpathSync(dbPath);
  const hashesOf = async (path: string) => [...(await hashDatabases([path])).values()].join();
  mkdirSync(dirname(copyPath), { recursive: true });
  for (let attempt = 1; attempt <= COPY_ATTEMPTS; attempt += 1) {
    removeDatabase(copyPath);
    for (const file of contentFilesOf(original)) {
      const target = copyPath + file.slice(original.length);
      copyFileSync(file, target);
      chmodSync(target, 0o600);
    }
    if ((await hashesOf(copyPath)) === (await hashesOf(original))) return;
    await wait(200);
  }
  throw new Error(`${dbPath} kept changing while it was copied. Close Taleweft, then start the run again.`);
}

/** Everything that is committed, in one file and not upgraded. An earlier copy is replaced. */
export async function copySeries(dbPath: string, copyPath: string): Promise<void> {
  requireCopyable(dbPath, copyPath);
  // What a killed run leaves behind must not pass for a backup.
  const staged = `${copyPath}.part`;
  await copyDatabaseFiles(dbPath, staged);
  checkpointDatabase(staged);
  removeDatabase(copyPath);
  renameSync(staged, copyPath);
}

/** A copy that stays, in a folder of the series' name below `parent`. Answers its path. */
export async function copySeriesInto(parent: string, { slug, dbPath }: LiveSeries): Promise<string> {
  const copyPath = join(parent, slug, basename(dbPath));
  await copySeries(dbPath, copyPath);
  requireSeriesIn(copyPath, dbPath);
  return copyPath;
}

/** Opens a file as the series in force, which upgrades it, and closes it whatever happens. */
export async function withOpenedSeries<T>(dbPath: string, job: () => T | Promise<T>): Promise<T> {
  initDatabase(dbPath);
  try {
    return await job();
  } finally {
    closeDatabase();
  }
}

/** Opened as a series, any other file would become an empty one, and the run would report that all is well. */
export function requireSeriesIn(copyPath: string, dbPath: string): void {
  const ours = new Set<string>(Object.values(schema).map(getTableName));
  const raw = openReadOnlyDatabase(copyPath);
  try {
    if (!listTables(raw).some((name) => ours.has(name))) throw new Error(`${dbPath} is not the database of a series.`);
  } finally {
    raw.close();
  }
}

function withTemporaryCopy<T>(dbPath: string, job: (copyPath: string) => Promise<T>): Promise<T> {
  return withTemporaryFolder(async (folder) => {
    const copyPath = join(folder, 'series.db');
    await copySeries(dbPath, copyPath);
    return job(copyPath);
  });
}

/** An upgraded copy is the series in force, and what the job writes is thrown away. */
export const withCopyOfSeries = <T>(dbPath: string, job: (copyPath: string) => T | Promise<T>): Promise<T> =>
  withTemporaryCopy(dbPath, (copyPath) => {
    requireSeriesIn(copyPath, dbPath);
    return withOpenedSeries(copyPath, () => job(copyPath));
  });

/** For a run that asks what a database holds as it stands, however old: a read-only connection to a copy. */
export const readCopyOfSeries = <T>(dbPath: string, job: (raw: RawDatabase) => T | Promise<T>): Promise<T> =>
  withTemporaryCopy(dbPath, async (copyPath) => {
    const raw = openReadOnlyDatabase(copyPath);
    try {
      return await job(raw);
    } finally {
      raw.close();
    }
  });

/** The same for a job that reads through the stores. */
export const readCopyThroughStores = <T>(dbPath: string, job: Parameters<typeof readSeriesFile<T>>[1]): Promise<T> =>
  withTemporaryCopy(dbPath, async (copyPath) => {
    requireSeriesIn(copyPath, dbPath);
    return readSeriesFile<T>(copyPath, job);
  });

/**
 * A copy is the registry in force, with its series, settings and keys. Where there is none, an empty one is. Its series
 * are those that lie beside it: in user data that was copied for a trial, the file itself still names the author's own.
 */
export const withCopyOfRegistry = <T>(registryPath: string, job: () => T | Promise<T>): Promise<T> =>
  withTemporaryFolder(async (folder) => {
    if (existsSync(registryPath)) await copyDatabaseFiles(registryPath, registryPathIn(folder));
    return withRegistryIn(folder, () => {
      followMovedFolders(dirname(resolve(registryPath)));
      return job();
    });
  });
