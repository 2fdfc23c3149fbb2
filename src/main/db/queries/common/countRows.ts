import { count, type SQL } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { getDatabase } from '../../database';

export const countRows = (table: SQLiteTable, where?: SQL): number =>
  getDatabase().select({ rows: count() }).from(table).where(where).get()?.rows ?? 0;
