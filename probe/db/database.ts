/*
 * Opens a SQLite file, brings it to the probe's schema and keeps the drizzle handle in the module
 * variable `open`. `initDatabase` has to come first, since `getDatabase` and `getRawDatabase`
 * throw without a handle; `closeDatabase` lets go of it, so that another file can follow. The
 * upgrade works on the raw connection before the handle is stored, so when it fails, `open` stays
 * as it was.
 */
import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { drizzle } from 'drizzle-orm/better-sqlite3';
import { declaredTable } from '../../src/main/db/upgrade/declared';
import { migrateLegacyBookChapterNames } from '../../src/main/db/upgrade/legacyNames';
import { admitNewWords } from '../../src/main/db/upgrade/rebuilds';
import { dropDiscardedTables, retireDepartmentTables } from '../../src/main/db/upgrade/retirement';
import { createSearchTable } from '../../src/main/db/upgrade/search/rows';
import { addMissingColumns, createIndexes, createMissingTables } from '../../src/main/db/upgrade/tables';
import {
  retireRelationshipTypes,
  seedIdentityVocabularies,
  seedRelationshipTypes,
} from '../../src/main/db/upgrade/vocabularies';
import { upgradeWhole } from '../../src/main/db/upgrade/whole';
import { schema } from './schema';
import { bringSearchStoreInStep } from './searchStore';

/** The probe's one connection. Its copies are brought up to the probe's tables by the application's own steps. */

export { schema };

/** The tables whose closed vocabularies had grown by then. */
const WIDENED_TABLES = ['bible_facts', 'bible_fact_evidence', 'map_places', 'ingestion_candidates'];

function createTables(raw: Database.Database): void {
  migrateLegacyBookChapterNames(raw);
  createMissingTables(raw);
  createSearchTable(raw);
  for (const name of WIDENED_TABLES) admitNewWords(raw, declaredTable(name));
  addMissingColumns(raw);
  dropDiscardedTables(raw);
  retireDepartmentTables(raw);
  // Indexes wait until the missing columns are there, as SQLite can't index a column that the
  // table lacks.
  createIndexes(raw);
  bringSearchStoreInStep(raw);
}

/** What a later file holds beyond the probe's tables stays as it is. */
function applySchema(raw: Database.Database): void {
  upgradeWhole(raw, () => {
    // The tables come first, because the seeding after them needs tables to write to.
    createTables(raw);
    retireRelationshipTypes(raw, { keepsHistory: false });
    seedRelationshipTypes(raw);
    seedIdentityVocabularies(raw);
  });
}

const typed = (sqlite: Database.Database) => drizzle(sqlite, { schema });

let open: ReturnType<typeof typed> | null = null;

export function initDatabase(dbPath: string) {
  // The driver creates a missing file but not a missing folder.
  mkdirSync(dirname(dbPath), { recursive: true });
  const sqlite = new Database(dbPath);
  sqlite.pragma('journal_mode = WAL');
  applySchema(sqlite);
  open = typed(sqlite);
  return open;
}

export function getDatabase() {
  if (!open) throw new Error('Database not initialized. Call initDatabase() first.');
  return open;
}

/**
 * Hands out the driver's connection beneath drizzle, for plain SQL, and throws like `getDatabase`
 * when nothing is open.
 */
export const getRawDatabase = (): Database.Database => getDatabase().$client;

export function closeDatabase(): void {
  // Closing without an open database does nothing, so a second call does no harm.
  open?.$client.close();
  open = null;
}
