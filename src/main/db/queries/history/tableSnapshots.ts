import { getTableColumns, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import { getDatabase } from '../../database';

/**
 * Whole tables at one moment, for whoever compares thousands of rows and then looks at a few: a row is one text, and
 * becomes a record only when somebody asks for it. To hold each of its values apart would take twice as long.
 */

/** Its values as a JSON list, and the names of the records that it belongs to. */
export type Row = [values: string, ...owners: string[]];

export interface TableSnapshot<Table extends SQLiteTable = SQLiteTable> {
  table: Table;
  rows: Row[];
}

export const ownersOf = (row: Row): string[] => row.slice(1);

export function snapshotTable<Table extends SQLiteTable>(
  table: Table,
  owners: (keyof Table['$inferSelect'] & string)[],
  order: SQLiteColumn[] = [],
): TableSnapshot<Table> {
  const columns: Record<string, SQLiteColumn> = getTableColumns(table);
  const values = sql`json_array(${sql.join(Object.values(columns), sql`, `)})`;
  const named = Object.fromEntries(owners.map((owner) => [owner, columns[owner] as SQLiteColumn]));
  const query = getDatabase()
    .select({ values, ...named })
    .from(table);
  return { table, rows: query.orderBy(...order).values() as Row[] };
}

export function recordOf<Table extends SQLiteTable>({ table }: TableSnapshot<Table>, row: Row): Table['$inferSelect'] {
  const values: unknown[] = JSON.parse(row[0]);
  return Object.fromEntries(
    Object.entries(getTableColumns(table)).map(([field, column], at) => [
      field,
      values[at] === null ? null : column.mapFromDriverValue(values[at]),
    ]),
  );
}

/** Sorts the rows under the names they belong to, and answers the records under one of them. */
export function recordsByOwner<Table extends SQLiteTable>(
  snapshot: TableSnapshot<Table>,
): (name: string) => Table['$inferSelect'][] {
  const groups = new Map<string, Row[]>();
  for (const row of snapshot.rows) {
    for (const name of new Set(ownersOf(row))) {
      const group = groups.get(name);
      if (group) group.push(row);
      else groups.set(name, [row]);
    }
  }
  return (name) => (groups.get(name) ?? []).map((row) => recordOf(snapshot, row));
}

export const isSameRow = (one: Row | undefined, other: Row | undefined): boolean =>
  one !== undefined && one[0] === other?.[0];

/** The names in the rows that a table has lost or gained. Most rows begin or end it both times, which is quick to see. */
export function changedOwners(before: TableSnapshot, after: TableSnapshot): string[] {
  const [was, is] = [before.rows, after.rows];
  const shorter = Math.min(was.length, is.length);
  let head = 0;
  while (head < shorter && isSameRow(was[head], is[head])) head += 1;
  let tail = 0;
  while (tail < shorter - head && isSameRow(was.at(-1 - tail), is.at(-1 - tail))) tail += 1;
  const between = (rows: Row[]) => new Map(rows.slice(head, rows.length - tail).map((row) => [row[0], row]));
  const [old, fresh] = [between(was), between(is)];
  return [...old, ...fresh].flatMap(([text, row]) => (old.has(text) && fresh.has(text) ? [] : ownersOf(row)));
}
