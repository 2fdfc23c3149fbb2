import { aliasesBeside, parseAliasList } from '../../../shared/identity/aliases';
import { PROFILE_TABLE } from '../../../shared/identity/nameSites';
import type { MergeGroupRequest, MergeResult, MergeSubjectKind } from '../../../shared/types/identity/identity';
import type { FilledColumn, MergePayload, TableRow } from '../../../shared/types/identity/identityLedger';
import { recordIdentityWrite } from '../../db/queries/identity/identityHistory';
import { getLedgerEntry, type LedgerKey, updateLedgerEntry } from '../../db/queries/identity/ledger';
import { getProfileRow, setProfileColumn } from '../../db/queries/identity/profileRows';
import { updateRows } from '../../db/queries/identity/tableRows';
import { createLogger } from '../app/logger';
import { applyMerges, type Replaced, replaceValue, verifyMergeByQuery } from './identityMerge';
import { planFold } from './identityPlan';

/** The steps of which the author's decisions about names are made. Each runs inside the transaction of its act. */

export const log = createLogger('IdentityDecision');

export function newDecisionRunId(prefix: string): string {
  const moment = new Date().toISOString().replace(/\D/g, '').slice(0, 17);
  return `${prefix}-${moment}-${Math.random().toString(36).slice(2, 6)}`;
}

/** Moves all that names the losing names to the surviving one. */
export const fold = (runId: string, request: MergeGroupRequest): MergeResult =>
  applyMerges({ runId, groups: [planFold(request)] }, 'human');

/** As `fold`, and fails the act when the rows don't bear it out. */
export function foldVerified(act: 'merge' | 'absorb', runId: string, request: MergeGroupRequest): MergeResult {
  const plan = { runId, groups: [planFold(request)] };
  const result = applyMerges(plan, 'human');
  const counts = Object.entries(verifyMergeByQuery(plan));
  if (counts.every(([, count]) => count === 0)) return result;
  throw new Error(`${act} self-check FAILED — ${counts.map(([what, count]) => `${what}=${count}`).join(' ')}`);
}

export function textIn(row: TableRow | null, column: string): string {
  const value = row?.[column];
  return typeof value === 'string' ? value : '';
}

/** What copying these columns would change on the receiving row. An empty value is copied too. */
export const differingColumns = (toRow: TableRow | null, fromRow: TableRow | null, columns: readonly string[]) =>
  [...new Set(columns)]
    .map((column): FilledColumn => ({ column, oldValue: textIn(toRow, column), newValue: textIn(fromRow, column) }))
    .filter(({ oldValue, newValue }) => oldValue !== newValue);

export function copyColumns(
  kind: MergeSubjectKind,
  toName: string,
  fromRow: TableRow | null,
  columns: readonly string[],
): FilledColumn[] {
  const filled = differingColumns(getProfileRow(kind, toName), fromRow, columns);
  for (const { column, newValue } of filled) setProfileColumn(kind, toName, column, newValue);
  return filled;
}

/** Has the facts of a record say what it took over. */
export const restateTaken = (kind: MergeSubjectKind, name: string, columns: readonly FilledColumn[]): Replaced[] =>
  recordIdentityWrite<Replaced[]>([name], { decidedBy: 'human', act: 'merge' }, () =>
    columns.map((filled) => replaceValue({ subject_kind: kind, subject_ref: name }, filled, 'human')),
  );

export const aliasesIn = (row: TableRow | null): string[] => parseAliasList(row?.aliases);

/** Adds a name that a record no longer bears to its aliases, and takes out the one that it bears now. */
export function keepAsAlias(kind: MergeSubjectKind, name: string, ...displaced: string[]) {
  const aliasesBefore = aliasesIn(getProfileRow(kind, name));
  const aliases = aliasesBeside(name, [...aliasesBefore, ...displaced]);
  const text = JSON.stringify(aliases);
  return {
    aliases,
    filled: text === JSON.stringify(aliasesBefore) ? [] : copyColumns(kind, name, { aliases: text }, ['aliases']),
  };
}

/** Adds to what a merge has recorded for its undo. */
export function amendPayload(
  key: LedgerKey,
  amend: (payload: MergePayload) => Partial<MergePayload>,
  stamp?: string,
): void {
  const entry = getLedgerEntry(key);
  if (!entry) return;
  const payload: MergePayload = JSON.parse(entry.payloadJson);
  updateLedgerEntry(key, { ...payload, ...amend(payload) }, stamp);
}

/**
 * Folds a record that the author keeps into another, which takes from it as from a canon one: its texts, but for those in
 * `blanks`, are her choice. The undo puts it back as it stood.
 */
export function foldAsCanon(key: LedgerKey, blanks: TableRow, foldIt: () => MergeResult): MergeResult {
  const { subjectKind: kind, losingRef: name } = key;
  const profileRow = getProfileRow(kind, name);
  updateRows(PROFILE_TABLE[kind], { name }, { ...blanks, in_canon: 1 });
  const folded = foldIt();
  amendPayload(key, () => ({ profileRow }));
  return folded;
}

/** The ledger's own stamps have whole seconds, which can't tell two halves of one act apart. */
const ledgerStamp = (ms: number): string => new Date(ms).toISOString().replace('T', ' ').replace('Z', '');

/** Tells the undo of a merge what the act wrote beside it: columns, in the order in which it did, and facts before it. */
export function patchLedgerRow(
  runId: string,
  subjectKind: MergeSubjectKind,
  losingRef: string,
  {
    earlierColumns = [],
    laterColumns = [],
    replacedFacts = [],
  }: { earlierColumns?: FilledColumn[]; laterColumns?: FilledColumn[]; replacedFacts?: Replaced[] },
  stampMs: number,
): void {
  const amend = ({ filledColumns, rowOps, archivedIds = [] }: MergePayload) => {
    const byColumn = new Map<string, FilledColumn>();
    for (const filled of [...earlierColumns, ...filledColumns, ...laterColumns]) {
      byColumn.set(filled.column, { ...filled, oldValue: (byColumn.get(filled.column) ?? filled).oldValue });
    }
    return {
      filledColumns: [...byColumn.values()],
      rowOps: [...replacedFacts.flatMap((one) => one.rowOps), ...rowOps],
      archivedIds: [...replacedFacts.flatMap((one) => one.archivedIds), ...archivedIds],
    };
  };
  amendPayload({ runId, subjectKind, losingRef }, amend, ledgerStamp(stampMs));
}
