import { join } from 'node:path';
import { closeDatabase, initDatabase } from '../../db/database';
import { withTemporaryFolder } from './series';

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
