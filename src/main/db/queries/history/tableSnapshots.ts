import { getTableColumns, getTableName } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import { getRawDatabase } from '../../database';

/**
 * Whole tables at one moment, for whoever looks for the few rows of thousands that a write has changed. The copies stay in
 * SQLite, which also compares them: to read all rows twice would take ten times as long as most of these writes.
 */

export interface TableCopy<Table extends SQLiteTable = SQLiteTable> {
  table: Table;
  /** The columns that name the records to which a row belongs. */
  owners: string[];
  order: string[];
  /** Where the rows of that moment stand, each under the rowid that it had. */
  name: string;
}

/** When the copy was made, or now. */
export type Moment = 'before' | 'now';

let copies = 0;

const namesOf = (table: SQLiteTable): string[] => Object.values(getTableColumns(table)).map(({ name }) => name);
const of = (alias: string, columns: readonly string[]): string =>
  columns.map((column) => `${alias}.${column}`).join(', ');

/** To be forgotten when the answer is known; when the transaction around it fails, it is gone by itself. */
export function copyTable<Table extends SQLiteTable>(
  table: Table,
  owners: (keyof Table['$inferSelect'] & string)[],
  order: SQLiteColumn[] = [],
): TableCopy<Table> {
  copies += 1;
  const [name, columns] = [`temp.copy_${copies}`, namesOf(table).join(', ')];
  getRawDatabase().exec(`CREATE TABLE ${name} (rowid_before INTEGER PRIMARY KEY, ${columns});
    INSERT INTO ${name} SELECT rowid, ${columns} FROM ${getTableName(table)}`);
  const fields: Record<string, SQLiteColumn> = getTableColumns(table);
  return {
    table,
    owners: owners.map((owner) => fields[owner]?.name ?? owner),
    order: order.map((column) => column.name),
    name,
  };
}

export function forgetCopy({ name }: TableCopy): void {
  getRawDatabase().exec(`DROP TABLE ${name}`);
}

/** The names in the rows that the table has lost, gained or changed. */
export function changedOwners({ table, owners, name }: TableCopy): string[] {
  const columns = namesOf(table);
  const rows = getRawDatabase()
    .prepare(
      `SELECT ${of('was', owners)}, ${of('now', owners)}
       FROM ${name} AS was FULL JOIN ${getTableName(table)} AS now ON now.rowid = was.rowid_before
       WHERE (was.rowid_before, ${of('was', columns)}) IS NOT (now.rowid, ${of('now', columns)})`,
    )
    .raw()
    .all() as (string | null)[][];
  return rows.flat().filter((owner) => owner !== null);
}

/** The records that belong to these names, by name: as they are, or as they stood when the copy was made. */
export function recordsByOwner<Table extends SQLiteTable>(
  { table, owners, order, name }: TableCopy<Table>,
  when: Moment,
  names: readonly string[],
): Map<string, Table['$inferSelect'][]> {
  const [source, rowid] = when === 'before' ? [name, 'rowid_before'] : [getTableName(table), 'rowid'];
  const isNamed = owners.map((owner) => `${owner} IN (SELECT value FROM json_each(@names))`).join(' OR ');
  const rows = getRawDatabase()
    .prepare(`SELECT * FROM ${source} WHERE ${isNamed} ORDER BY ${[...order, rowid].join(', ')}`)
    .all({ names: JSON.stringify(names) }) as Record<string, unknown>[];
  const records = new Map<string, Table['$inferSelect'][]>();
  for (const row of rows) {
    const record = recordOf(table, row);
    for (const owner of new Set(owners.map((column) => row[column] as string))) {
      const list = records.get(owner);
      if (list) list.push(record);
      else records.set(owner, [record]);
    }
  }
  return records;
}

function recordOf<Table extends SQLiteTable>(table: Table, row: Record<string, unknown>): Table['$inferSelect'] {
  return Object.fromEntries(
    Object.entries(getTableColumns(table)).map(([field, column]) => {
      const value = row[column.name] ?? null;
      return [field, value === null ? null : column.mapFromDriverValue(value)];
    }),
  );
}
