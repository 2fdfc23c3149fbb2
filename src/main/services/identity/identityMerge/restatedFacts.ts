import { isCitation } from '../../../../shared/facts/evidence';
import { fieldOfColumn, KIND_OF_NAMING_TABLE } from '../../../../shared/identity/nameSites';
import type { EvidenceLocator } from '../../../../shared/types/facts/bible';
import type { DecidedBy } from '../../../../shared/types/identity/identity';
import type { FilledColumn, MergePayload, RowOp, TableRow } from '../../../../shared/types/identity/identityLedger';
import { getFact } from '../../../db/queries/facts/bibleFacts';
import { EVIDENCE, FACTS } from '../../../db/queries/identity/namedFacts';
import { rowOf, rowsOf, updateCells, updateRows, valuesOf } from '../../../db/queries/identity/tableRows';
import { archiveFact } from '../../facts/replacedValues';
import type { Merge } from './merge';

/**
 * A fact says what its record's field says. When an act writes the field, the fact follows: otherwise it would count as
 * outdated, a brief would tell the old value, and the next reading would write over what the author wrote.
 */
export function restateFact(subject: TableRow, { column, oldValue, newValue }: FilledColumn): RowOp[] {
  const stated = { ...subject, field: fieldOfColumn(column), asserted_value: oldValue };
  return valuesOf(FACTS, 'id', stated).map((id) => {
    updateRows(FACTS, { id }, { asserted_value: newValue });
    return { table: FACTS, keyBefore: { id }, keyAfter: { id }, column: 'asserted_value', oldValue, newValue };
  });
}

/** The undo finds the row by all that is given, and so leaves it alone when it was rewritten or ruled on since. */
function rewritten(table: string, keyBefore: TableRow, changes: TableRow): RowOp {
  const keyAfter = { ...keyBefore, ...changes };
  const [column = '', newValue = null] = Object.entries(changes)[0] ?? [];
  return { table, keyBefore, keyAfter, column, oldValue: String(keyBefore[column]), newValue: String(newValue) };
}

function rewriteWhole(table: string, keyBefore: TableRow, changes: TableRow): RowOp {
  updateRows(table, keyBefore, changes);
  return rewritten(table, keyBefore, changes);
}

const columnsOf = (row: TableRow, ...columns: string[]): TableRow =>
  Object.fromEntries(columns.map((column) => [column, row[column] ?? null]));

/**
 * Of two facts that say the same, one stays. Where the other was the author's word, so is this one from now on: the next
 * reading may write over any but hers. What is canon stays so unless she has ruled otherwise, and what she has confirmed as
 * canon stays confirmed.
 */
export function keepRulings(losing: TableRow, id: string): RowOp[] {
  const { asserted_value = null, in_canon } = losing;
  const fact = rowOf(FACTS, { id, asserted_value });
  if (!fact) return [];
  const isHers = losing.origin === 'authored' && fact.origin !== 'authored';
  const isConfirmed = in_canon === 1 && losing.ratified === 1 && fact.ratified !== 1;
  const isCanon = in_canon === 1 && isProposal(fact);
  if (!isHers && !isConfirmed && !isCanon) return [];
  const changes = {
    ...(isHers && { origin: 'authored' }),
    ...(isCanon && { in_canon }),
    ...(isConfirmed && columnsOf(losing, 'ratified', 'ratified_by', 'ratified_at')),
  };
  const key = columnsOf(fact, 'id', 'asserted_value', 'origin', 'ratified', 'ratified_by', 'ratified_at', 'in_canon');
  return [rewriteWhole(FACTS, key, changes)];
}

/** What a record out of canon claims is no more canon under another name. */
export const keepOutOfCanon = (fact: TableRow): RowOp[] =>
  fact.in_canon === 1 ? [rewriteWhole(FACTS, columnsOf(fact, 'id', 'in_canon', 'canon_set_at'), { in_canon: 0 })] : [];

/** Passages come to stand behind a value that they don't state. What waits for a person goes on waiting. */
export function citeNoLonger(passages: readonly TableRow[]): RowOp[] {
  const citations = passages.filter(({ locator }) => isCitation(locator as EvidenceLocator));
  updateCells(
    EVIDENCE,
    'id',
    'locator',
    citations.map(({ id }) => [id, 'context']),
  );
  return citations.map((passage) => rewritten(EVIDENCE, columnsOf(passage, 'id', 'locator'), { locator: 'context' }));
}

/** Whether the author has typed the value, confirmed it or put it into canon. */
export const isHerWord = ({ origin, in_canon, ratified, canon_set_at }: TableRow): boolean =>
  origin === 'authored' || (in_canon === 1 && (ratified === 1 || canon_set_at !== null));

/** Whether others claim the value and she has yet to rule on it. */
export const isProposal = ({ origin, in_canon, canon_set_at }: TableRow): boolean =>
  origin !== 'authored' && in_canon === 0 && canon_set_at === null;

/** Keeps a fact's value that is about to go, with its quotations, where she looks for replaced values. */
export function archiveValue(id: string, subjectRef: string, decidedBy: DecidedBy): string[] {
  const fact = getFact(id);
  return fact?.assertedValue.trim() ? [archiveFact({ ...fact, subjectRef }, decidedBy).id] : [];
}

export type Replaced = Required<Pick<MergePayload, 'rowOps' | 'archivedIds'>>;

/** As `restateFact`, for a value of another's: the old one goes to the archive, and what was quoted speaks for it alone. */
export function replaceValue(subject: TableRow, filled: FilledColumn, decidedBy: DecidedBy): Replaced {
  const stated = { ...subject, field: fieldOfColumn(filled.column), asserted_value: filled.oldValue };
  const archivedIds = valuesOf(FACTS, 'id', stated).flatMap((id) =>
    archiveValue(String(id), String(subject.subject_ref), decidedBy),
  );
  const ops = restateFact(subject, filled);
  const quotations = ops.flatMap(({ keyAfter: { id = null } }) => rowsOf(EVIDENCE, { fact_id: id }));
  return { rowOps: [...ops, ...citeNoLonger(quotations)], archivedIds };
}

const CLAIM = ['asserted_value', 'origin', 'confidence', 'reasoning'];
const RULINGS = ['ratified', 'ratified_by', 'ratified_at', 'in_canon', 'canon_set_by', 'canon_set_at'];

/** Has a fact say what another says, with all that the author has ruled on it. */
export function replaceFact(target: TableRow, source: TableRow, decidedBy: DecidedBy): Replaced {
  const id = String(target.id);
  const archivedIds = archiveValue(id, String(target.subject_ref), decidedBy);
  const [valuesBefore, valuesAfter] = [target, source].map((fact) => columnsOf(fact, ...CLAIM, ...RULINGS));
  const rewritten = rewriteWhole(FACTS, { id, ...valuesBefore }, { ...valuesAfter });
  return { rowOps: [rewritten, ...citeNoLonger(rowsOf(EVIDENCE, { fact_id: id }))], archivedIds };
}

/** Puts the kept name into the facts of the records that have it in a field now, such as a prop's owner. */
export function restateNamingFacts({ payload }: Merge): void {
  const rowOps = payload.rowOps.flatMap((op) => {
    const subject_kind = KIND_OF_NAMING_TABLE[op.table];
    return subject_kind ? restateFact({ subject_kind, subject_ref: op.keyAfter.name ?? null }, op) : [];
  });
  payload.rowOps.push(...rowOps);
}
