import type { Database } from 'better-sqlite3';
import { DECLARED_TABLES } from './declared';
import { columnsOf, sameStatement, storedSql, tableExists } from './probes';
import { rebuildTable } from './rebuilds';

export function createMissingTables(raw: Database, tables = DECLARED_TABLES): void {
  for (const { name, create } of tables) if (!tableExists(raw, name)) raw.exec(create);
}

/**
 * Gives a file every column that its tables were declared with since it was made; the rows take the default. Answers
 * the names of the new columns as `table.column`.
 */
export function addMissingColumns(raw: Database, tables = DECLARED_TABLES): Set<string> {
  const newColumns = new Set<string>();
  for (const { name, columns } of tables) {
    const present = columnsOf(raw, name);
    const missing = columns.filter((column) => !present.has(column.name));
    // SQLite adds a column to a table with rows only where its default is fixed.
    if (missing.some((column) => column.computed)) rebuildTable(raw, name);
    else for (const column of missing) raw.exec(`ALTER TABLE ${name} ADD COLUMN ${column.definition}`);
    for (const column of missing) newColumns.add(`${name}.${column.name}`);
  }
  return newColumns;
}

/** An index that a later version defined otherwise is made again. */
export function createIndexes(raw: Database): void {
  // Nothing searches by it any longer, and each of the thousands that a reading finds would go on costing an entry.
  raw.exec('DROP INDEX IF EXISTS idx_ingestion_candidates_run');
  for (const { name, create } of DECLARED_TABLES.flatMap((table) => table.indexes)) {
    const sql = storedSql(raw, 'index', name);
    if (sql === undefined || !sameStatement(sql, create)) {
      raw.exec(`DROP INDEX IF EXISTS ${name}; ${create}`);
    }
  }
}
