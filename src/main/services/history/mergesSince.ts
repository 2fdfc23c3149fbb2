import { type NameChange, rewriteCell } from '../../../shared/identity/nameRewrites';
import type { MergeSite } from '../../../shared/identity/nameSites';
import type { MergeSubjectKind } from '../../../shared/types/identity/identity';
import type { MergePayload, TableRow } from '../../../shared/types/identity/identityLedger';
import { getLedgerEntry, type LedgerKey, updateLedgerEntry } from '../../db/queries/identity/ledger';
import { listMergeCanonicals } from '../../db/queries/map/containmentEdges';

/**
 * What is brought back names others as they are called now. The merges and renames that lie between then and now didn't
 * find it, so their undo has to be told what they would have done to it.
 */

type Changes = Pick<MergePayload, 'rowOps' | 'deletedRows'>;

/** A name as it was saved, and as it is now. */
export type NameThenAndNow = readonly [then: string, now: string];

type Step = ReturnType<typeof listMergeCanonicals>[number];

/** The steps by which names became others, oldest first. */
function stepsBetween(kind: MergeSubjectKind, names: readonly NameThenAndNow[]): Step[] {
  const changed = names.filter(([then, now]) => then !== now);
  if (changed.length === 0) return [];
  const merges = listMergeCanonicals(kind);
  function wayFrom(first: Step): Step[] {
    const way = [first];
    for (const merge of merges.slice(merges.indexOf(first) + 1)) {
      if (merge.losingRef === way.at(-1)?.canonicalRef) way.push(merge);
    }
    return way;
  }
  const taken = changed.flatMap(([then, now]) => {
    const ways = merges.filter(({ losingRef }) => losingRef === then).map(wayFrom);
    return ways.findLast((way) => way.at(-1)?.canonicalRef === now) ?? [];
  });
  return merges.filter((merge) => taken.includes(merge));
}

/** Of names that are one by now, the one whose own rows the merges kept. */
export function keptName(kind: MergeSubjectKind, names: readonly NameThenAndNow[]): string | undefined {
  const bearers = new Map(names.map(([then]) => [then, then]));
  for (const { losingRef, canonicalRef } of stepsBetween(kind, names)) {
    const moved = bearers.get(losingRef);
    if (moved === undefined) continue;
    bearers.delete(losingRef);
    if (!bearers.has(canonicalRef)) bearers.set(canonicalRef, moved);
  }
  return names[0] && bearers.get(names[0][1]);
}

function tellUndo(key: LedgerKey, { rowOps, deletedRows }: Changes): void {
  const entry = getLedgerEntry(key);
  if (!entry || rowOps.length + deletedRows.length === 0) return;
  const payload: MergePayload = JSON.parse(entry.payloadJson);
  updateLedgerEntry(key, {
    ...payload,
    rowOps: [...payload.rowOps, ...rowOps],
    deletedRows: [...payload.deletedRows, ...deletedRows],
  });
}

function followSteps(
  kind: MergeSubjectKind,
  names: readonly NameThenAndNow[],
  changesBy: (change: NameChange) => Changes,
): void {
  for (const { runId, losingRef, canonicalRef } of stepsBetween(kind, names)) {
    tellUndo({ runId, subjectKind: kind, losingRef }, changesBy({ kind, losing: losingRef, canonical: canonicalRef }));
  }
}

/** For a cell of a record that is back, by what it held when it was saved. */
export function tellMergesOfCell(
  site: MergeSite,
  kind: MergeSubjectKind,
  key: TableRow,
  saved: string,
  names: readonly NameThenAndNow[],
): void {
  const { table, column } = site;
  let cell = saved;
  followSteps(kind, names, (change) => {
    const [oldValue, newValue] = [cell, rewriteCell(site, cell, change)];
    cell = newValue;
    const op = { table, keyBefore: key, keyAfter: key, column, oldValue, newValue };
    return { rowOps: oldValue === newValue ? [] : [op], deletedRows: [] };
  });
}

/** For rows that are back and have a name in their key: `column` tells where. Each is given as it was saved. */
export function tellMergesOfRows(
  table: string,
  kind: MergeSubjectKind,
  rows: readonly { column: string; key: TableRow; rest: TableRow }[],
  names: readonly NameThenAndNow[],
  recordedEnds?: string[],
): void {
  const isSame = (one: TableRow, other: TableRow) =>
    Object.entries(one).every(([column, cell]) => other[column] === cell);
  let standing = [...rows];
  followSteps(kind, names, ({ losing, canonical }) => {
    const changes: Changes = { rowOps: [], deletedRows: [] };
    for (const row of standing.filter(({ column, key }) => key[column] === losing)) {
      const { column, key: keyBefore, rest } = row;
      const keyAfter = { ...keyBefore, [column]: canonical };
      const others = standing.filter((other) => other !== row);
      if (others.some(({ key }) => isSame(keyAfter, key))) {
        changes.deletedRows.push({ table, row: { ...keyBefore, ...rest }, duplicateOf: keyAfter, recordedEnds });
        standing = others;
      } else {
        changes.rowOps.push({ table, keyBefore, keyAfter, column, oldValue: losing, newValue: canonical });
        standing = [...others, { ...row, key: keyAfter }];
      }
    }
    return changes;
  });
}
