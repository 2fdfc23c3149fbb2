import type { Rejection } from '../../../../shared/identity/partedNames';
import type { DecidedBy, IdentityClass, MergeSubjectKind, Verdict } from '../../../../shared/types/identity/identity';
import type { IdentityMergeEntry, TableRow } from '../../../../shared/types/identity/identityLedger';
import { deleteRows, insertRow, matching, rowOf, statement, tableExists, updateRows } from './tableRows';

/**
 * The ledger of identity decisions. Their order is the order in which they were written: stamps come to the second or to
 * the millisecond and follow the clock wherever it is set, so they can't say which of two was first.
 */
const LEDGER = 'identity_merges';

export interface LedgerKey {
  runId: string;
  subjectKind: MergeSubjectKind;
  losingRef: string;
}

export interface NewLedgerEntry extends LedgerKey {
  canonicalRef: string;
  identityClass: IdentityClass;
  rule: string;
  decidedBy: DecidedBy;
  verdict: Verdict;
  payload: object;
}

const keyOf = ({ runId, subjectKind, losingRef }: LedgerKey): TableRow => ({
  run_id: runId,
  subject_kind: subjectKind,
  losing_ref: losingRef,
});

const storedFormOf = (entry: NewLedgerEntry): TableRow => ({
  ...keyOf(entry),
  canonical_ref: entry.canonicalRef,
  identity_class: entry.identityClass,
  rule: entry.rule,
  decided_by: entry.decidedBy,
  verdict: entry.verdict,
  payload_json: JSON.stringify(entry.payload),
});

const entryOf = (row: TableRow): IdentityMergeEntry => ({
  runId: String(row.run_id),
  subjectKind: row.subject_kind as MergeSubjectKind,
  losingRef: String(row.losing_ref),
  canonicalRef: String(row.canonical_ref),
  identityClass: String(row.identity_class),
  verdict: String(row.verdict || 'merge'),
  decidedBy: String(row.decided_by || 'tool'),
  rule: String(row.rule ?? ''),
  createdAt: String(row.created_at ?? ''),
  payloadJson: String(row.payload_json || '{}'),
});

/** Fails when the run has decided on that name already: the first payload would be lost. */
export function insertLedgerEntry(entry: NewLedgerEntry): void {
  statement(
    `INSERT INTO ${LEDGER}
       (run_id, subject_kind, losing_ref, canonical_ref, identity_class, rule, decided_by, verdict, payload_json,
        created_at)
     VALUES
       (@run_id, @subject_kind, @losing_ref, @canonical_ref, @identity_class, @rule, @decided_by, @verdict, @payload_json,
        strftime('%Y-%m-%d %H:%M:%f', 'now'))`,
  ).run(storedFormOf(entry));
}

export const upsertLedgerEntry = (entry: NewLedgerEntry): void => insertRow(LEDGER, storedFormOf(entry));

export function getLedgerEntry(key: LedgerKey): IdentityMergeEntry | null {
  const row = rowOf(LEDGER, keyOf(key));
  return row && entryOf(row);
}

export function updateLedgerEntry(key: LedgerKey, payload: object, createdAt?: string): void {
  updateRows(LEDGER, keyOf(key), {
    payload_json: JSON.stringify(payload),
    ...(createdAt && { created_at: createdAt }),
  });
}

export function deleteLedgerEntry(key: LedgerKey): void {
  deleteRows(LEDGER, keyOf(key));
}

const listEntries = (clauses: string, values: unknown[]): IdentityMergeEntry[] =>
  tableExists(LEDGER) ? (statement(`SELECT * FROM ${LEDGER} ${clauses}`).all(values) as TableRow[]).map(entryOf) : [];

/** Oldest first; the whole ledger without a filter. */
export function listLedgerEntries(runId?: string | null, losingRef?: string | null): IdentityMergeEntry[] {
  const where = { ...(runId != null && { run_id: runId }), ...(losingRef != null && { losing_ref: losingRef }) };
  return listEntries(`WHERE ${matching(where)} ORDER BY rowid`, Object.values(where));
}

