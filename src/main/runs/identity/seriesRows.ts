import type { TableRow } from '../../../shared/types/identity/identityLedger';
import { getRawDatabase } from '../../db/database';
import { countRowsOf, insertRow, rowsOf } from '../../db/queries/identity/tableRows';

/** What the identity checks write their fixtures with, and how they see that an undo put everything back. */

export function addRows(table: string, columns: string, rows: TableRow[string][][]): void {
  const names = columns.split(' ');
  for (const row of rows) insertRow(table, Object.fromEntries(row.map((value, at) => [names[at], value])));
}

type SeededFact = [id: string, kind: string, ref: string, field: string, value: string, ...evidenceIds: string[]];

/** Revealed facts, each with an exact citation for every evidence id. */
export function addFacts(facts: SeededFact[]): void {
  for (const [id, kind, ref, field, value, ...evidenceIds] of facts) {
    addRows('bible_facts', 'id subject_kind subject_ref field asserted_value origin', [
      [id, kind, ref, field, value, 'revealed'],
    ]);
    addRows(
      'bible_fact_evidence',
      'id fact_id document_id quote char_start char_end locator',
      evidenceIds.map((evidenceId) => [evidenceId, id, 'doc-1', `evidence for ${ref}`, 0, 10, 'exact']),
    );
  }
}

/** A decision on a character that no act would write. */
export const addLedgerRow = (runId: string, losing: string, canonical: string, verdict: string, payload = {}): void =>
  addRows(
    'identity_merges',
    'run_id subject_kind losing_ref canonical_ref identity_class rule decided_by verdict payload_json',
    [[runId, 'character', losing, canonical, 'authored-probe', 'probe', 'human', verdict, JSON.stringify(payload)]],
  );

export const profileCount = (name: string): number => countRowsOf('character_profiles', { name });

export const countEvidenceOf = (factId: string): number => countRowsOf('bible_fact_evidence', { fact_id: factId });

/**
 * Every row of the series, the search index included, as one sorted list of texts. It leaves out what an undo adds to:
 * the Histories of facts and of events.
 */
export function snapshotSeries(): string[] {
  const tables = getRawDatabase()
    .prepare("SELECT name FROM pragma_table_list WHERE schema = 'main' AND type IN ('table', 'virtual')")
    .pluck()
    .all() as string[];
  return tables
    .filter((table) => table !== 'fact_history' && !table.startsWith('sqlite_'))
    .flatMap((table) =>
      rowsOf(table)
        .filter((row) => table !== 'record_saves' || row.subject_kind !== 'event')
        .map((row) => `${table} ${JSON.stringify(row)}`),
    )
    .sort();
}

/** The rows that have gone ("-") and come ("+") since a snapshot. */
export function changesSince(before: string[]): string[] {
  const [then, now] = [before, snapshotSeries()].map(
    (rows) => new Set(rows.map((row, at) => (row === rows[at - 1] ? `${row} (twice)` : row))),
  ) as [Set<string>, Set<string>];
  return [
    ...[...then].filter((row) => !now.has(row)).map((row) => `- ${row}`),
    ...[...now].filter((row) => !then.has(row)).map((row) => `+ ${row}`),
  ];
}
