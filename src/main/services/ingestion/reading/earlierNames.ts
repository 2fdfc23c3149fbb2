import { isOneOf } from '../../../../shared/common/unknownValues';
import { skeletonWords } from '../../../../shared/facts/quotes/wordSkeleton';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { type ChangedNames, changedNamesBetween, underNames } from '../chapters/changedNames';
import { latestName } from '../promotion/currentNames';
import { storedRowOf } from '../promotion/enrichment';

/** What the draft before calls those who have another name in this one. */
export function namesBefore(documentId: string | null): ChangedNames {
  const [before] = documentId ? listEarlierDrafts(documentId) : [];
  return documentId && before ? changedNamesBetween(documentId, before) : new Map();
}

/** Of these, the names that the author has changed in the bible too. */
export function changedInBible(names: ChangedNames): ChangedNames {
  if (names.size === 0) return names;
  const renamed = MERGE_SUBJECT_KINDS.flatMap((kind) =>
    listMergeCanonicals(kind).map(({ losingRef }) => ({
      old: skeletonWords(losingRef),
      latest: skeletonWords(latestName(kind, losingRef)),
    })),
  );
  const isRenamed = ([now, was]: [string, string]): boolean =>
    renamed.some(({ old, latest }) => old.includes(was.toLowerCase()) && latest.includes(now.toLowerCase()));
  return new Map([...names].filter(isRenamed));
}

export const payloadUnder = (names: ChangedNames, payload: ExtractedItem['payload']): ExtractedItem['payload'] =>
  names.size === 0
    ? payload
    : JSON.parse(JSON.stringify(payload), (_, value) => (typeof value === 'string' ? underNames(names, value) : value));

/** For whoever has a new name in the text, and still the old one in the bible. */
export function sayFormerName({ candidateType: kind, title }: ExtractedItem, names: ChangedNames): string {
  const former = underNames(names, title);
  if (former === title || !isOneOf(MERGE_SUBJECT_KINDS, kind) || storedRowOf(kind, title)) return '';
  if (!storedRowOf(kind, former)) return '';
  return `The draft before has “${former}” in this place. If you rename “${former}” in the bible, what you have ruled on already needs no second review.`;
}
