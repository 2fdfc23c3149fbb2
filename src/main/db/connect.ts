import Database from 'better-sqlite3';
import { unprotectSidecars } from '../files/databaseFiles';

export const WRITING_PRAGMAS = [
  'synchronous = FULL',
  // On macOS an ordinary sync ends in the drive's cache.
  'fullfsync = ON',
  // Up to 64 MB, taken as needed: with less, a write to a whole series spills the same index pages again and again.
  'cache_size = -65536',
  // After an upgrade or an import, the log would otherwise stay as long as the story until the application closes.
  'journal_size_limit = 67108864',
];

/** For a job that reads much of a file once: a large cache would take fresh memory for each page, and never use it. */
export function withSmallCache(sqlite: Database.Database, job: () => void): void {
  const usual = sqlite.pragma('cache_size', { simple: true }) as number;
  sqlite.pragma('cache_size = -2048');
  try {
    job();
  } finally {
    sqlite.pragma(`cache_size = ${usual}`);
  }
}

/** Opens a file for writing. A commit returns once it is on the disk, so a power cut takes back nothing that was saved. */
export function connectForWriting(dbPath: string, options?: Database.Options): Database.Database {
  unprotectSidecars(dbPath);
  const sqlite = new Database(dbPath, options);
  try {
    for (const pragma of WRITING_PRAGMAS) sqlite.pragma(pragma);
    return sqlite;
  } catch (failure) {
    sqlite.close();
    throw failure;
  }
}
