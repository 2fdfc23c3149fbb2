import type { Database } from 'better-sqlite3';
import { is } from 'drizzle-orm';
import { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { schema } from './schema';
import { createIndexStatements, createTableStatement } from './tables/table';

/** Brings a series file of any age to the current schema; a current one stays as it is. */
export function applySchema(raw: Database): void {
  for (const declared of Object.values(schema)) {
    if (!is(declared, SQLiteTable)) continue;
    raw.exec(createTableStatement(declared));
    for (const statement of createIndexStatements(declared)) raw.exec(statement);
  }
}
