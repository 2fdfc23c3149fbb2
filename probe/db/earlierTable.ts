/*
 * Derives an earlier form of a drizzle table from its present declaration and a `Difference`.
 * `earlierTable` reads columns and configuration of the current table, leaves out, renames or adds
 * columns, and has `declareAgain` make a fresh builder for each one kept. Checks, keys and indexes
 * are then rebuilt on the new columns. The current table is only read, so both forms can be used
 * side by side.
 */
import { getTableColumns } from 'drizzle-orm';
import {
  check,
  getTableConfig,
  index,
  integer,
  primaryKey,
  real,
  type SQLiteColumn,
  type SQLiteColumnBuilder,
  type SQLiteColumnBuilderBase,
  type SQLiteTable,
  text,
  unique,
} from 'drizzle-orm/sqlite-core';
import { flag, oneOf, table } from '../../src/main/db/tables/table';

/** How a table once differed from its declaration. Columns go by their record fields. */
interface Difference {
  name?: string;
  without?: readonly string[];
  /** The former field of a column. */
  renamed?: Record<string, string>;
  extraColumns?: Record<string, SQLiteColumnBuilderBase>;
  /** The words that a column's CHECK admitted, quoted. */
  words?: Record<string, string>;
}

/**
 * Keyed by drizzle's `columnType`. A type has to be listed here, or `declareAgain` has no builder
 * to work on.
 */
const BUILDERS: Record<string, () => unknown> = {
  SQLiteText: text,
  SQLiteInteger: integer,
  SQLiteReal: real,
  SQLiteBoolean: flag,
};

/**
 * Copies the traits one by one onto a new builder; a trait that isn't copied here doesn't reach
 * the earlier table.
 */
function declareAgain(column: SQLiteColumn): SQLiteColumnBuilderBase {
  const builder = BUILDERS[column.columnType]?.() as SQLiteColumnBuilder;
  if (column.primary) builder.primaryKey();
  if (column.notNull) builder.notNull();
  if (column.isUnique) builder.unique();
  // Compared with `undefined`, so that defaults such as 0, false or an empty text are kept.
  if (column.default !== undefined) builder.default(column.default);
  if (column.defaultFn) builder.$defaultFn(column.defaultFn);
  for (const key of getTableConfig(column.table).foreignKeys) {
    const { columns, foreignColumns } = key.reference();
    // Foreign keys are listed by table, so the column finds its own by being the first in the key.
    if (columns[0] === column) builder.references(() => foreignColumns[0] as SQLiteColumn, { onDelete: key.onDelete });
  }
  return builder;
}

/** Declares a table as it once was. Rules, keys and indexes stay, but for those on a column that it didn't have. */
export function earlierTable(current: SQLiteTable, difference: Difference): SQLiteTable {
  const config = getTableConfig(current);
  const { name = config.name, without = [], renamed = {}, extraColumns = {}, words = {} } = difference;
  const entries = Object.entries(getTableColumns(current)).filter(([field]) => !without.includes(field));
  // `without`, `renamed` and `words` go by record fields, but checks and indexes know columns by
  // their database names, hence these two sets.
  const keptNames = new Set(entries.map(([, column]) => column.name));
  const reworded = new Set(entries.flatMap(([field, column]) => (field in words ? column.name : [])));
  // A check is matched by its own name, so it stays only if it is called like a kept column.
  // Something without a name, such as an SQL expression in an index, counts as kept.
  const isKept = (column: object): boolean => !('name' in column) || keptNames.has(String(column.name));
  const onKept = <Rule extends { columns: object[] }>(rules: Rule[]) =>
    rules.filter(({ columns }) => columns.every(isKept)) as (Rule & { columns: [SQLiteColumn] })[];

  const columns = Object.fromEntries(entries.map(([field, column]) => [renamed[field] ?? field, declareAgain(column)]));
  return table(name, { ...columns, ...extraColumns }, (self) => [
    ...config.checks.flatMap((rule) => (isKept(rule) && !reworded.has(rule.name) ? check(rule.name, rule.value) : [])),
    ...Object.entries(words).map(([field, admitted]) => oneOf(self[field] as SQLiteColumn, admitted)),
    ...onKept(config.primaryKeys).map(({ columns }) => primaryKey({ columns })),
    ...onKept(config.uniqueConstraints).map(({ columns }) => unique().on(...(columns as [SQLiteColumn]))),
    ...onKept(config.indexes.map((each) => each.config)).map(({ name, columns, where }) => {
      // `on` wants at least one column by its type, hence the cast to a tuple. The index keeps its
      // name even when the table gets another.
      const declared = index(name).on(...(columns as [SQLiteColumn]));
      return where ? declared.where(where) : declared;
    }),
  ]);
}
