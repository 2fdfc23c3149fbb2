import Database from 'better-sqlite3';
import type { ReadableRow, TableShape } from '../../../../shared/types/exchange/readable';
import { applySchema, getRawDatabase, openReadOnlyDatabase, type RawDatabase } from '../../database';
import { identifier } from '../../identifier';
import { perConnection } from '../../perConnection';

/** Whole tables by their names, whether this build declares them or not: what a readable file is made of. */

function shapeOf(database: RawDatabase, table: string): TableShape {
  const names = (clause: string) =>
    database.prepare<[string], string>(`SELECT name FROM pragma_table_info(?) ${clause}`).pluck().all(table);
  return {
    columns: names('ORDER BY cid'),
    key: names('WHERE pk > 0 ORDER BY pk'),
    // A conversation began as a list and is an object now; its own reader takes both.
    lists: names("WHERE dflt_value = '''[]''' AND name <> 'messages'"),
    numbers: names("WHERE type IN ('INTEGER', 'REAL')"),
  };
}

/** Every table but the virtual ones, by name. */
function shapesOf(database: RawDatabase): Map<string, TableShape> {
  const tables = database
    .prepare<[], string>("SELECT name FROM sqlite_master WHERE type = 'table' AND rootpage > 0 ORDER BY name")
    .pluck()
    .all();
  return new Map(tables.map((table) => [table, shapeOf(database, table)]));
}

let buildSchema: ReadonlyMap<string, TableShape> | undefined;

/** The tables that a new series has. */
export function thisBuildSchema(): ReadonlyMap<string, TableShape> {
  if (buildSchema) return buildSchema;
  const database = new Database(':memory:');
  try {
    applySchema(database);
    buildSchema = shapesOf(database);
    return buildSchema;
  } finally {
    database.close();
  }
}

export interface SeriesSnapshot {
  tables: ReadonlyMap<string, TableShape>;
  /**
   * In the order of the names, or else as they were made. An import makes them in that order again, and it decides which
   * of two scenes at one place of the story comes first.
   */
  rowsOf(table: string): Iterable<ReadableRow>;
}

/** Shows `job` a series file as it is now, however long it takes and whatever the author writes meanwhile. */
export async function withSeriesSnapshot<T>(dbPath: string, job: (series: SeriesSnapshot) => Promise<T>): Promise<T> {
  const database = openReadOnlyDatabase(dbPath);
  try {
    database.exec('BEGIN');
    const tables = shapesOf(database);
    const rowsOf = (table: string) => {
      const { key = [] } = tables.get(table) ?? {};
      const order =
        key
          .filter((column) => column !== 'id')
          .map(identifier)
          .join(', ') || 'rowid';
      return database.prepare<[], ReadableRow>(`SELECT * FROM ${identifier(table)} ORDER BY ${order}`).iterate();
    };
    return await job({ tables, rowsOf });
  } finally {
    database.close();
  }
}

function toSqlValue(value: unknown): unknown {
  if (value === undefined || value === null) return null;
  if (typeof value === 'object') return JSON.stringify(value);
  // Bound as a plain number, an age of 42 would stand in a column of text as "42.0".
  return typeof value === 'boolean' || Number.isSafeInteger(value) ? BigInt(value as number | boolean) : value;
}

const statementsOf = perConnection((_: RawDatabase) => new Map<string, Database.Statement>());

/** Columns that the row doesn't name get their defaults. */
export function insertRow(table: string, row: ReadableRow): void {
  const columns = Object.keys(row);
  if (columns.length === 0) return;
  const database = getRawDatabase();
  const sql = `INSERT INTO ${identifier(table)} (${columns.map(identifier).join()}) VALUES (${columns.map(() => '?').join()})`;
  const statements = statementsOf(database);
  const statement = statements.get(sql) ?? database.prepare(sql);
  statements.set(sql, statement);
  statement.run(Object.values(row).map(toSqlValue));
}

export function emptyTable(table: string): void {
  getRawDatabase().exec(`DELETE FROM ${identifier(table)}`);
}

/** Lets `job` write rows in any order, and answers how many then point at rows that aren't there. */
export async function checkReferencesAfter(job: () => Promise<void>) {
  const database = getRawDatabase();
  database.pragma('foreign_keys = OFF');
  try {
    await job();
  } finally {
    database.pragma('foreign_keys = ON');
  }
  return database
    .prepare<[], { table: string; parent: string; rows: number }>(
      'SELECT "table", parent, count(*) AS rows FROM pragma_foreign_key_check GROUP BY 1, 2',
    )
    .all();
}
