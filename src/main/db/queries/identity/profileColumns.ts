import { asText } from '../../../../shared/common/unknownValues';
import { PROFILE_TABLE } from '../../../../shared/identity/nameSites';
import type { ColumnConflict, MergeSubjectKind } from '../../../../shared/types/identity/identity';
import { NON_DESCRIPTION_SQL_COLUMNS } from '../../subjectCanon';
import { rowOf } from './tableRows';

/** The description columns in which the losing record says something that the kept one doesn't; none without both. */
export function listDifferingColumns(kind: MergeSubjectKind, losing: string, canonical: string): ColumnConflict[] {
  const [losingRow, keptRow] = [losing, canonical].map((name) => rowOf(PROFILE_TABLE[kind], { name }));
  if (!losingRow || !keptRow) return [];
  return Object.keys(keptRow)
    .filter((column) => !NON_DESCRIPTION_SQL_COLUMNS.includes(column))
    .map((column) => ({ column, canonicalValue: asText(keptRow[column]), losingValue: asText(losingRow[column]) }))
    .filter(({ canonicalValue, losingValue }) => losingValue.trim() !== '' && losingValue !== canonicalValue);
}
