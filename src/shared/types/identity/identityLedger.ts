import type { VariantReason } from '../records/variants';
import type { ColumnConflict, IdentityDecisionRow } from './identity';

// What a decision did, as the ledger keeps it for the undo. These forms stand in series files: add to them, never change.

/** A row, or some columns of one, under the names that the database has for them. */
export type TableRow = Record<string, string | number | null>;

export interface FilledColumn {
  column: string;
  oldValue: string;
  newValue: string;
}

interface DeclinedColumn {
  column: string;
  value: string;
  reason: 'loser-out-of-canon';
}

export interface FactOp {
  losingFactId: string;
  field: string;
  /** The fact that received the citations; null when this one was filed under the kept name, or dropped. */
  winningFactId: string | null;
  movedEvidenceIds: string[];
  losingFactRow: TableRow;
  subjectRefBefore: string;
  /** Of a fact that was dropped because it would have related a subject to itself. */
  deletedEvidence?: TableRow[];
  /** What went to the winning fact, which loses its citations when the author rewrites it. */
  movedEvidence?: TableRow[];
}

export interface RowOp {
  table: string;
  keyBefore: TableRow;
  keyAfter: TableRow;
  /** Several are joined by "|", and so are their values: those are for the eye, the undo reads the keys. */
  column: string;
  oldValue: string;
  newValue: string;
}

export interface DeletedRowRecord {
  table: string;
  row: TableRow;
  /** The key of the row that said the same under the kept name. */
  duplicateOf?: TableRow;
  /** Of a tie: those of its other names that had a record then. */
  recordedEnds?: string[];
}

export interface MergePayload {
  profileRow: TableRow | null;
  /** One entry a column, with the value that was written last: the undo leaves a column that reads otherwise. */
  filledColumns: FilledColumn[];
  conflicts: ColumnConflict[];
  factOps: FactOp[];
  rowOps: RowOp[];
  deletedRows: DeletedRowRecord[];
  siteCounts: Record<string, number>;
  declinedColumns?: DeclinedColumn[];
  /** The rows of the archive that hold what the merge replaced, or didn't take over. */
  archivedIds?: string[];
  /** The new name of a rename, whose row began as a copy of `profileRow`. */
  seededCanonical?: string;
  /** Of a rename: the tables that held the new name already. Whatever the others hold under it is the record's own. */
  tablesNamingCanonical?: string[];
  /** Of a rename: the map had a place of the new name already. Otherwise one of that name is the record's own. */
  canonicalWasOnMap?: true;
  /** Of a rename to the name of a deleted record: where that one's History and facts went. */
  setAsideAs?: string;
}

/** A fact with its citations. */
export interface WholeFact {
  row: TableRow;
  evidence: TableRow[];
}

export interface DisownPayload {
  profileRow?: TableRow;
  filledColumns: FilledColumn[];
  rowOps?: RowOp[];
  /** The facts of the filled columns, as they were before they said what was filled in. */
  replacedFacts?: WholeFact[];
  reason: string;
  stampsLeft: number;
  factsOrphaned: number;
  /** To the millisecond, which tells this record's deleted note from those of others who bore the name. */
  disownedAt?: string;
}

export interface ContainPayload {
  child: string;
  parent: string;
  rowCreated: boolean;
  field: string;
  /** The fact that the pair had before the decision wrote its own. */
  replacedFact?: WholeFact;
  /** The status that the containment had, where the decision changed it. */
  replacedStatus?: { oldValue: string; newValue: string };
}

export interface LinkPayload {
  refA: string;
  refB: string;
  rowCreated: boolean;
  anchor: string;
  /** Of a persona link. */
  axis?: string;
  /** Of a persona link that was given a reason: that one, and the one it took the place of. */
  personaReason?: { given: string; before: VariantReason | null };
}

/** One row of the ledger. */
export interface IdentityMergeEntry extends Omit<IdentityDecisionRow, 'undoBlocked' | 'undoneWithRun'> {
  payloadJson: string;
}
