import { fieldOfColumn, KIND_OF_NAMING_TABLE } from '../../../../shared/identity/nameSites';
import type { FilledColumn, RowOp, TableRow } from '../../../../shared/types/identity/identityLedger';
import { FACTS } from '../../../db/queries/identity/namedFacts';
import { updateRows, valuesOf } from '../../../db/queries/identity/tableRows';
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

/** Puts the kept name into the facts of the props, secrets and scenes that have it in a field now. */
export function restateNamingFacts({ payload }: Merge): void {
  const restated = payload.rowOps.flatMap((op) => {
    const subject_kind = KIND_OF_NAMING_TABLE[op.table];
    return subject_kind ? restateFact({ subject_kind, subject_ref: op.keyAfter.name ?? null }, op) : [];
  });
  payload.rowOps.push(...restated);
}
