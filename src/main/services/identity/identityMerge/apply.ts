import { asText } from '../../../../shared/common/unknownValues';
import { listElements, listOfElements } from '../../../../shared/identity/fieldContest';
import { columnOfField, fieldOfColumn, PROFILE_TABLE } from '../../../../shared/identity/nameSites';
import type {
  ColumnConflict,
  DecidedBy,
  FoldPlan,
  MergeCheck,
  MergePlan,
  MergeResult,
  MergeSubjectKind,
} from '../../../../shared/types/identity/identity';
import type { MergePayload } from '../../../../shared/types/identity/identityLedger';
import { archiveRecord } from '../../../db/queries/facts/supersededQueries';
import { recordIdentityWrite } from '../../../db/queries/identity/identityHistory';
import { insertLedgerEntry } from '../../../db/queries/identity/ledger';
import { countDanglingEvidence, FACTS, getFactRow } from '../../../db/queries/identity/namedFacts';
import { CONTAINMENTS } from '../../../db/queries/identity/pairRows';
import { listDifferingColumns } from '../../../db/queries/identity/profileColumns';
import {
  countRowsOf,
  deleteRows,
  hasRow,
  rowOf,
  rowsOf,
  tableExists,
  updateRows,
} from '../../../db/queries/identity/tableRows';
import { findPlaceNamed } from '../../../db/queries/map/placeMoves';
import { archiveHerWord } from './factMoves';
import { emptyPayload, emptyResult, type Merge } from './merge';
import { moveName, tablesHoldingName } from './nameMoves';
import { isHerWord, isProposal, replaceFact, restateFact } from './restatedFacts';

type PlannedRun = Pick<MergePlan, 'runId'> & { groups: readonly FoldPlan[] };

/** What the kept record's column gains from the losing one's; null when its own text stays. */
function filledValue({ column, canonicalValue, losingValue }: ColumnConflict, canonical: string): string | null {
  const [list, losing] = [listElements(canonicalValue), listElements(losingValue)];
  if (!list || !losing) return canonicalValue.trim() === '' ? losingValue : null;
  const isOwnName = (element: string): boolean => column === 'aliases' && element === JSON.stringify(canonical);
  const more = losing.filter((element) => !list.includes(element) && !isOwnName(element));
  return more.length === 0 ? null : listOfElements(new Set([...list, ...more]));
}

/**
 * What a canon record doesn't take from one that is out of canon: all but the author's own word on what it leaves open
 * itself. Where she has ruled the other record out, she has ruled out her word with it.
 */
export function declinedFields(kind: MergeSubjectKind, losing: string, canonical: string): (field: string) => boolean {
  const [losingRow, keptRow] = [losing, canonical].map((name) => rowOf(PROFILE_TABLE[kind], { name }));
  if (losingRow?.in_canon !== 0 || keptRow?.in_canon !== 1) return () => false;
  if (losingRow.canon_set_by === 'human') return () => true;
  const vouched = rowsOf(FACTS, { subject_kind: kind, subject_ref: losing, in_canon: 1 }).filter(isHerWord);
  const takenFacts = vouched.filter(({ field, asserted_value }) => {
    const [losingText, keptText] = [losingRow, keptRow].map((row) => asText(row[columnOfField(String(field))]));
    return losingText === asserted_value && (keptText === losingText || keptText?.trim() === '');
  });
  return (field) => !takenFacts.some((fact) => fact.field === field);
}

/** What a record is called beside its name. A correction made under the old name doesn't fit the new one. */
const NAMING_COLUMNS = ['full_name', 'short_form', 'scene_heading_format'];

/**
 * What the author typed or confirmed of the losing record takes the place of what a reading says of the kept one, unless
 * she has confirmed that too. Whatever she typed has a fact, so a text without one is a reading's. Where the kept record
 * says nothing, a text that fills it comes with its own fact, and not under somebody's proposal. In an absorb she has
 * chosen between two texts herself.
 */
function preferHerWord({ kind, losing, canonical, payload, decidedBy, declines }: Merge, isAbsorb: boolean): void {
  for (const { column, canonicalValue, losingValue } of listDifferingColumns(kind, losing, canonical)) {
    const field = fieldOfColumn(column);
    const isOpen = canonicalValue.trim() === '';
    if (NAMING_COLUMNS.includes(column) || declines?.(field) || (isAbsorb && !isOpen)) continue;
    const [losingFact, keptFact] = [losing, canonical].map((name) => getFactRow(kind, name, field));
    if (losingFact?.asserted_value !== losingValue || losingFact.in_canon !== 1) continue;
    const isReadings = !keptFact || (keptFact.asserted_value === canonicalValue && !isHerWord(keptFact));
    const isBehind = isOpen ? keptFact && isProposal(keptFact) : isReadings && isHerWord(losingFact);
    if (!isBehind) continue;
    updateRows(PROFILE_TABLE[kind], { name: canonical }, { [column]: losingValue });
    payload.filledColumns.push({ column, oldValue: canonicalValue, newValue: losingValue });
    const unstated = { subjectKind: kind, subjectRef: canonical, field, supersededValue: canonicalValue };
    const { rowOps, archivedIds } = keptFact
      ? replaceFact(keptFact, losingFact, decidedBy)
      : { rowOps: [], archivedIds: [archiveRecord({ ...unstated, supersededBy: decidedBy }).id] };
    payload.rowOps.push(...rowOps);
    payload.archivedIds = [...(payload.archivedIds ?? []), ...archivedIds];
  }
}

