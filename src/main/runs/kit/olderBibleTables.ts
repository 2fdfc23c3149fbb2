import { BIBLE_SUBJECT_KINDS, type BibleSubjectKind } from '../../../shared/types/facts/bible';
import { getRawDatabase, switchDatabase } from '../../db/database';
import { quoted } from '../../db/tables/table';
import { pairs } from './selfCheck';
import { withSeriesFile } from './series';
import { allHold, matches, type Verdict } from './verdicts';

/** The two tables of facts as earlier versions made them, for the checks that an upgrade loses no row. */

export const CANON_COLUMNS = ['in_canon INTEGER NOT NULL DEFAULT 1', 'canon_set_at TEXT', 'canon_set_by TEXT'];

export const kindsUpTo = (last: BibleSubjectKind): BibleSubjectKind[] =>
  BIBLE_SUBJECT_KINDS.slice(0, BIBLE_SUBJECT_KINDS.indexOf(last) + 1);

export const factsTableSql = (kinds: readonly string[], laterColumns: readonly string[] = []): string => `
  CREATE TABLE bible_facts (
    id TEXT PRIMARY KEY,
    subject_kind TEXT NOT NULL CHECK (subject_kind IN (${quoted(kinds)})),
    subject_ref TEXT NOT NULL,
    field TEXT NOT NULL,
    asserted_value TEXT NOT NULL DEFAULT '',
    origin TEXT NOT NULL CHECK (origin IN ('authored', 'imported', 'revealed', 'inferred')),
    confidence TEXT NOT NULL DEFAULT 'medium' CHECK (confidence IN ('high', 'medium', 'low')),
    reasoning TEXT NOT NULL DEFAULT '',
    ratified INTEGER NOT NULL DEFAULT 0,
    ${laterColumns.map((column) => `${column},`).join(' ')}
    created_at TEXT NOT NULL DEFAULT (datetime('now')),
    updated_at TEXT NOT NULL DEFAULT (datetime('now')),
    UNIQUE (subject_kind, subject_ref, field)
  );
  CREATE INDEX idx_bible_facts_subject ON bible_facts (subject_kind, subject_ref);`;

export const evidenceTableSql = (locators: readonly string[]): string => `
  CREATE TABLE bible_fact_evidence (
    id TEXT PRIMARY KEY,
    fact_id TEXT NOT NULL REFERENCES bible_facts(id) ON DELETE CASCADE,
    document_id TEXT,
    chunk_id TEXT,
    candidate_id TEXT,
    quote TEXT NOT NULL DEFAULT '',
    char_start INTEGER,
    char_end INTEGER,
    locator TEXT NOT NULL DEFAULT 'exact' CHECK (locator IN (${quoted(locators)})),
    created_at TEXT NOT NULL DEFAULT (datetime('now'))
  );
  CREATE INDEX idx_bible_fact_evidence_fact ON bible_fact_evidence (fact_id);`;

/** Without the canon and ratification columns, with two locators, and with the kinds up to `lastKind`. */
export const shapeSql = (lastKind: BibleSubjectKind): string =>
  factsTableSql(kindsUpTo(lastKind)) + evidenceTableSql(['exact', 'chunk']);

/** Statements that may drop a table without taking along the rows that refer to it. */
export function withoutForeignKeys(statements: string): void {
  const raw = getRawDatabase();
  raw.pragma('foreign_keys = OFF');
  raw.exec(statements);
  raw.pragma('foreign_keys = ON');
}

const FACTS = `
  INSERT INTO bible_facts (id, subject_kind, subject_ref, field, asserted_value, origin, reasoning) VALUES
    ('f1', 'location', 'The Old Quay', 'mood', 'grey', 'revealed', ''),
    ('f2', 'character', 'Old Tam', 'occupation', 'ferryman', 'inferred', 'He is always at the ferry.')`;

const CITATION = `
  INSERT INTO bible_fact_evidence (id, fact_id, document_id, quote, char_start, char_end, locator)
  VALUES (?, ?, 'never-stored', ?, 0, 10, 'exact')`;

function countBibleRows(): { facts: number; citations: number; citationsPerFact: number[] } {
  const numbers = (query: string) => getRawDatabase().prepare(query).pluck().all() as number[];
  const [facts = 0] = numbers('SELECT count(*) FROM bible_facts');
  const [citations = 0] = numbers('SELECT count(*) FROM bible_fact_evidence');
  const citationsPerFact = numbers('SELECT count(*) FROM bible_fact_evidence GROUP BY fact_id ORDER BY fact_id');
  return { facts, citations, citationsPerFact };
}

/** With foreign keys on, rebuilding the facts' table would take every citation along. */
export const keptEveryRow = (before: ReturnType<typeof countBibleRows>): Verdict =>
  allHold(matches(countBibleRows(), before), [before.citations > 0, `before: ${pairs(before)}`]);

/** Replaces both tables by `shape`, holding the fact "f1" with two citations and "f2" with the rest. */
export function regressTo(shape: string, citations = 5): ReturnType<typeof countBibleRows> {
  const raw = getRawDatabase();
  withoutForeignKeys(`DROP TABLE IF EXISTS bible_fact_evidence; DROP TABLE IF EXISTS bible_facts; ${shape}`);
  raw.exec(FACTS);
  for (let n = 1; n <= citations; n += 1) raw.prepare(CITATION).run(`e${n}`, n <= 2 ? 'f1' : 'f2', `quote ${n}`);
  return countBibleRows();
}

/** Whether the table takes a fact of that kind. No row stays. */
export function acceptsKind(kind: string): boolean {
  const raw = getRawDatabase();
  const probe = raw.prepare(
    "INSERT INTO bible_facts (id, subject_kind, subject_ref, field, origin) VALUES ('probe', ?, 'probe', 'probe', 'inferred')",
  );
  try {
    probe.run(kind);
  } catch {
    return false;
  }
  raw.exec("DELETE FROM bible_facts WHERE id = 'probe'");
  return true;
}

/** Runs `job` on a series file that had the tables of `shape` and has just been opened again. */
export const withUpgradedSeries = <T>(
  shape: string,
  job: (before: ReturnType<typeof countBibleRows>) => T | Promise<T>,
  citations?: number,
): Promise<T> =>
  withSeriesFile((dbPath) => {
    const before = regressTo(shape, citations);
    switchDatabase(dbPath);
    return job(before);
  });
