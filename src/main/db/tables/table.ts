import { randomUUID } from 'node:crypto';
import { getTableColumns, is, SQL, sql } from 'drizzle-orm';
import {
  getTableConfig,
  type SQLiteColumn,
  type SQLiteColumnBuilderBase,
  SQLiteSyncDialect,
  type SQLiteTable,
  type SQLiteTableExtraConfigValue,
  sqliteTable,
  text,
} from 'drizzle-orm/sqlite-core';

/**
 * A table is declared once: stores query the declaration, and the statement that creates the table is written from it.
 * Columns are named after their record field: `bookId` is `book_id`.
 */
export function table<Name extends string, Columns extends Record<string, SQLiteColumnBuilderBase>>(
  name: Name,
  columns: Columns,
  constraints: (self: Record<keyof Columns, SQLiteColumn>) => SQLiteTableExtraConfigValue[] = () => [],
) {
  for (const [field, column] of Object.entries(columns)) {
    (column as unknown as { setName(name: string): void }).setName(columnNameOf(field));
  }
  return sqliteTable(name, columns, (self) => constraints(self as Record<keyof Columns, SQLiteColumn>));
}

export const columnNameOf = (field: string): string => field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

export const id = () =>
  text()
    .primaryKey()
    .$defaultFn(() => randomUUID());

/** The time now as SQLite writes it; the stores write ISO times into the same columns. */
export const stamp = () => text().notNull().default(sql`(datetime('now'))`);

const dialect = new SQLiteSyncDialect();
const written = (part: SQL): string => dialect.sqlToQuery(part.inlineParams(), 'indexes').sql;

function defaultOf(column: SQLiteColumn): string {
  if (!column.hasDefault || column.default === undefined) return '';
  if (is(column.default, SQL)) return ` DEFAULT ${written(column.default)}`;
  const stored = column.mapToDriverValue(column.default);
  return ` DEFAULT ${typeof stored === 'string' ? `'${stored.replaceAll("'", "''")}'` : String(stored)}`;
}

const names = (columns: { name: string }[]): string => columns.map((column) => column.name).join(', ');

export function createTableStatement(declared: SQLiteTable, name = getTableConfig(declared).name): string {
  const config = getTableConfig(declared);
  const references = new Map(
    config.foreignKeys.map((key) => {
      const { columns, foreignTable, foreignColumns } = key.reference();
      const target = `REFERENCES ${getTableConfig(foreignTable).name}(${names(foreignColumns)})`;
      const onDelete = key.onDelete && key.onDelete !== 'no action' ? ` ON DELETE ${key.onDelete.toUpperCase()}` : '';
      return [names(columns), `${target}${onDelete}`] as const;
    }),
  );
  const lines = Object.values(getTableColumns(declared)).map((column) => {
    const key = column.primary ? ' PRIMARY KEY' : '';
    const required = column.notNull && !column.primary ? ' NOT NULL' : '';
    const unique = column.isUnique ? ' UNIQUE' : '';
    const target = references.get(column.name);
    return `${column.name} ${column.getSQLType().toUpperCase()}${key}${required}${unique}${defaultOf(column)}${target ? ` ${target}` : ''}`;
  });
  for (const key of config.primaryKeys) lines.push(`PRIMARY KEY (${names(key.columns)})`);
  for (const key of config.uniqueConstraints) lines.push(`UNIQUE (${names(key.columns)})`);
  for (const rule of config.checks) lines.push(`CHECK (${written(rule.value)})`);
  return `CREATE TABLE IF NOT EXISTS ${name} (\n  ${lines.join(',\n  ')}\n)`;
}

export function createIndexStatements(declared: SQLiteTable): string[] {
  const { name, indexes } = getTableConfig(declared);
  return indexes.map(({ config }) => {
    const columns = config.columns.map((column) => (is(column, SQL) ? written(column) : column.name)).join(', ');
    const only = config.where ? ` WHERE ${written(config.where)}` : '';
    return `CREATE ${config.unique ? 'UNIQUE ' : ''}INDEX IF NOT EXISTS ${config.name} ON ${name}(${columns})${only}`;
  });
}
