import { textOrNull } from '../../../../shared/common/unknownValues';
import { type SeriesCensus, SQLITE_INTERNAL } from '../../../../shared/types/upkeep/storage';
import { identifier } from '../../identifier';
import type { WorkerConnection } from '../../workerConnection';

// These read any series file, of any version, so they know nothing of the declared tables.

export type RowCounts = ReadonlyMap<string, number>;
type MeasuredObject = { name: string; bytes: number };

/** The page bytes of every table and index; null when this build of SQLite can't tell. */
async function dbstatObjects(db: WorkerConnection): Promise<MeasuredObject[] | null> {
  for (const sql of [
    'SELECT name, pgsize AS bytes FROM dbstat WHERE aggregate = TRUE',
    'SELECT name, sum(pgsize) AS bytes FROM dbstat GROUP BY name',
  ]) {
    try {
      return await db.query<MeasuredObject>(sql);
    } catch (failure) {
      // A damaged file is no want of dbstat.
      if ((failure as NodeJS.ErrnoException).code !== 'SQLITE_ERROR') throw failure;
    }
  }
  return null;
}

async function indexOwners(db: WorkerConnection): Promise<Map<string, string>> {
  const indexes = await db.query<{ name: string; owner: string }>(
    "SELECT name, tbl_name AS owner FROM sqlite_master WHERE type = 'index'",
  );
  return new Map(indexes.map(({ name, owner }) => [name, owner]));
}

async function tableNames(db: WorkerConnection): Promise<string[]> {
  const tables = await db.query<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table' ORDER BY name");
  return tables.map(({ name }) => name).filter((name) => !name.startsWith(SQLITE_INTERNAL));
}

export async function countTableRows(db: WorkerConnection, table: string): Promise<number> {
  const [row] = await db.query<{ rows: number }>(`SELECT count(*) AS rows FROM ${identifier(table)}`);
  return row?.rows ?? 0;
}

/** A table that can't be counted has -1. */
export async function tableRowCounts(db: WorkerConnection): Promise<RowCounts> {
  const counts = new Map<string, number>();
  for (const table of await tableNames(db)) counts.set(table, await countTableRows(db, table).catch(() => -1));
  return counts;
}

type Prunes = Pick<SeriesCensus, 'pruneCount' | 'lastPrunedAt'>;

async function readPrunes(db: WorkerConnection): Promise<Prunes> {
  const [row] = await db
    .query<{ count: number; last: unknown }>('SELECT count(*) AS count, max(ran_at) AS last FROM retention_prunes')
    // A file that this version has never opened may lack the table.
    .catch(() => []);
  return { pruneCount: row?.count ?? 0, lastPrunedAt: textOrNull(row?.last) };
}

export interface FileContents {
  objects: MeasuredObject[];
  /** The table of each index. */
  owners: ReadonlyMap<string, string>;
  rowCounts: RowCounts;
  free: { pages: number; bytes: number };
  prunes: Prunes;
}

/** What a file holds at one moment, whatever is saved meanwhile; null when its pages can't be measured. */
export async function readFileContents(db: WorkerConnection): Promise<FileContents | null> {
  await db.query('BEGIN');
  const objects = await dbstatObjects(db);
  if (!objects) return null;
  const [free = { pages: 0, bytes: 0 }] = await db.query<FileContents['free']>(
    'SELECT freelist_count AS pages, freelist_count * page_size AS bytes FROM pragma_freelist_count, pragma_page_size',
  );
  return {
    objects,
    owners: await indexOwners(db),
    rowCounts: await tableRowCounts(db),
    free,
    prunes: await readPrunes(db),
  };
}
