import { fieldOfColumn, KIND_OF_NAMING_TABLE } from '../../../../shared/identity/nameSites';
import type { FilledColumn, RowOp, TableRow } from '../../../../shared/types/identity/identityLedger';
import { FACTS } from '../../../db/queries/identity/namedFacts';
import { rowOf, updateRows, valuesOf } from '../../../db/queries/identity/tableRows';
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

/**
 * Of two facts that say the same, one stays. Where the other was the author's word, so is this one from now on: the next
 * reading may write over any but hers.
 */
export function keepAuthorship({ origin, asserted_value = null }: TableRow, id: string): RowOp[] {
  const said = { id, asserted_value };
  const fact = rowOf(FACTS, said);
  if (origin !== 'authored' || !fact || fact.origin === 'authored') return [];
  // The undo finds the fact by all of these, and so leaves one alone that was rewritten or ruled on since.
  const keyBefore = { ...said, origin: String(fact.origin), ratified: fact.ratified ?? null };
  const keyAfter = { ...said, origin, ratified: 1 };
  updateRows(FACTS, keyBefore, keyAfter);
  return [{ table: FACTS, keyBefore, keyAfter, column: 'origin', oldValue: keyBefore.origin, newValue: origin }];
}

/** Puts the kept name into the facts of the records that have it in a field now, such as a prop's owner. */
export function restateNamingFacts({ payload }: Merge): void {
  const restated = payload.rowOps.flatMap((op) => {
    const subject_kind = KIND_OF_NAMING_TABLE[op.table];
    return subject_kind ? restateFact({ subject_kind, subject_ref: op.keyAfter.name ?? null }, op) : [];
  });
  payload.rowOps.push(...restated);
}
