import { groupBy } from '../../../../shared/common/groupBy';
import { asList, asRecord, asText, parseJson } from '../../../../shared/common/unknownValues';
import { classifyContest, emptyClassCounts } from '../../../../shared/identity/fieldContest';
import type { ColumnConflict } from '../../../../shared/types/identity/identity';
import type { TableRow } from '../../../../shared/types/identity/identityLedger';
import { rowsOf, tableExists } from '../../../db/queries/identity/tableRows';

export interface GenuineConflict extends ColumnConflict {
  mergeId: string;
  subjectKind: string;
  losingRef: string;
  canonicalRef: string;
}

function conflictOf(merge: TableRow, entry: unknown): GenuineConflict[] {
  const { column, canonicalValue, losingValue } = asRecord(entry);
  if (typeof column !== 'string') return [];
  return [
    {
      mergeId: String(merge.run_id),
      subjectKind: String(merge.subject_kind),
      losingRef: String(merge.losing_ref),
      canonicalRef: String(merge.canonical_ref),
      column,
      canonicalValue: asText(canonicalValue),
      losingValue: asText(losingValue),
    },
  ];
}

const countBy = (conflicts: GenuineConflict[], key: 'column' | 'subjectKind'): Record<string, number> =>
  Object.fromEntries([...groupBy(conflicts, (conflict) => conflict[key])].map(([name, { length }]) => [name, length]));

export type ContestedScalars = ReturnType<typeof censusContestedScalars>;

/** The disagreements that past merges met, as the ledger keeps them. */
export function censusContestedScalars(bodyColumns: readonly string[], nonContentColumns: readonly string[] = []) {
  const merges = tableExists('identity_merges') ? rowsOf('identity_merges') : [];
  const counts = { mergesWithConflicts: 0, unparseablePayloads: 0, byClass: emptyClassCounts(), conflicts: 0 };
  const genuine: GenuineConflict[] = [];
  for (const merge of merges) {
    const payload = parseJson(merge.payload_json);
    const entries = asList(asRecord(payload).conflicts);
    if (payload === undefined) counts.unparseablePayloads += 1;
    if (entries.length > 0) counts.mergesWithConflicts += 1;
    for (const conflict of entries.flatMap((entry) => conflictOf(merge, entry))) {
      const { klass } = classifyContest([conflict.canonicalValue, conflict.losingValue]);
      counts.byClass[klass] += 1;
      counts.conflicts += 1;
      if (klass === 'genuine') genuine.push(conflict);
    }
  }
  const isInBody = ({ subjectKind, column }: GenuineConflict) =>
    subjectKind === 'character' && bodyColumns.includes(column);
  return {
    merges: merges.length,
    ...counts,
    genuine,
    genuineInBody: genuine.filter(isInBody),
    genuineElsewhere: genuine.filter((conflict) => !isInBody(conflict)),
    genuineByColumn: countBy(genuine, 'column'),
    genuineByKind: countBy(genuine, 'subjectKind'),
    genuineInNonContent: genuine.filter(({ column }) => nonContentColumns.includes(column)),
  };
}
