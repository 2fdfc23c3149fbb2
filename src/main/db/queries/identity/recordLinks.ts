import type { MergeSubjectKind } from '../../../../shared/types/identity/identity';
import { axesOf, findPairRows, linkTablesOf, TIES } from './pairRows';
import { updateRows, updateRowsIfFree } from './tableRows';

/** Gives the ties and skills of a record, and its links with others as variants or personas, to another name. */
export function moveRecordLinks(kind: MergeSubjectKind, from: string, to: string): void {
  for (const pairs of [...(kind === 'character' ? [TIES] : []), ...linkTablesOf(kind)]) {
    for (const { keyBefore, keyAfter } of findPairRows(pairs, { kind, losing: from, canonical: to })) {
      updateRowsIfFree(pairs.table, keyBefore, keyAfter);
    }
  }
  if (kind === 'character') updateRows('character_skills', { char_ref: from }, { char_ref: to });
  for (const axis of axesOf(kind)) {
    updateRowsIfFree('entity_variant_reasons', { kind: axis, ref: from }, { ref: to });
  }
}
