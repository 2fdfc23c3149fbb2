/*
 * Builds the small series used by the readable-file checks and compares a source database with its
 * imported counterpart. `buildSeries` plants values that must travel, must be altered or must stay
 * behind, and exports some of them as constants so that checks can search for them.
 * `compareCarried` then dumps the carried tables from both sides, and `differences` turns the
 * mismatches into a line for the report.
 */
import { existsSync, readFileSync } from 'node:fs';
import { classifyTable } from '../../../../shared/exchange/readable/format';
import { createDatabase, getRawDatabase, readSeriesFile } from '../../../db/database';
import { columnsOf, listTables } from '../../../db/upgrade/probes';
import { sha256 } from '../../../files/sha256';

export const MADE_BY = 'Taleweft 9.9.9';
/**
 * Stored as a credential's data. Its wording is distinctive, so a plain text search of the export
 * shows whether the value travelled.
 */
export const SECRET = 'wonderfowl-hymn-kilo-yes-zebras';
/**
 * Sits inside a `record_saves` snapshot and serves as the same kind of marker for History.
 */
export const HISTORY = 'history-must-stay-home';
/**
 * Holds the very delimiters of the readable format, `---` and a fenced JSON block, so a reader
 * that splits on them blindly would cut the manuscript short. It is put straight into an SQL
 * literal below, so it must not contain a single quote.
 */
export const MANUSCRIPT = ['It was a strange ending…', '---', '```json', '{}', '```'].join('\n');

/** A small series with one of everything that is hard to carry. `more` is SQL for what this build doesn't have. */
export const buildSeries = (dbPath: string, more: string): Promise<void> =>
  createDatabase(dbPath, () =>
    getRawDatabase().exec(`
      INSERT INTO character_profiles (name, occupation, aliases) VALUES
        ('Aurélien Sarrow', 'A harbour pilot.', '["Bastien Morel","the Pilot"]'), ('Portalet', 'An inspector.', '[]');
      INSERT INTO character_relationships (from_ref, to_ref, rel_type) VALUES ('Portalet', 'Hollis Crane', 'COLLEAGUE');
      INSERT INTO documents (id, title, source_path, content, content_hash)
        VALUES ('d1', 'Harbour', 'F:\\books\\harbour.txt', '${MANUSCRIPT}', 'h1');
      INSERT INTO saved_credentials (id, service, encrypted_data) VALUES ('k1', 'anthropic', '${SECRET}');
      INSERT INTO record_saves (id, subject_kind, subject_ref, snapshot, source, saved_at)
        VALUES ('s1', 'character', 'Portalet', '{"occupation":"${HISTORY}"}', 'yours', '2026-01-01T00:00:00.000Z');
      INSERT INTO graph_layout (node_id, x, y, placed_by) VALUES ('character:Portalet', 12.5, -3, 'hand');
      DELETE FROM genders WHERE rowid = 1;
      ${more}`),
  );

/**
 * In WAL mode a database is up to three files on disk; those not present are left out.
 */
export const databaseFiles = (dbPath: string): string[] =>
  ['', '-wal', '-shm'].map((ending) => dbPath + ending).filter((path) => existsSync(path));

export const hashOf = (path: string): string => sha256(readFileSync(path));

export const select = (dbPath: string, sql: string): Record<string, unknown>[] =>
  readSeriesFile(dbPath, () => getRawDatabase().prepare<[], Record<string, unknown>>(sql).all());

export interface Comparison {
  table: string;
  source: number;
  /** -1 when the imported series lacks the table. */
  imported: number;
  /**
   * True when both sides hold the same rows, whatever their order.
   */
  same: boolean;
}

/**
 * Goes by the source: tables and columns that exist only in the import are not looked at. `skip`
 * is for tables the caller expects to differ.
 */
export function compareCarried(source: string, imported: string, skip: string[]): Comparison[] {
  const tablesOf = (dbPath: string): string[] => readSeriesFile(dbPath, () => listTables(getRawDatabase()));
  const arrived = tablesOf(imported);
  return tablesOf(source)
    .filter((table) => classifyTable(table).carried && !skip.includes(table))
    .map((table) => {
      const columns = readSeriesFile(source, () => [...columnsOf(getRawDatabase(), table)]);
      // Rows become JSON strings and are sorted, so storage order doesn't matter while duplicates
      // still count. The column list comes from the source for both sides, which keeps the keys in
      // the same order.
      const dump = (dbPath: string): string[] =>
        select(dbPath, `SELECT ${columns.map((column) => `"${column}"`).join()} FROM "${table}"`)
          .map((row) => JSON.stringify(row))
          .sort();
      const sent = dump(source);
      const got = arrived.includes(table) ? dump(imported) : null;
      // A missing table is compared as if it had no rows, so an empty source table that didn't
      // arrive is `same` with `imported` at -1.
      return { table, source: sent.length, imported: got?.length ?? -1, same: sent.join() === (got ?? []).join() };
    });
}

/**
 * Empty when all tables match, which the round-trip check tests for. A table that lost one of two
 * rows would read `genders 2→1`.
 */
export const differences = (compared: Comparison[]): string =>
  compared
    .filter(({ same }) => !same)
    .map(({ table, source, imported }) => `${table} ${source}→${imported}`)
    .join(', ');
