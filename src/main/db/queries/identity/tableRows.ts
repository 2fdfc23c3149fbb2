import type { Statement } from 'better-sqlite3';
import type { TableRow } from '../../../../shared/types/identity/identityLedger';
import { getRawDatabase, type RawDatabase } from '../../database';
import { identifier } from '../../identifier';
import { perConnection } from '../../perConnection';

/**
 * Rows of any table, under the database's own column names. Tables and columns come from the catalogue of name sites
 * and from the ledger of a file that anybody may have written, so they are always quoted.
 */

const statementsOf = perConnection((_: RawDatabase) => new Map<string, Statement>());

/** A merge runs the same few statements for thousands of rows. */
export function statement(text: string): Statement {
  const raw = getRawDatabase();
  const statements = statementsOf(raw);
  const prepared = statements.get(text) ?? raw.prepare(text);
  statements.set(text, prepared);
  return prepared;
}

/** In their order; none for a table that an older series lacks. */
export const tableColumns = (table: string): string[] =>
  statement('SELECT name FROM pragma_table_info(?)').pluck().all(table) as string[];

export const tableExists = (table: string): boolean =>
  statement("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?").get(table) !== undefined;

/** The condition that a row holds these values, which follow as parameters. */
export const matching = (where: TableRow): string =>
  Object.keys(where)
    .map((column) => `${identifier(column)} IS ?`)
    .join(' AND ') || 'TRUE';

const selection = (what: string, table: string, where: TableRow): Statement =>
  statement(`SELECT ${what} FROM ${identifier(table)} WHERE ${matching(where)}`);

export const rowsOf = (table: string, where: TableRow = {}): TableRow[] =>
  selection('*', table, where).all(Object.values(where)) as TableRow[];

export const rowOf = (table: string, where: TableRow): TableRow | null =>
  (selection('*', table, where).get(Object.values(where)) as TableRow | undefined) ?? null;

export const valuesOf = (table: string, column: string, where: TableRow = {}): TableRow[string][] =>
  selection(identifier(column), table, where).pluck().all(Object.values(where)) as TableRow[string][];

export const countRowsOf = (table: string, where: TableRow = {}): number =>
  selection('count(*)', table, where).pluck().get(Object.values(where)) as number;

export const hasRow = (table: string, where: TableRow): boolean => countRowsOf(table, where) > 0;

/** The texts of a column that aren't empty; none where an older series lacks the column. */
export const listTexts = (table: string, column: string): string[] =>
  tableColumns(table).includes(column) ? valuesOf(table, column).filter(Boolean).map(String) : [];

function update(verb: string, table: string, where: TableRow, values: TableRow): number {
  const assignments = Object.keys(values).map((column) => `${identifier(column)} = ?`);
  const text = `${verb} ${identifier(table)} SET ${assignments.join(', ')} WHERE ${matching(where)}`;
  return statement(text).run(Object.values(values), Object.values(where)).changes;
}

/** Says how many rows it changed. */
export const updateRows = (table: string, where: TableRow, values: TableRow): number =>
  update('UPDATE', table, where, values);

/** Leaves a row as it is when another one has the key that it would get. */
export const updateRowsIfFree = (table: string, where: TableRow, values: TableRow): number =>
  update('UPDATE OR IGNORE', table, where, values);

/** Writes one column of many rows in one statement: after every statement the search index writes out what it holds. */
export function updateCells(
  table: string,
  keyColumn: string,
  column: string,
  cells: [key: unknown, value: string][],
): void {
  statement(
    `UPDATE ${identifier(table)} AS target SET ${identifier(column)} = cell.value ->> 1
     FROM json_each(?) AS cell WHERE target.${identifier(keyColumn)} = cell.value ->> 0`,
  ).run(JSON.stringify(cells));
}

export const deleteRows = (table: string, where: TableRow): number =>
  statement(`DELETE FROM ${identifier(table)} WHERE ${matching(where)}`).run(Object.values(where)).changes;

function insert(table: string, row: TableRow, onConflict: (columns: string[]) => string): boolean {
  // A row from the ledger may be older than the table.
  const columns = tableColumns(table).filter((column) => column in row);
  if (columns.length === 0) return false;
  const names = columns.map(identifier);
  const text = `INSERT INTO ${identifier(table)} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})
    ON CONFLICT DO ${onConflict(names)}`;
  return statement(text).run(columns.map((column) => row[column] ?? null)).changes > 0;
}

/** Writes over a row of the same key. Not by REPLACE, which takes a fact's evidence along and tells no search trigger. */
export function insertRow(table: string, row: TableRow): void {
  insert(table, row, (columns) => `UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`);
}

/** Leaves a row of the same key alone, and then answers false. */
export const insertRowIfFree = (table: string, row: TableRow): boolean => insert(table, row, () => 'NOTHING');
