import { type NameChange, rewriteCell } from '../../../shared/identity/nameRewrites';
import type { MergeSite } from '../../../shared/identity/nameSites';
import type { RecordSave } from '../../../shared/types/facts/history';
import { MERGE_SUBJECT_KINDS, type MergeSubjectKind } from '../../../shared/types/identity/identity';
import type { MergePayload, TableRow } from '../../../shared/types/identity/identityLedger';
import { entryOfNameAt } from '../../db/queries/history/recordSaves';
import { savedNameOf } from '../../db/queries/history/savedChanges';
import { getLedgerEntry, type LedgerKey, updateLedgerEntry } from '../../db/queries/identity/ledger';
import { listMergeCanonicals } from '../../db/queries/map/containmentEdges';

/**
 * What is brought back names others as they are called now. The merges and renames that lie between then and now didn't
 * find it, so their undo has to be told what they would have done to it.
 */

type Changes = Pick<MergePayload, 'rowOps' | 'deletedRows'>;

/** A name as it was saved, and as it is now. */
export type NameThenAndNow = readonly [then: string, now: string];

/** Names of one kind that stand in an entry. */
export interface NamesInEntry {
  entry: RecordSave;
  kind: MergeSubjectKind;
  names: readonly NameThenAndNow[];
  /** What the record of the entry is called now, where that is part of what is told. */
  record?: string;
}

type Step = ReturnType<typeof listMergeCanonicals>[number];

/** Whether a merge took along an entry of History. */
function hasMoved({ runId, losingRef }: Step, subjectKind: MergeSubjectKind, entryId: string): boolean {
  const payload: MergePayload = JSON.parse(getLedgerEntry({ runId, subjectKind, losingRef })?.payloadJson ?? '{}');
  return payload.rowOps.some(({ table, keyBefore }) => table === 'record_saves' && keyBefore.id === entryId);
}

/** The steps by which the names in an entry became those of today, oldest first. */
function stepsSince({ entry, kind, names }: NamesInEntry): Step[] {
  if (names.length === 0) return [];
  const merges = listMergeCanonicals(kind);
  function wayFrom(first: Step): [Step, ...Step[]] {
    const way: [Step, ...Step[]] = [first];
    for (const merge of merges.slice(merges.indexOf(first) + 1)) {
      if (merge.losingRef === way.at(-1)?.canonicalRef) way.push(merge);
    }
    return way;
  }
  const taken = names.flatMap(([then, now]) => {
    const ways = merges
      .filter(({ losingRef }) => losingRef === then)
      .map(wayFrom)
      .filter((way) => way.at(-1)?.canonicalRef === now);
    const bearer = ways.length > 0 ? entryOfNameAt(entry, kind, then) : null;
    const own = bearer === null ? undefined : ways.find(([first]) => hasMoved(first, kind, bearer));
    // A name may be back where it was: one record took in another, and then its name.
    return own ?? (then === now ? [] : (ways.at(-1) ?? []));
  });
  return merges.filter((merge) => taken.includes(merge));
}

/**
 * What the record of an entry was called when a later step was taken: a merge that finds it under that name is undone
 * after the renames that followed. Where it went into another record, it is that one which was restored.
 */
function recordNameAt({ entry, record = '' }: NamesInEntry): (step: Step) => string {
  const kind = MERGE_SUBJECT_KINDS.find((one) => one === entry.subjectKind);
  const own: Step[] = [];
  let called = savedNameOf(entry);
  for (const step of kind ? listMergeCanonicals(kind) : []) {
    if (!kind || step.losingRef !== called || !hasMoved(step, kind, entry.id)) continue;
    own.unshift(step);
    called = step.canonicalRef;
  }
  return ({ place }) => {
    let name = record;
    for (const step of own) {
      if (step.place < place || step.canonicalRef !== name || step.identityClass !== 'authored-rename') break;
      name = step.losingRef;
    }
    return name;
  };
}

/** Of names that are one by now, the one whose own rows the merges kept. */
export function keptName(named: NamesInEntry): string | undefined {
  const { names } = named;
  const bearers = new Map(names.map(([then]) => [then, then]));
  for (const { losingRef, canonicalRef } of stepsSince(named)) {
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

function followSteps(named: NamesInEntry, changesBy: (change: NameChange, record: string) => Changes): void {
  const { kind } = named;
  const recordName = recordNameAt(named);
  for (const step of stepsSince(named)) {
    const { runId, losingRef: losing, canonicalRef: canonical } = step;
    tellUndo({ runId, subjectKind: kind, losingRef: losing }, changesBy({ kind, losing, canonical }, recordName(step)));
  }
}

/** For a cell of a record that is back, by what it held when it was saved. */
export function tellMergesOfCell(named: NamesInEntry, site: MergeSite, saved: string): void {
  const { table, column } = site;
  let cell = saved;
  followSteps(named, (change, name) => {
    const key = { name };
    const [oldValue, newValue] = [cell, rewriteCell(site, cell, change)];
    cell = newValue;
    const op = { table, keyBefore: key, keyAfter: key, column, oldValue, newValue };
    return { rowOps: oldValue === newValue ? [] : [op], deletedRows: [] };
  });
}

/** A row as it was saved. */
interface SavedRow {
  /** Where the name stands that was merged since, and where that of the record itself. */
  column: string;
  recordColumn?: string;
  key: TableRow;
  rest: TableRow;
}

/** For rows that are back and have a name in their key. */
export function tellMergesOfRows(named: NamesInEntry, table: string, rows: readonly SavedRow[]): void {
  const isSame = (one: TableRow, other: TableRow) =>
    Object.entries(one).every(([column, cell]) => other[column] === cell);
  let standing = [...rows];
  followSteps(named, ({ losing, canonical }, record) => {
    const changes: Changes = { rowOps: [], deletedRows: [] };
    standing = standing.map((row) =>
      row.recordColumn ? { ...row, key: { ...row.key, [row.recordColumn]: record } } : row,
    );
    for (const row of standing.filter(({ column, key }) => key[column] === losing)) {
      const { column, recordColumn, key: keyBefore, rest } = row;
      const keyAfter = { ...keyBefore, [column]: canonical };
      const others = standing.filter((other) => other !== row);
      if (others.some(({ key }) => isSame(keyAfter, key))) {
        const recordedEnds = recordColumn ? [record] : undefined;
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
