import { getTableColumns, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import { getDatabase, type SeriesDatabase } from '../../database';
import { perConnection } from '../../perConnection';
import { columnNameOf } from '../../tables/table';

type Row<Table extends SQLiteTable> = Table['$inferSelect'];

/**
 * An insert of the named columns, for what is written by the thousand: it is built once for each connection. With
 * `conflict`, a row that has the same `key` gets the `update` columns instead.
 */
export function preparedInsert<Table extends SQLiteTable, Column extends keyof Row<Table> & string>(
  table: Table,
  columns: readonly Column[],
  conflict?: { key: readonly NoInfer<Column>[]; update: readonly NoInfer<Column>[] },
): (row: Pick<Row<Table>, Column>) => void {
  const columnOf = (name: Column) => getTableColumns(table as SQLiteTable)[name] as SQLiteColumn;
  const statement = perConnection((series: SeriesDatabase) => {
    const values = Object.fromEntries(columns.map((name) => [name, sql.placeholder(name)]));
    const insert = series.insert(table as SQLiteTable).values(values);
    if (!conflict) return insert.prepare();
    const set = conflict.update.map((name) => [name, sql`excluded.${sql.identifier(columnNameOf(name))}`]);
    return insert.onConflictDoUpdate({ target: conflict.key.map(columnOf), set: Object.fromEntries(set) }).prepare();
  });
  return (row) => void statement(getDatabase()).run(row);
}
