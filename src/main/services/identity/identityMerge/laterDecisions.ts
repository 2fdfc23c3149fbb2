import { groupBy } from '../../../../shared/common/groupBy';
import { listElements } from '../../../../shared/identity/fieldContest';
import { type NameChange, rewriteCell } from '../../../../shared/identity/nameRewrites';
import { CARRIED_SITES, kindFilterOf, PROFILE_TABLE, SITES } from '../../../../shared/identity/nameSites';
import type { DeletedRowRecord, FilledColumn, RowOp, TableRow } from '../../../../shared/types/identity/identityLedger';
import { FACTS } from '../../../db/queries/identity/namedFacts';
import { axesOf, CONTAINMENTS } from '../../../db/queries/identity/pairRows';
import { type Decision, perDecision } from './decisions';
import { changesKey, deletesFact } from './merge';

/** Decisions may be undone in any order, as long as none that stays has built on the one that goes. */

const NAME_SITES = [...SITES, ...CARRIED_SITES];

/** Whether a merge would have rewritten this row, had it stood in its table then. */
function holdsName({ table, row }: DeletedRowRecord, change: NameChange): boolean {
  const { kind, losing } = change;
  if ([row.ref_a, row.ref_b].includes(losing) && axesOf(kind).includes(String(row.kind))) return true;
  if (table === PROFILE_TABLE[kind] && row.name === losing) return true;
  return NAME_SITES.some((site) => {
    const cell = site.table === table ? row[site.column] : null;
    if (typeof cell !== 'string') return false;
    const ofKind = kindFilterOf(site, kind);
    if (!ofKind || Object.entries(ofKind).some(([column, value]) => row[column] !== value)) return false;
    return rewriteCell(site, cell, change, (_, readings) => readings.find((parts) => parts.includes(losing))) !== cell;
  });
}

/** The rows that stand in a payload alone, until the undo puts them back. A renamed record returns as it reads now. */
function rowsHeldBy({
  subjectKind,
  payload: { profileRow, seededCanonical, deletedRows, replacedFacts = [] },
}: Decision): DeletedRowRecord[] {
  const rows = [...deletedRows, ...replacedFacts.map(({ row }) => ({ table: FACTS, row }))];
  return profileRow && !seededCanonical ? [{ table: PROFILE_TABLE[subjectKind], row: profileRow }, ...rows] : rows;
}

const placeOf = (table: string, key: TableRow): string => `${table} ${JSON.stringify(Object.entries(key).sort())}`;

const isNameList = ({ table, column }: RowOp): boolean =>
  NAME_SITES.some(
    (site) => ['json-array', 'json-keys'].includes(site.shape) && site.table === table && site.column === column,
  );

const opsByPlaceBefore = perDecision(({ payload }) => groupBy(payload.rowOps, (op) => placeOf(op.table, op.keyBefore)));
const opsByPlaceAfter = perDecision(({ payload }) => groupBy(payload.rowOps, (op) => placeOf(op.table, op.keyAfter)));
const keyChangesOf = perDecision(({ payload }) =>
  payload.rowOps
    .filter(changesKey)
    .map(({ table, keyBefore, keyAfter }) => ({ from: placeOf(table, keyBefore), to: placeOf(table, keyAfter) })),
);

/** The containment or link that a decision made, and that its undo takes away. */
function pairMadeBy({ subjectKind, payload }: Decision): string | null {
  const { child, parent, refA, refB, rowCreated, axis = subjectKind } = payload;
  if (child && parent) return placeOf(CONTAINMENTS.table, { child_ref: child, parent_ref: parent });
  return refA && refB && rowCreated ? placeOf('entity_variants', { kind: axis, ref_a: refA, ref_b: refB }) : null;
}

/** A test of whether a later decision built on the rows that this one wrote, removed one, or took the place of one. */
function sharedRowTest(target: Decision): (later: Decision) => boolean {
  const opsByPlace = opsByPlaceAfter(target);
  const pair = pairMadeBy(target);
  const isOwnPlace = (place: string) => opsByPlace.has(place) || place === pair;
  const opsByTable = groupBy(target.payload.rowOps, ({ table }) => table);
  const vacatedPlaces = new Set(keyChangesOf(target).map(({ from }) => from));
  // One that says something else by now would stay behind, as the author's own word.
  const factsBrought = new Set(target.payload.factOps.map(({ losingFactId: id }) => placeOf(FACTS, { id })));
  const isWritten = ({ table, row, duplicateOf }: DeletedRowRecord) =>
    (duplicateOf && isOwnPlace(placeOf(table, duplicateOf))) ||
    opsByTable.get(table)?.some((op) => Object.entries(op.keyAfter).every(([key, value]) => row[key] === value));
  return (later) => {
    if (rowsHeldBy(later).some(isWritten)) return true;
    if (keyChangesOf(later).some(({ from, to }) => opsByPlace.has(from) || vacatedPlaces.has(to))) return true;
    // In a list the names of two subjects come apart again one by one; two that became the same don't.
    const canInterfere = (op: RowOp) => !isNameList(op) || later.canonicalRef === target.canonicalRef;
    for (const [place, ops] of opsByPlaceBefore(later)) {
      if (factsBrought.has(place)) return true;
      const ownOps = opsByPlace.get(place);
      if (ownOps && ops.some((op) => ownOps.some(({ column }) => column === op.column) && canInterfere(op)))
        return true;
    }
    return false;
  };
}

