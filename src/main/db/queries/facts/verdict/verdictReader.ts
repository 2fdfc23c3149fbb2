import { messageOf } from '../../../../../shared/common/unknownValues';
import { getRawDatabase, type RawDatabase } from '../../../database';

/** All that a verdict may do with a series: ask. The file may be of any age, and is never upgraded for it. */
export interface VerdictReader {
  all(sql: string, ...params: unknown[]): unknown[];
}

export const readerFromSqlite = (handle: RawDatabase = getRawDatabase()): VerdictReader => ({
  all: (sql, ...params) => handle.prepare(sql).all(...params),
});

const MISSING_COLUMN = /no such column:?\s*([A-Za-z_][\w.$]*)/;

export const readMissingColumn = (failure: unknown): string | null =>
  MISSING_COLUMN.exec(messageOf(failure))?.[1] ?? null;

/** Reads of a file that may lag behind the schema. */
export interface GuardedReader {
  /** By the key of each read that a missing column stopped, the name of that column. */
  unmeasured: Map<string, string>;
  hasTable(name: string): boolean;
  columnsOf(table: string): string[];
  /**
   * No rows when a column or one of the `gates` tables is missing. The column is known from SQLite's message, so the SQL
   * names columns bare: in quotes or after a table's name, the message would tell another name or none.
   */
  guardedRows<Row>(key: string, sql: string, ...gates: string[]): Row[];
}

export function guard(reader: VerdictReader): GuardedReader {
  const names = (sql: string, ...params: string[]) =>
    (reader.all(sql, ...params) as { name: string }[]).map(({ name }) => name);
  const tables = new Set(names("SELECT name FROM sqlite_master WHERE type = 'table'"));
  const unmeasured = new Map<string, string>();
  return {
    unmeasured,
    hasTable: (name) => tables.has(name),
    columnsOf: (table) => names('SELECT name FROM pragma_table_info(?)', table),
    guardedRows<Row>(key: string, sql: string, ...gates: string[]) {
      if (!gates.every((table) => tables.has(table))) return [];
      try {
        return reader.all(sql) as Row[];
      } catch (failure) {
        const column = readMissingColumn(failure);
        if (column === null) throw failure;
        unmeasured.set(key, column);
        return [];
      }
    },
  };
}
