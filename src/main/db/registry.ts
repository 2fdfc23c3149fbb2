import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { type BetterSQLite3Database, drizzle } from 'drizzle-orm/better-sqlite3';
import * as registryTables from './tables/registry';
import { createIndexStatements, createTableStatement } from './tables/table';
import { inTransactionOn, type TransactionJob } from './transaction';

type TypedRegistry = BetterSQLite3Database<typeof registryTables>;

let open: { sqlite: Database.Database; db: TypedRegistry } | null = null;

/** Opens the one registry of the installation; every task reaches this connection, whatever series it works on. */
export function initRegistry(dbPath: string): Database.Database {
  mkdirSync(dirname(dbPath), { recursive: true });
  const sqlite = new Database(dbPath);
  try {
    sqlite.pragma('journal_mode = WAL');
    // A series whose row a power cut took back would be a folder that the author can no longer open.
    sqlite.pragma('synchronous = FULL');
    sqlite.pragma('foreign_keys = ON');
    inTransactionOn(sqlite, () => {
      for (const declared of Object.values(registryTables)) {
        sqlite.exec(createTableStatement(declared));
        for (const statement of createIndexStatements(declared)) sqlite.exec(statement);
      }
    });
  } catch (failure) {
    sqlite.close();
    throw failure;
  }
  closeRegistry();
  open = { sqlite, db: drizzle(sqlite, { schema: registryTables }) };
  return sqlite;
}

export function closeRegistry(): void {
  open?.sqlite.close();
  open = null;
}

function opened() {
  if (!open) throw new Error('Registry not initialized. Call initRegistry() first.');
  return open;
}

export const getRegistry = (): Database.Database => opened().sqlite;

/** The same connection for typed queries on `tables/registry`. */
export const getTypedRegistry = (): TypedRegistry => opened().db;

/** Runs `job` whole or not at all on the registry; inside another transaction it nests. */
export const inRegistryTransaction = <T>(job: TransactionJob<T>): T => inTransactionOn<T>(getRegistry(), job);
