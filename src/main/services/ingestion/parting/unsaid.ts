import { groupBy } from '../../../../shared/common/groupBy';
import { asText } from '../../../../shared/common/unknownValues';
import { isCatalogued } from '../../../../shared/facts/bibleFields';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { CandidateType } from '../../../../shared/types/ingestion/extraction';
import { isStillShown, listRevisedTexts } from '../../../db/queries/facts/documents';
import type { FactField } from '../../../db/queries/facts/factEvidence';
import { listDecided } from '../../../db/queries/ingestion/candidates';
import { valuesIn } from '../findings/itemMerge';
import { EDGE_KEYS, persistedStrings } from '../findings/recordFields';
import { listValuesOf } from './fields';
import type { Told } from './names';

/** What the references of facts are joined from. */
const REF_FIELDS: Partial<Record<CandidateType, string[]>> = {
  character: ['name'],
  location: ['name'],
  prop: ['name'],
  ...EDGE_KEYS,
};

/** Gives a test of whether a value was written to a subject at any time, or was known of a title before the merge. */
function createKnownValueTest(mergedAt: number) {
  const tests = new Map<string, ReturnType<typeof valuesIn>>();
  function isAmong(key: string, list: () => unknown[], value: string): boolean {
    const isKnown = tests.get(key) ?? valuesIn(list());
    tests.set(key, isKnown);
    return isKnown(value);
  }
  return (kind: CandidateType, title: string, place: FactField, value: string): boolean => {
    const valuesBefore = () =>
      listDecided(kind, title)
        .filter(({ promotedAt, createdAt }) =>
          [promotedAt ?? '', `${createdAt}Z`].every((stamp) => Date.parse(stamp) < mergedAt),
        )
        .map(({ payload }) => payload[place.field]);
    return (
      isAmong(`of ${kind} ${place.subjectRef} ${place.field}`, () => listValuesOf(place), value) ||
      isAmong(`under ${kind} ${title} ${place.field}`, valuesBefore, value)
    );
  };
}

/**
 * The findings that have to be promoted once more after an undo. While two subjects were one, only one of their values had room, and a
 * tie between them had none. What was written of the same subject later follows, so that it has the last word again.
 */
export function listUnsaid(findings: readonly Told[], isWritten: (id: string) => boolean, mergedAt: number): string[] {
  const revisedTexts = listRevisedTexts();
  const isShown = ({ documentId, fieldProvenance }: IngestionCandidate): boolean =>
    fieldProvenance.some(({ sourceChunkId }) => isStillShown(revisedTexts, documentId, sourceChunkId ?? null));
  // Written to the subject at any time, or told under that title before the merge.
  const isKnown = createKnownValueTest(mergedAt);
  const outcomes = findings.flatMap(({ finding }) => {
    const { id, candidateType: kind, title, payload } = finding;
    const refFields = REF_FIELDS[kind];
    if (!refFields || !isCatalogued(kind) || !isShown(finding)) return [];
    const subjectRef = refFields.map((field) => asText(payload[field])).join('|');
    const isUnsaid = Object.entries(persistedStrings(payload, kind)).some(
      ([field, value]) => !isKnown(kind, title, { subjectKind: kind, subjectRef, field }, value),
    );
    return { id, subject: `${kind} ${subjectRef}`, isUnsaid };
  });
  return [...groupBy(outcomes, ({ subject }) => subject).values()].flatMap((ofSubject) => {
    const first = ofSubject.findIndex(({ isUnsaid }) => isUnsaid);
    const tail = first < 0 ? [] : ofSubject.slice(first);
    return tail.filter(({ id, isUnsaid }) => isUnsaid || isWritten(id)).map(({ id }) => id);
  });
}
