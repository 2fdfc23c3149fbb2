import type { Database } from 'better-sqlite3';
import type { Steps } from '../../../../shared/common/steps';
import type { SearchEntityType } from '../../../../shared/knowledge/searchLabels';

/**
 * FTS5 finds its rows by their words alone, so each write of a record would read the whole index to find the row it
 * replaces. The second index, on the table where FTS5 keeps the texts, finds it by type and key.
 */
export const SEARCH_CONTENT_INDEX = {
  name: 'search_index_content_entity',
  create: 'CREATE INDEX IF NOT EXISTS search_index_content_entity ON search_index_content(c0, c1)',
};

export function createSearchTable(raw: Database): void {
  raw.exec(`
    CREATE VIRTUAL TABLE IF NOT EXISTS search_index USING fts5(
      entity_type UNINDEXED, entity_key UNINDEXED, title, body, tokenize = 'porter unicode61'
    );
    ${SEARCH_CONTENT_INDEX.create}`);
}

/** Takes one thing out of the index; `key` is the SQL of a text, since FTS5 tells 7 from '7'. */
export const removeFromIndexSql = (type: SearchEntityType, key: string): string =>
  `DELETE FROM search_index WHERE rowid IN (SELECT id FROM search_index_content WHERE c0 = '${type}' AND c1 = ${key});`;

/** Joins columns by blanks; in SQL one missing text would make the whole body missing. */
export const coalesceBody = (columns: readonly string[], prefix = ''): string =>
  columns.map((column) => `coalesce(${prefix}${column}, '')`).join(" || ' ' || ");

export interface SearchTrigger {
  name: string;
  statement: string;
}

/** Many writes store a record as it was. They leave the index alone. */
export function whenChanged(columns: readonly string[]): string {
  const values = (row: string) => columns.map((column) => `${row}.${column}`).join(', ');
  return `WHEN (${values('old')}) IS NOT (${values('new')})`;
}

/** What belongs into the index of one type. */
export interface SearchedRows {
  type: SearchEntityType;
  /** A query for the key, title and body of each. */
  contents: string;
  /** Compares the wanted `body` with the one that is `held`. */
  isSameBody?: string;
}

const outdated = ({ type, contents, isSameBody = 'body = held.c3' }: SearchedRows): string => `
  SELECT id FROM search_index_content held WHERE c0 = '${type}' AND (
    NOT EXISTS (SELECT 1 FROM (${contents}) WHERE key = held.c1 AND title = held.c2 AND ${isSameBody})
    OR id > (SELECT min(id) FROM search_index_content WHERE c0 = held.c0 AND c1 = held.c1)
  )`;

const missing = ({ type, contents }: SearchedRows): string => `
  SELECT '${type}', key, title, body FROM (${contents}) wanted
  WHERE NOT EXISTS (SELECT 1 FROM search_index_content WHERE c0 = '${type}' AND c1 = wanted.key)`;

export const isBehindSql = (rows: SearchedRows): string =>
  `SELECT 1 WHERE EXISTS (${outdated(rows)}) OR EXISTS (${missing(rows)})`;

const removeOutdated = (rows: SearchedRows): string => `DELETE FROM search_index WHERE rowid IN (${outdated(rows)});`;
const addMissing = (rows: SearchedRows): string =>
  `INSERT INTO search_index (entity_type, entity_key, title, body) ${missing(rows)}`;

/** Brings the rows of one type in step. Rows that are right stay untouched. */
export function reindex(raw: Database, rows: SearchedRows): void {
  raw.exec(removeOutdated(rows) + addMissing(rows));
}

const ROWS_AT_ONCE = 100;

/** The same in steps, since a whole manuscript takes seconds. Ends early when the connection is closed in between. */
export function* reindexInSteps(raw: Database, rows: SearchedRows): Steps<void> {
  raw.exec(removeOutdated(rows));
  yield;
  while (raw.open && raw.prepare(`${addMissing(rows)} LIMIT ${ROWS_AT_ONCE}`).run().changes > 0) yield;
}
