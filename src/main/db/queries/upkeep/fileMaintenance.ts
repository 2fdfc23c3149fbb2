import type { WorkerConnection } from '../../workerConnection';
import { countTableRows } from './fileContents';

/** Folds the write-ahead log into the file and empties it. */
export async function truncateLog(db: WorkerConnection): Promise<void> {
  const [outcome] = await db.query<{ busy: number }>('PRAGMA wal_checkpoint(TRUNCATE)');
  // SQLite answers a checkpoint that a reader kept from finishing with a row, not with a failure.
  if (outcome?.busy) throw Object.assign(new Error('database is locked'), { code: 'SQLITE_BUSY' });
}

export async function vacuum(db: WorkerConnection): Promise<void> {
  await truncateLog(db);
  await db.query('VACUUM');
  await truncateLog(db);
}

export async function rebuildSearchIndex(db: WorkerConnection): Promise<void> {
  await db.query("INSERT INTO search_index (search_index) VALUES ('optimize')");
  await db.query("INSERT INTO search_index (search_index) VALUES ('rebuild')");
  await truncateLog(db);
}

export interface SearchProbe {
  entries: number;
  /** The first hits for a common word, sorted. */
  hits: string[];
}

export async function probeSearchIndex(db: WorkerConnection): Promise<SearchProbe> {
  const hits = await db.query<{ hit: string }>(
    "SELECT entity_type || ':' || entity_key AS hit FROM search_index WHERE search_index MATCH 'the' LIMIT 25",
  );
  return { entries: await countTableRows(db, 'search_index'), hits: hits.map(({ hit }) => hit).sort() };
}
