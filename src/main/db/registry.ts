import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type Database from 'better-sqlite3';
import { getTableName } from 'drizzle-orm';
import { type BetterSQLite3Database, drizzle } from 'drizzle-orm/better-sqlite3';
import { connectForWriting } from './connect';
import { assertInPlace, type FilePlace, placeOf } from './filePlace';
import * as registryTables from './tables/registry';
import { createIndexStatements, createTableStatement } from './tables/table';
import { inTransactionOn, type TransactionJob } from './transaction';

type TypedRegistry = BetterSQLite3Database<typeof registryTables>;

let open: { sqlite: Database.Database; db: TypedRegistry; place: FilePlace } | null = null;

/** Only the tables without which no series opens: the gazetteer is long, and damage to it shouldn't cost the rest. */
function assertIntact(sqlite: Database.Database): void {
  for (const table of [registryTables.series, registryTables.registryMeta]) {
    const verdict = sqlite.pragma(`integrity_check(${getTableName(table)})`, { simple: true });
    if (verdict !== 'ok') throw Object.assign(new Error(String(verdict)), { code: 'SQLITE_CORRUPT' });
    // A garbled name of a column passes that check.
    drizzle(sqlite).select().from(table).get();
  }
}

/** Whether a file failed to open over what it holds, and not over a lock, a protection or a full disk. */
export function isDamagedFile(failure: unknown): boolean {
  const { code = '', message } = failure as NodeJS.ErrnoException;
  return /^SQLITE_(CORRUPT|NOTADB)/.test(code) || /^(unsupported file format|no such column)/.test(message);
}

export const registryPathIn = (userDataFolder: string): string => join(userDataFolder, 'taleweft-registry.db');

/** Opens the one registry of the installation; every task reaches this connection, whatever series it works on. */
export function initRegistry(dbPath: string): Database.Database {
  mkdirSync(dirname(dbPath), { recursive: true });
  const sqlite = connectForWriting(dbPath);
  try {
    sqlite.pragma('journal_mode = WAL');
    sqlite.pragma('foreign_keys = ON');
    inTransactionOn(sqlite, () => {
      for (const table of Object.values(registryTables)) {
        sqlite.exec(createTableStatement(table));
        for (const statement of createIndexStatements(table)) sqlite.exec(statement);
      }
    });
    assertIntact(sqlite);
  } catch (failure) {
    sqlite.close();
    throw failure;
  }
  closeRegistry();
  open = {
    sqlite,
    db: drizzle(sqlite, { schema: registryTables }),
    place: placeOf(sqlite, 'The list of your stories'),
  };
  return sqlite;
}

export function closeRegistry(): void {
  open?.sqlite.close();
  open = null;
}

function opened() {
  if (!open) throw new Error('Registry not initialized. Call initRegistry() first.');
  assertInPlace(open.place);
  return open;
}

export const getRegistry = (): Database.Database => opened().sqlite;

/** The same connection for typed queries on `tables/registry`. */
export const getTypedRegistry = (): TypedRegistry => opened().db;

/** Runs `job` whole or not at all on the registry; inside another transaction it nests. */
export const inRegistryTransaction = <T>(job: TransactionJob<T>): T => inTransactionOn<T>(getRegistry(), job);
