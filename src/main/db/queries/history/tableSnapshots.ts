import { getTableColumns } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import { getDatabase } from '../../database';

/**
 * Whole tables at one moment, for whoever compares thousands of rows and then looks at a few: rows stay as the database
 * hands them out, and become records only when somebody asks for them.
 */

export type Row = unknown[];

export interface TableSnapshot<Table extends SQLiteTable = SQLiteTable> {
  table: Table;
  rows: Row[];
  /** The names of the records that a row belongs to. */
  ownersOf(row: Row): string[];
}

export function snapshotTable<Table extends SQLiteTable>(
  table: Table,
  owners: (keyof Table['$inferSelect'] & string)[],
  order: SQLiteColumn[] = [],
): TableSnapshot<Table> {
  const fields = Object.keys(getTableColumns(table));
  const places = owners.map((owner) => fields.indexOf(owner));
  const query = getDatabase().select().from(table);
  return {
    table,
    rows: query.orderBy(...order).values() as Row[],
    ownersOf: (row) => places.map((place) => row[place] as string),
  };
}

export const recordOf = <Table extends SQLiteTable>({ table }: TableSnapshot<Table>, row: Row): Table['$inferSelect'] =>
  Object.fromEntries(
    Object.entries(getTableColumns(table)).map(([field, column], at) => [
      field,
      row[at] === null ? null : column.mapFromDriverValue(row[at]),
    ]),
  );

/** Sorts the rows under the names they belong to, and answers the records under one of them. */
export function recordsByOwner<Table extends SQLiteTable>(
  snapshot: TableSnapshot<Table>,
): (name: string) => Table['$inferSelect'][] {
  const groups = new Map<string, Row[]>();
  for (const row of snapshot.rows) {
    for (const name of new Set(snapshot.ownersOf(row))) {
      const group = groups.get(name);
      if (group) group.push(row);
      else groups.set(name, [row]);
    }
  }
  return (name) => (groups.get(name) ?? []).map((row) => recordOf(snapshot, row));
}

export const isSameRow = (one: Row | undefined, other: Row | undefined): boolean =>
  one !== undefined && other !== undefined && one.every((value, at) => value === other[at]);

/** The names in the rows that a table has lost or gained. Most rows begin or end it both times, which is quick to see. */
export function changedOwners(before: TableSnapshot, after: TableSnapshot): string[] {
  const [was, is] = [before.rows, after.rows];
  const shorter = Math.min(was.length, is.length);
  let head = 0;
  while (head < shorter && isSameRow(was[head], is[head])) head += 1;
  let tail = 0;
  while (tail < shorter - head && isSameRow(was.at(-1 - tail), is.at(-1 - tail))) tail += 1;
  const between = (rows: Row[]) =>
    new Map(rows.slice(head, rows.length - tail).map((row) => [JSON.stringify(row), row]));
  const [old, fresh] = [between(was), between(is)];
  return [...old, ...fresh].flatMap(([text, row]) => (old.has(text) && fresh.has(text) ? [] : before.ownersOf(row)));
}
