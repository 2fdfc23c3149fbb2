import type { NameChange } from '../../../../shared/identity/nameRewrites';
import type { DecidedBy, MergeResult } from '../../../../shared/types/identity/identity';
import type { FactOp, MergePayload, RowOp } from '../../../../shared/types/identity/identityLedger';

/** One name on its way into another. Every step writes what it did into the payload, and counts it in the result. */
export interface Merge extends NameChange {
  payload: MergePayload;
  result: MergeResult;
  decidedBy: DecidedBy;
  /** Whether the kept record doesn't take what the losing one says in a field. */
  declines?(field: string): boolean;
}

export const emptyPayload = (): MergePayload => ({
  profileRow: null,
  filledColumns: [],
  conflicts: [],
  factOps: [],
  rowOps: [],
  deletedRows: [],
  siteCounts: {},
});

export const emptyResult = (runId: string, merges: number): MergeResult => ({
  runId,
  merges,
  losersRemoved: 0,
  factsRenamed: 0,
  factsMergedEvidence: 0,
  citationsReparented: 0,
  citationsLost: 0,
  rowsRewritten: 0,
  rowsDeleted: 0,
  graphRebuildRequired: false,
});

/** Whether the name is part of the row's key, or only stands in one of its cells. */
export const changesKey = ({ keyBefore, keyAfter }: RowOp): boolean =>
  JSON.stringify(keyBefore) !== JSON.stringify(keyAfter);

export const deletesFact = (op: FactOp): boolean => Boolean(op.winningFactId || op.deletedEvidence);
