import { getTableColumns, is, Param, Placeholder, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import { getDatabase, getRawDatabase, type RawDatabase } from '../../database';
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
  const build = () => {
    const values = Object.fromEntries(columns.map((name) => [name, sql.placeholder(name)]));
    const insert = getDatabase()
      .insert(table as SQLiteTable)
      .values(values);
    if (!conflict) return insert.toSQL();
    const set = conflict.update.map((name) => [name, sql`excluded.${sql.identifier(columnNameOf(name))}`]);
    return insert.onConflictDoUpdate({ target: conflict.key.map(columnOf), set: Object.fromEntries(set) }).toSQL();
  };
  const insertOn = perConnection((raw: RawDatabase) => {
    const { sql: text, params } = build();
    const statement = raw.prepare(text);
    // The query builder would take twice as long over the values as SQLite over the row.
    const valuesOf = params.map((param) =>
      is(param, Param) && is(param.value, Placeholder)
        ? { name: param.value.name as Column, encoder: param.encoder }
        : { fixed: param },
    );
    return (row: Pick<Row<Table>, Column>) =>
      statement.run(valuesOf.map((one) => ('fixed' in one ? one.fixed : one.encoder.mapToDriverValue(row[one.name]))));
  });
  return (row) => void insertOn(getRawDatabase())(row);
}
