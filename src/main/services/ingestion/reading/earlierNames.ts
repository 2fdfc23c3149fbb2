import { finishAtOnce, type Steps } from '../../../../shared/common/steps';
import { isOneOf } from '../../../../shared/common/unknownValues';
import { skeletonWords } from '../../../../shared/facts/quotes/wordSkeleton';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { type ChangedNames, compareNames, underNames } from '../chapters/changedNames';
import { currentName, latestName } from '../promotion/currentNames';
import { storedRowOf } from '../promotion/enrichment';

/** What the draft before calls those who have another name in this one. */
export function* namesBefore(documentId: string | null): Steps<ChangedNames> {
  const [before] = documentId ? listEarlierDrafts(documentId) : [];
  return documentId && before ? yield* compareNames(documentId, before) : new Map();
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

/**
 * Who is meant today by a name that only a draft has. Where the author has merged Beth into Beth Lane, and renamed her Ros
 * Lane when the draft did, its "Ros" is nobody else.
 */
export function nameReader(inBible: ChangedNames): typeof currentName {
  return (kinds, name) => {
    const now = currentName(kinds, name);
    const former = underNames(inBible, name);
    if (now !== name || former === name || kinds.some((kind) => storedRowOf(kind, name))) return now;
    const through = currentName(kinds, former);
    return through === former ? name : through;
  };
}

/** For many candidates: each draft's names are looked for once. */
export function draftNameReader(): (documentId: string | null) => typeof currentName {
  const readers = new Map<string | null, typeof currentName>();
  return (documentId) => {
    const reader = readers.get(documentId) ?? nameReader(changedInBible(finishAtOnce(namesBefore(documentId))));
    readers.set(documentId, reader);
    return reader;
  };
}

export const payloadUnder = (names: ChangedNames, payload: ExtractedItem['payload']): ExtractedItem['payload'] =>
  names.size === 0
    ? payload
    : JSON.parse(JSON.stringify(payload), (_, value) => (typeof value === 'string' ? underNames(names, value) : value));

/** For whoever has a new name in the text, and still the old one in the bible. */
export function sayFormerName({ candidateType: kind, title }: ExtractedItem, names: ChangedNames): string {
  const before = underNames(names, title);
  if (before === title || !isOneOf(MERGE_SUBJECT_KINDS, kind) || storedRowOf(kind, title)) return '';
  const former = currentName([kind], before);
  if (!storedRowOf(kind, former)) return '';
  return `The draft before has “${former}” in this place. If you rename “${former}” in the bible, what you have ruled on already needs no second review.`;
}