/** The rows that an undo puts back or looks for, and all their cells as one text, which rules most names out at once. */
const rowsNeededBy = perDecision((decision) => {
  const { filledColumns, rowOps, factOps } = decision.payload;
  const rows: DeletedRowRecord[] = [
    ...filledColumns.map(({ column, oldValue }) => ({
      table: PROFILE_TABLE[decision.subjectKind],
      row: { [column]: oldValue },
    })),
    ...rowsHeldBy(decision),
    ...rowOps.map(({ table, keyAfter }) => ({ table, row: keyAfter })),
    ...factOps.map(({ losingFactRow }) => ({ table: FACTS, row: losingFactRow })),
  ];
  return { rows, text: [...new Set(rows.flatMap(({ row }) => Object.values(row)))].join('\n') };
});

/** Whether a later merge took away a name that stands in a row which this undo puts back, or looks for. */
function isNamedIn(
  target: Decision,
  { subjectKind: kind, losingRef: losing, canonicalRef: canonical }: Decision,
): boolean {
  // Another record that has had the name since.
  if (kind === target.subjectKind && losing === target.losingRef) return false;
  const { rows, text } = rowsNeededBy(target);
  // A list may spell a name with escapes.
  if (!text.includes(losing) && !text.includes(JSON.stringify(losing))) return false;
  return rows.some((row) => holdsName(row, { kind, losing, canonical }));
}

/** The elements that a list gained or lost; null when the column holds a text. */
function changedElements({ oldValue, newValue }: FilledColumn): string[] | null {
  const [oldList, newList] = [oldValue, newValue].map((value) => listElements(value.trim() || '[]'));
  if (!oldList || !newList) return null;
  return [...oldList, ...newList].filter((element) => oldList.includes(element) !== newList.includes(element));
}

/** Whether two decisions wrote the same text of one record, or the same element of one of its lists. */
function fillsSameValue(target: Decision, later: Decision): boolean {
  if (later.canonicalRef !== target.canonicalRef) return false;
  return target.payload.filledColumns.some((filled) => {
    const refilled = later.payload.filledColumns.find(({ column }) => column === filled.column);
    if (!refilled) return false;
    const [first, second] = [filled, refilled].map(changedElements);
    return !first || !second || first.some((element) => second.includes(element));
  });
}

/** A prop is a record and holds names too: whether one decision rewrote a name in what the other wrote as a record. */
function rewritesRecordOf(
  { payload: { rowOps } }: Decision,
  { subjectKind, canonicalRef, payload }: Decision,
): boolean {
  if (subjectKind !== 'prop') return false;
  return rowOps.some(
    ({ table, keyAfter, column }) =>
      table === PROFILE_TABLE[subjectKind] &&
      keyAfter.name === canonicalRef &&
      (payload.seededCanonical || payload.filledColumns.some((filled) => filled.column === column)),
  );
}

/** Whether a later merge folded away a fact on which a row hangs that this undo puts back. */
function removesFactOf({ payload: { deletedRows } }: Decision, later: Decision): boolean {
  const factIds = new Set(deletedRows.map(({ row }) => row.fact_id));
  return later.payload.factOps.some((op) => deletesFact(op) && factIds.has(op.losingFactId));
}

const movedFactIds = perDecision(
  ({ payload }) => new Set(payload.factOps.filter((op) => op.winningFactId === null).map((op) => op.losingFactId)),
);

/** The first of the other's facts that was folded into one which the target had brought along. */
export const foldedIntoMovedFact = (target: Decision, decision: Decision) =>
  decision.payload.factOps.find(({ winningFactId }) => winningFactId && movedFactIds(target).has(winningFactId));

/** The names that have to be where the decision left them. */
function namesNeededBy({ verdict, losingRef, canonicalRef, payload }: Decision): string[] {
  if (verdict === 'reject') return [];
  if (verdict === 'disown') return payload.filledColumns.length > 0 ? [canonicalRef] : [];
  return verdict === 'merge' ? [canonicalRef] : [losingRef, canonicalRef];
}

/**
 * The newest of the later decisions that has to be undone first, if any. An undo out of order would otherwise bring back
 * a tie to a name that nobody holds any longer, or look for its rows where they no longer are.
 */
export function findLaterDependant(target: Decision, laterDecisions: readonly Decision[]): Decision | undefined {
  if (laterDecisions.length === 0) return undefined;
  const names = namesNeededBy(target);
  const sharesRow = sharedRowTest(target);
  return laterDecisions.findLast((later) => {
    const { verdict, losingRef, canonicalRef } = later;
    if (verdict === 'reject') return false;
    if (sharesRow(later) || rewritesRecordOf(later, target) || rewritesRecordOf(target, later)) return true;
    if (foldedIntoMovedFact(target, later) || removesFactOf(target, later)) return true;
    if (verdict === 'merge' && isNamedIn(target, later)) return true;
    if (later.subjectKind !== target.subjectKind) return false;
    if (fillsSameValue(target, later)) return true;
    // The name was bare by then, and gave away what its record would look for.
    const tookLeftovers = verdict === 'merge' && losingRef === target.losingRef && !later.payload.profileRow;
    if (tookLeftovers && target.payload.profileRow) return true;
    // The undo of a rename takes away the name by which the later decision knows the record.
    if ([losingRef, canonicalRef].includes(target.payload.seededCanonical ?? '')) return true;
    if (verdict === 'merge' || verdict === 'disown') return names.includes(losingRef);
    const isSamePair = losingRef === target.losingRef && canonicalRef === target.canonicalRef;
    return verdict === 'contain' && target.verdict === 'contain' && isSamePair;
  });
}