/** What was decided after this, oldest first. */
export function listLedgerEntriesAfter(key: LedgerKey): IdentityMergeEntry[] {
  const where = keyOf(key);
  const place = `SELECT rowid FROM ${LEDGER} WHERE ${matching(where)}`;
  return listEntries(`WHERE rowid > (${place}) ORDER BY rowid`, Object.values(where));
}

/** The whole of these runs and all that was decided since the first of them, oldest first. */
export function listLedgerEntriesSince(runIds: readonly string[]): IdentityMergeEntry[] {
  const firstRow = `SELECT min(rowid) FROM ${LEDGER} WHERE run_id IN (SELECT value FROM json_each(?))`;
  return listEntries(`WHERE rowid >= (${firstRow}) ORDER BY rowid`, [JSON.stringify(runIds)]);
}

export const listNewestLedgerEntries = (limit: number): IdentityMergeEntry[] =>
  listEntries('ORDER BY created_at DESC, losing_ref LIMIT ?', [limit]);

/** Whether another record was merged into this one, under the name that it has or one that it had. */
export function hasAbsorbedAnother(kind: MergeSubjectKind, ref: string): boolean {
  if (!tableExists(LEDGER)) return false;
  const query = statement(
    `WITH RECURSIVE own(name) AS (
       VALUES (@ref)
       UNION SELECT losing_ref FROM ${LEDGER} JOIN own ON canonical_ref = name
       WHERE subject_kind = @kind AND identity_class = 'authored-rename'
     )
     SELECT 1 FROM ${LEDGER} JOIN own ON canonical_ref = name
     WHERE subject_kind = @kind AND verdict = 'merge' AND identity_class <> 'authored-rename' LIMIT 1`,
  );
  return query.get({ kind, ref }) !== undefined;
}

/**
 * What the author had refused of the records that were merged into this one, where its own value stands in their place.
 * The way back goes from each merge to earlier ones only, and ends where a name had passed to another record since.
 */
export function listRefusedBeforeMerge(kind: string, ref: string): { field: string; value: string }[] {
  if (!tableExists(LEDGER)) return [];
  const query = statement(
    `WITH RECURSIVE own(name, before) AS (
       VALUES (@ref, 9e18)
       UNION ALL SELECT losing_ref, entry.rowid FROM ${LEDGER} AS entry JOIN own ON canonical_ref = name
       WHERE subject_kind = @kind AND verdict = 'merge' AND entry.rowid < before AND NOT EXISTS (
         SELECT 1 FROM ${LEDGER} AS gone WHERE gone.subject_kind = @kind AND gone.verdict = 'merge'
           AND gone.losing_ref = name AND gone.rowid > entry.rowid AND gone.rowid < before)
     )
     SELECT op.value ->> '$.field' AS field, op.value ->> '$.losingFactRow.asserted_value' AS value
     FROM own JOIN ${LEDGER} AS entry ON entry.rowid = before, json_each(payload_json, '$.factOps') AS op
     WHERE op.value ->> '$.winningFactId' IS NOT NULL
       AND op.value ->> '$.losingFactRow.subject_kind' = @kind
       AND op.value ->> '$.losingFactRow.in_canon' = 0
       AND op.value ->> '$.losingFactRow.canon_set_by' IS NOT NULL
       AND op.value ->> '$.losingFactRow.origin' <> 'authored'`,
  );
  return query.all({ kind, ref }) as { field: string; value: string }[];
}

/**
 * The names of a kind that were linked or contained, and go on standing beside the other. A merge, a rename or a disown says
 * nothing of a record that has the name now.
 */
export function listLinkedNames(kind: MergeSubjectKind): string[] {
  if (!tableExists(LEDGER)) return [];
  const query = statement(
    `SELECT losing_ref FROM ${LEDGER} WHERE subject_kind = ? AND verdict IN ('variant', 'persona', 'contain')`,
  );
  return query.pluck().all(kind) as string[];
}

export function listRejections(kind: MergeSubjectKind): Rejection[] {
  if (!tableExists(LEDGER)) return [];
  return statement(
    `SELECT run_id AS runId, losing_ref AS losingRef FROM ${LEDGER} WHERE subject_kind = ? AND verdict = 'reject'`,
  ).all(kind) as Rejection[];
}
