import { getTableColumns, is, SQL } from 'drizzle-orm';
import { getTableConfig, type SQLiteColumn, type SQLiteTable } from 'drizzle-orm/sqlite-core';
import { seriesTables } from '../schema';
import { columnDefinition, createIndexStatements, createTableStatement } from '../tables/table';

/** What the declaration of a table asks of a file. */
export interface DeclaredTable {
  name: string;
  create: string;
  columns: DeclaredColumn[];
  indexes: { name: string; create: string }[];
}

interface DeclaredColumn {
  name: string;
  definition: string;
  /** The words of its closed vocabulary, in quotes. */
  words: string[];
  /** Its default is worked out for each row, such as the time of writing. */
  computed: boolean;
}

function describeColumn(column: SQLiteColumn): DeclaredColumn {
  const definition = columnDefinition(column);
  return {
    name: column.name,
    definition,
    words: / CHECK (.*)/.exec(definition)?.[1]?.match(/'[^']*'/g) ?? [],
    computed: is(column.default, SQL),
  };
}

function describeTable(table: SQLiteTable): DeclaredTable {
  const { name, indexes } = getTableConfig(table);
  const statements = createIndexStatements(table);
  return {
    name,
    create: createTableStatement(table),
    columns: Object.values(getTableColumns(table)).map(describeColumn),
    indexes: indexes.map((index, at) => ({ name: index.config.name, create: statements[at] ?? '' })),
  };
}

/** Worked out once, since every series that is opened asks for all of it. */
export const DECLARED_TABLES: readonly DeclaredTable[] = seriesTables.map(describeTable);

export function declaredTable(name: string): DeclaredTable {
  const table = DECLARED_TABLES.find((declared) => declared.name === name);
  if (!table) throw new Error(`No table "${name}" is declared.`);
  return table;
}
