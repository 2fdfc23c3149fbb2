import { PARTICIPANT_KIND, PROFILE_TABLE } from '../../../../shared/identity/nameSites';
import type { MergeSubjectKind } from '../../../../shared/types/identity/identity';
import type { TableRow } from '../../../../shared/types/identity/identityLedger';
import { NON_DESCRIPTION_SQL_COLUMNS } from '../../database';
import { FACTS } from './namedFacts';
import { countRowsOf, deleteRows, insertRow, rowOf, tableColumns, tableExists, updateRows } from './tableRows';

/** The record of a name as a whole row, and how much hangs on the name whether it has a record or not. */

export const getProfileRow = (kind: MergeSubjectKind, name: string): TableRow | null =>
  rowOf(PROFILE_TABLE[kind], { name });

export const insertProfileRow = (kind: MergeSubjectKind, row: TableRow): void => insertRow(PROFILE_TABLE[kind], row);

export function setProfileColumn(kind: MergeSubjectKind, name: string, column: string, value: string): void {
  updateRows(PROFILE_TABLE[kind], { name }, { [column]: value });
}

export function deleteProfileRow(kind: MergeSubjectKind, name: string): void {
  deleteRows(PROFILE_TABLE[kind], { name });
}

/** In the table's order. */
export const descriptionColumns = (kind: MergeSubjectKind): string[] =>
  tableColumns(PROFILE_TABLE[kind]).filter((column) => !NON_DESCRIPTION_SQL_COLUMNS.includes(column));

const countIfThere = (table: string, where: TableRow): number => (tableExists(table) ? countRowsOf(table, where) : 0);

/** How often the name takes part in a story event. */
export const countStamps = (kind: MergeSubjectKind, ref: string): number =>
  countIfThere('event_participants', { entity_kind: PARTICIPANT_KIND[kind], entity_ref: ref });

export const factsOn = (kind: MergeSubjectKind, ref: string): number =>
  countIfThere(FACTS, { subject_kind: kind, subject_ref: ref });
