import Database from 'better-sqlite3';
import { unprotectSidecars } from '../files/databaseFiles';

export const WRITING_PRAGMAS = [
  'synchronous = FULL',
  // On macOS an ordinary sync ends in the drive's cache.
  'fullfsync = ON',
  // Up to 64 MB, taken as needed: with less, a write to a whole series spills the same index pages again and again.
  'cache_size = -65536',
];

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
