import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { closeDatabase, initDatabase } from '../../db/database';
import { closeRegistry, initRegistry, registryPathIn } from '../../db/registry';
import { withCleanUp } from '../../files/withCleanUp';

/** Runs `job` on a new series in memory and leaves nothing open. */
export async function withEmptySeries<T>(job: () => T | Promise<T>): Promise<T> {
  initDatabase(':memory:');
  try {
    return await job();
  } finally {
    closeDatabase();
  }
}

/** Runs `job` with a temporary folder that is gone afterwards, whatever happens: it may hold a whole book. */
export function withTemporaryFolder<T>(job: (folder: string) => T | Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'taleweft-'));
  return withCleanUp(
    () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }),
    async () => job(folder),
  );
}

/** Runs `job` with a new series open, in a file that can be closed and opened again under the given path. */
export function withSeriesFile<T>(job: (dbPath: string) => T | Promise<T>): Promise<T> {
  return withTemporaryFolder(async (folder) => {
    const dbPath = join(folder, 'series.db');
    initDatabase(dbPath);
    try {
      return await job(dbPath);
    } finally {
      closeDatabase();
    }
  });
}

/** Runs `job` with the registry of a folder, which can play the part of the user data. */
export async function withRegistryIn<T>(folder: string, job: () => T | Promise<T>): Promise<T> {
  initRegistry(registryPathIn(folder));
  try {
    return await job();
  } finally {
    closeRegistry();
  }
}

/** The same with an empty registry in a temporary folder. */
export const withTemporaryRegistry = <T>(job: (folder: string) => T | Promise<T>): Promise<T> =>
  withTemporaryFolder((folder) => withRegistryIn(folder, () => job(folder)));
