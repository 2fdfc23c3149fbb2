import type { Database } from 'better-sqlite3';
import type { SearchEntityType } from '../../../../shared/knowledge/searchLabels';

/**
 * FTS5 finds its rows by their words alone, so each write of a record would read the whole index to find the row it
 * replaces. The second index, on the table where FTS5 keeps the texts, finds it by type and key.
 */
export function createSearchTable(raw: Database): void {
  raw.exec(`
    CREATE VIRTUAL TABLE IF NOT EXISTS search_index USING fts5(
      entity_type UNINDEXED, entity_key UNINDEXED, title, body, tokenize = 'porter unicode61'
    );
    CREATE INDEX IF NOT EXISTS search_index_content_entity ON search_index_content(c0, c1)`);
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

/**
 * Brings the rows of one type in step with `contents`, a query for the key, title and body of everything that belongs
 * into the index. Rows that are right stay untouched, so an open costs little however long the series is.
 */
export function reindex(raw: Database, type: SearchEntityType, contents: string): void {
  raw.exec(`
    DELETE FROM search_index WHERE rowid IN (
      SELECT id FROM search_index_content held WHERE c0 = '${type}' AND (
        NOT EXISTS (SELECT 1 FROM (${contents}) WHERE key = held.c1 AND title = held.c2 AND body = held.c3)
        OR id > (SELECT min(id) FROM search_index_content WHERE c0 = held.c0 AND c1 = held.c1)
      )
    );
    INSERT INTO search_index (entity_type, entity_key, title, body)
      SELECT '${type}', key, title, body FROM (${contents}) wanted
      WHERE NOT EXISTS (SELECT 1 FROM search_index_content WHERE c0 = '${type}' AND c1 = wanted.key)`);
}
