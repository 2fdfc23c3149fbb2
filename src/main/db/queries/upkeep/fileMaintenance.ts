import type { WorkerConnection } from '../../workerConnection';
import { countTableRows } from './fileContents';

/** Folds the write-ahead log into the file and empties it. */
export async function truncateLog(db: WorkerConnection): Promise<void> {
  const [outcome] = await db.query<{ busy: number }>('PRAGMA wal_checkpoint(TRUNCATE)');
  // SQLite answers a checkpoint that a reader kept from finishing with a row, not with a failure.
  if (outcome?.busy) throw Object.assign(new Error('database is locked'), { code: 'SQLITE_BUSY' });
}

/** All that is rewritten goes through the log first. Left as long as it got, one that filled the disk would keep it full. */
async function throughEmptyLog(db: WorkerConnection, statements: string[]): Promise<void> {
  await truncateLog(db);
  try {
    for (const statement of statements) await db.query(statement);
  } catch (failure) {
    await truncateLog(db).catch(() => undefined);
    throw failure;
  }
  await truncateLog(db);
}

export const vacuum = (db: WorkerConnection): Promise<void> => throughEmptyLog(db, ['VACUUM']);

export const rebuildSearchIndex = (db: WorkerConnection): Promise<void> =>
  throughEmptyLog(db, [
    // In this order, since a damaged index can't be optimised.
    "INSERT INTO search_index (search_index) VALUES ('rebuild')",
    "INSERT INTO search_index (search_index) VALUES ('optimize')",
  ]);

export interface SearchProbe {
  entries: number;
  /** The first hits for a common word, sorted. */
  hits: string[];
}

/** Null for an index that is damaged, which says nothing of the records. */
export async function probeSearchIndex(db: WorkerConnection): Promise<SearchProbe | null> {
  try {
    const hits = await db.query<{ hit: string }>(
      "SELECT entity_type || ':' || entity_key AS hit FROM search_index WHERE search_index MATCH 'the' LIMIT 25",
    );
    return { entries: await countTableRows(db, 'search_index'), hits: hits.map(({ hit }) => hit).sort() };
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code === 'SQLITE_CORRUPT_VTAB') return null;
    throw failure;
  }
}
