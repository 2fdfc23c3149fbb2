import { isCitation } from '../../../../shared/facts/evidence';
import { fieldOfColumn, KIND_OF_NAMING_TABLE } from '../../../../shared/identity/nameSites';
import type { EvidenceLocator } from '../../../../shared/types/facts/bible';
import type { FilledColumn, RowOp, TableRow } from '../../../../shared/types/identity/identityLedger';
import { EVIDENCE, FACTS } from '../../../db/queries/identity/namedFacts';
import { rowOf, rowsOf, updateRows, valuesOf } from '../../../db/queries/identity/tableRows';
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

/** Rewrites a row that the undo finds by all that is given, and so leaves alone when it was rewritten or ruled on since. */
function rewriteWhole(table: string, keyBefore: TableRow, changes: TableRow): RowOp {
  const keyAfter = { ...keyBefore, ...changes };
  updateRows(table, keyBefore, keyAfter);
  const [column = '', newValue = null] = Object.entries(changes)[0] ?? [];
  return { table, keyBefore, keyAfter, column, oldValue: String(keyBefore[column]), newValue: String(newValue) };
}

const columnsOf = (row: TableRow, ...columns: string[]): TableRow =>
  Object.fromEntries(columns.map((column) => [column, row[column] ?? null]));

/**
 * Of two facts that say the same, one stays. Where the other was the author's word, so is this one from now on: the next
 * reading may write over any but hers. What she has confirmed as canon stays confirmed.
 */
export function keepRulings(losing: TableRow, id: string): RowOp[] {
  const { asserted_value = null, in_canon } = losing;
  const fact = rowOf(FACTS, { id, asserted_value });
  if (!fact) return [];
  const isHers = losing.origin === 'authored' && fact.origin !== 'authored';
  const isConfirmed = in_canon === 1 && losing.ratified === 1 && fact.ratified !== 1;
  if (!isHers && !isConfirmed) return [];
  const changes = {
    ...(isHers && { origin: 'authored' }),
    ...(isConfirmed && columnsOf(losing, 'ratified', 'ratified_by', 'ratified_at')),
  };
  const said = columnsOf(fact, 'id', 'asserted_value', 'origin', 'ratified', 'ratified_by', 'ratified_at');
  return [rewriteWhole(FACTS, said, changes)];
}

/** What a record out of canon claims is no more canon under another name. */
export const keepOutOfCanon = (fact: TableRow): RowOp[] =>
  fact.in_canon === 1 ? [rewriteWhole(FACTS, columnsOf(fact, 'id', 'in_canon', 'canon_set_at'), { in_canon: 0 })] : [];

/** Passages come to stand behind a value that they don't state. What waits for a person goes on waiting. */
export const citeNoLonger = (passages: readonly TableRow[]): RowOp[] =>
  passages.flatMap((passage) =>
    isCitation(passage.locator as EvidenceLocator)
      ? [rewriteWhole(EVIDENCE, columnsOf(passage, 'id', 'locator'), { locator: 'context' })]
      : [],
  );

/** As `restateFact`, for a value of another's: what was quoted speaks for the old one. */
export function replaceValue(subject: TableRow, filled: FilledColumn): RowOp[] {
  const restated = restateFact(subject, filled);
  const quoted = restated.flatMap(({ keyAfter: { id = null } }) => rowsOf(EVIDENCE, { fact_id: id }));
  return [...restated, ...citeNoLonger(quoted)];
}

/** Puts the kept name into the facts of the records that have it in a field now, such as a prop's owner. */
export function restateNamingFacts({ payload }: Merge): void {
  const restated = payload.rowOps.flatMap((op) => {
    const subject_kind = KIND_OF_NAMING_TABLE[op.table];
    return subject_kind ? restateFact({ subject_kind, subject_ref: op.keyAfter.name ?? null }, op) : [];
  });
  payload.rowOps.push(...restated);
}