/** Time stamps stay as they are, here and everywhere in a merge: the undo gives back the very same rows. */
function foldProfile(merge: Merge): void {
  const { kind, losing, canonical, payload, declines } = merge;
  const table = PROFILE_TABLE[kind];
  payload.profileRow = rowOf(table, { name: losing });
  if (!payload.profileRow || !hasRow(table, { name: canonical })) return;
  for (const differing of listDifferingColumns(kind, losing, canonical)) {
    const { column, canonicalValue: oldValue, losingValue } = differing;
    const isDeclined = declines?.(fieldOfColumn(column));
    const newValue = isDeclined ? null : filledValue(differing, canonical);
    // A fact that came over whole would be written over by the next reading, since the record doesn't say the same.
    const movedFact = getFactRow(kind, canonical, fieldOfColumn(column));
    if (newValue === null && movedFact?.asserted_value === losingValue) archiveHerWord(movedFact, canonical, merge);
    if (isDeclined) {
      payload.declinedColumns ??= [];
      payload.declinedColumns.push({ column, value: losingValue, reason: 'loser-out-of-canon' });
      continue;
    }
    if (newValue === null) continue;
    updateRows(table, { name: canonical }, { [column]: newValue });
    payload.filledColumns.push({ column, oldValue, newValue });
    payload.rowOps.push(...restateFact({ subject_kind: kind, subject_ref: canonical }, { column, oldValue, newValue }));
  }
  deleteRows(table, { name: losing });
}

function applyOneMerge(group: FoldPlan, losing: string, result: MergeResult, decidedBy: DecidedBy): MergePayload {
  const { subjectKind: kind, canonicalRef: canonical, identityClass } = group;
  // The fold would delete the only record.
  if (losing === canonical) throw new Error(`"${losing}" cannot be merged into itself`);
  const payload = { ...emptyPayload(), conflicts: group.columnConflicts[losing] ?? [] };
  if (identityClass === 'authored-rename') {
    payload.tablesNamingCanonical = tablesHoldingName({ kind, losing: canonical, canonical: losing });
    if (kind === 'location' && findPlaceNamed(canonical)) payload.canonicalWasOnMap = true;
  }
  const declines = declinedFields(kind, losing, canonical);
  const merge = { kind, losing, canonical, payload, result, decidedBy, declines };
  preferHerWord(merge, identityClass === 'authored-absorb');
  moveName(merge);
  foldProfile(merge);
  return payload;
}

function applyMergesUnrecorded({ runId, groups }: PlannedRun, decidedBy: DecidedBy): MergeResult {
  const result = emptyResult(runId, groups.length);
  for (const group of groups) {
    const { subjectKind, canonicalRef, identityClass, rule } = group;
    const decision = { runId, subjectKind, canonicalRef, identityClass, rule, decidedBy };
    for (const losingRef of group.losingRefs) {
      const payload = applyOneMerge(group, losingRef, result, decidedBy);
      insertLedgerEntry({ ...decision, losingRef, verdict: 'merge', payload });
      result.losersRemoved += 1;
    }
  }
  return { ...result, graphRebuildRequired: result.losersRemoved > 0 };
}

/** Carries out a plan, whole or not at all, with a ledger row for each losing name. The graph is the caller's. */
export function applyMerges(plan: PlannedRun, decidedBy: DecidedBy = 'tool'): MergeResult {
  const names = plan.groups.flatMap(({ canonicalRef, losingRefs }) => [canonicalRef, ...losingRefs]);
  return recordIdentityWrite(names, { decidedBy, act: 'merge' }, () => applyMergesUnrecorded(plan, decidedBy));
}

/** Asks the database what a merge has left, rather than believing its counts. */
export function verifyMergeByQuery({ groups }: Pick<PlannedRun, 'groups'>): MergeCheck {
  const check = { losersRemaining: 0, danglingEvidence: countDanglingEvidence(), selfContainments: 0 };
  for (const { subjectKind, losingRefs } of groups) {
    for (const name of losingRefs) {
      check.losersRemaining += countRowsOf(PROFILE_TABLE[subjectKind], { name });
      check.losersRemaining += countRowsOf(FACTS, { subject_kind: subjectKind, subject_ref: name });
    }
  }
  const places = groups.filter(({ subjectKind }) => subjectKind === 'location' && tableExists(CONTAINMENTS.table));
  for (const place of new Set(places.map(({ canonicalRef }) => canonicalRef))) {
    check.selfContainments += countRowsOf(CONTAINMENTS.table, { child_ref: place, parent_ref: place });
  }
  return check;
}
