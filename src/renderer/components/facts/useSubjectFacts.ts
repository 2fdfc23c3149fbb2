import { useEffect } from 'react';
import { create } from 'zustand';
import { isImportedCanonFact } from '../../../shared/facts/evidence';
import type { BibleFactsView } from '../../../shared/types/facts/facts';
import { type Request, useRequest } from '../../hooks/useRequest';
import { registerSeriesScopedStore } from '../../stores/seriesScope';

type Ref = string | null | undefined;

const useRulingCount = create(() => 0);
const underWay = new Map<string, Promise<BibleFactsView>>();
/** The answers that something on the page still holds. */
const heldAnswers = new Map<string, BibleFactsView>();
const keyOf = (kind: string, ref: Ref): string => `${kind} ${ref ?? ''}`;

registerSeriesScopedStore('subjectFacts', () => {
  underWay.clear();
  heldAnswers.clear();
});

/** After facts were ratified or moved in or out of canon: whoever shows or counts some reads them again. */
export function noteFactsRuled(): void {
  underWay.clear();
  useRulingCount.setState((count) => count + 1);
}

/** A main character has thousands of facts, and an editor asks for them in several places at once. */
function readFacts(kind: string, ref: string): Promise<BibleFactsView> {
  const key = keyOf(kind, ref);
  const earlierRequest = underWay.get(key);
  if (earlierRequest) return earlierRequest;
  const request = taleweft.bible.assembleFacts(kind, ref).finally(() => {
    if (underWay.get(key) === request) underWay.delete(key);
  });
  underWay.set(key, request);
  return request;
}

/**
 * A record that has no name yet has no facts, and none are asked for. While its own reading is under way, a pane shows
 * what its editor has read for the count on the tab.
 */
export function useSubjectFacts(subjectKind: string, subjectRef: Ref): Request<BibleFactsView | null> {
  const rulings = useRulingCount();
  const request = useRequest(
    async () => (subjectRef ? readFacts(subjectKind, subjectRef) : null),
    [subjectKind, subjectRef],
    [rulings],
  );
  const key = keyOf(subjectKind, subjectRef);
  const { data } = request;
  useEffect(() => {
    if (!data) return;
    heldAnswers.set(key, data);
    return () => void heldAnswers.delete(key);
  }, [key, data]);
  return { ...request, data: data ?? heldAnswers.get(key) ?? null };
}

export const useUnratifiedCount = (subjectKind: string, subjectRef: Ref): number =>
  useSubjectFacts(subjectKind, subjectRef).data?.unratifiedCount ?? 0;

/** Whether the subject holds canon that the author didn't write. */
export const useHasImportedCanon = (subjectKind: string, subjectRef: Ref): boolean =>
  useSubjectFacts(subjectKind, subjectRef).data?.facts.some(isImportedCanonFact) ?? false;
