import type { Database } from 'better-sqlite3';

/** What a series file holds is always read from the file itself: none of them carries a version. */
export const columnsOf = (raw: Database, table: string): Set<string> =>
  new Set(raw.prepare('SELECT name FROM pragma_table_info(?)').pluck().all(table) as string[]);

export const tableExists = (raw: Database, name: string): boolean => storedSql(raw, 'table', name) !== undefined;

/** The statement that made a table, an index or a trigger, with its comments, as later changes left it. */
export const storedSql = (raw: Database, kind: 'table' | 'index' | 'trigger', name: string): string | undefined =>
  raw.prepare('SELECT sql FROM sqlite_master WHERE type = ? AND name = ?').pluck().get(kind, name) as
    | string
    | undefined;

export const rowCount = (raw: Database, table: string): number =>
  raw.prepare(`SELECT count(*) FROM "${table}"`).pluck().get() as number;

/** The indexes that were made by a statement, without those of the table's keys. */
export const indexesOf = (raw: Database, table: string) =>
  raw
    .prepare<[string], { name: string; sql: string }>(
      "SELECT name, sql FROM sqlite_master WHERE type = 'index' AND tbl_name = ? AND sql IS NOT NULL",
    )
    .all(table);

/** Every table but SQLite's own, by name. */
export const listTables = (raw: Database): string[] =>
  raw
    .prepare<[], string>(
      "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
    )
    .pluck()
    .all();

/** A statement as it compares with another, however the two are set. */
export const withoutBlanks = (statement: string): string => statement.replace(/IF NOT EXISTS|["\s]/g, '');

export const sameStatement = (storedStatement: string, declaredStatement: string): boolean =>
  withoutBlanks(storedStatement) === withoutBlanks(declaredStatement);
