import { randomUUID } from 'node:crypto';
import { getTableColumns, is, SQL, sql } from 'drizzle-orm';
import {
  check,
  getTableConfig,
  integer,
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

export const times = () => ({ createdAt: stamp(), updatedAt: stamp() });

/** Names a row without which this one can't be. */
export const belongsTo = (whole: () => SQLiteColumn, actions?: { onDelete: 'cascade' }) =>
  text().notNull().references(whole, actions);

/** A text that is never missing, only empty. */
export const prose = () => text().notNull().default('');

export const count = () => integer().notNull().default(0);

export const flag = () => integer({ mode: 'boolean' });

/** A JSON list. Rows hand it out as the text that is stored, since histories and comparisons work on that text. */
export const list = () => text().notNull().default('[]');

/** The words of a closed vocabulary as its CHECK lists them. */
export const quoted = (words: readonly string[], separator = ', '): string =>
  words.map((word) => `'${word}'`).join(separator);

/** Limits a column to a closed vocabulary. An open one has no such rule, since widening it means rebuilding the table. */
export const oneOf = (column: SQLiteColumn, words: string) =>
  check(column.name, sql.raw(`${column.notNull ? '' : `${column.name} IS NULL OR `}${column.name} IN (${words})`));

const dialect = new SQLiteSyncDialect();
const sqlOf = (part: SQL): string => dialect.sqlToQuery(part.inlineParams(), 'indexes').sql;

function defaultOf(column: SQLiteColumn): string {
  if (!column.hasDefault || column.default === undefined) return '';
  if (is(column.default, SQL)) return ` DEFAULT ${sqlOf(column.default)}`;
  const value = column.mapToDriverValue(column.default);
  return ` DEFAULT ${typeof value === 'string' ? `'${value.replaceAll("'", "''")}'` : String(value)}`;
}

/** Column names that are words of SQL. */
const RESERVED = ['set'];
const quotedName = ({ name }: { name: string }): string => (RESERVED.includes(name) ? `"${name}"` : name);
const quotedNames = (columns: { name: string }[]): string => columns.map(quotedName).join(', ');

const configs = new WeakMap<SQLiteTable, ReturnType<typeof getTableConfig>>();

/** Drizzle builds all rules and indexes of a table anew for each question, and every start asks for every column. */
function configOf(declared: SQLiteTable): ReturnType<typeof getTableConfig> {
  const config = configs.get(declared) ?? getTableConfig(declared);
  configs.set(declared, config);
  return config;
}

function referenceOf(column: SQLiteColumn): string {
  for (const key of configOf(column.table).foreignKeys) {
    const { columns, foreignTable, foreignColumns } = key.reference();
    if (columns[0] !== column) continue;
    const onDelete = key.onDelete && key.onDelete !== 'no action' ? ` ON DELETE ${key.onDelete.toUpperCase()}` : '';
    return ` REFERENCES ${configOf(foreignTable).name}(${quotedNames(foreignColumns)})${onDelete}`;
  }
  return '';
}

/** A column with all its rules, as CREATE TABLE and ALTER TABLE … ADD COLUMN take it. */
export function columnDefinition(column: SQLiteColumn): string {
  const key = column.primary ? ' PRIMARY KEY' : '';
  const required = column.notNull && !column.primary ? ' NOT NULL' : '';
  const unique = column.isUnique ? ' UNIQUE' : '';
  const rules = configOf(column.table)
    .checks.filter((rule) => rule.name === column.name)
    .map((rule) => ` CHECK (${sqlOf(rule.value)})`);
  return `${quotedName(column)} ${column.getSQLType().toUpperCase()}${key}${required}${unique}${defaultOf(column)}${rules.join('')}${referenceOf(column)}`;
}

export function createTableStatement(declared: SQLiteTable, name = configOf(declared).name): string {
  const config = configOf(declared);
  for (const rule of config.checks) {
    if (config.columns.some((column) => column.name === rule.name)) continue;
    throw new Error(`The check "${rule.name}" of ${config.name} must be named after the column that it stands with.`);
  }
  const lines = Object.values(getTableColumns(declared)).map(columnDefinition);
  for (const key of config.primaryKeys) lines.push(`PRIMARY KEY (${quotedNames(key.columns)})`);
  for (const key of config.uniqueConstraints) lines.push(`UNIQUE (${quotedNames(key.columns)})`);
  return `CREATE TABLE IF NOT EXISTS ${name} (\n  ${lines.join(',\n  ')}\n)`;
}

export function createIndexStatements(declared: SQLiteTable): string[] {
  const { name, indexes } = configOf(declared);
  return indexes.map(({ config }) => {
    const columns = config.columns.map((column) => (is(column, SQL) ? sqlOf(column) : quotedName(column))).join(', ');
    const only = config.where ? ` WHERE ${sqlOf(config.where)}` : '';
    return `CREATE ${config.unique ? 'UNIQUE ' : ''}INDEX IF NOT EXISTS ${config.name} ON ${name}(${columns})${only}`;
  });
}
