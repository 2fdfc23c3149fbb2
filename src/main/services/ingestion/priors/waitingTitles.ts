import type { Steps } from '../../../../shared/common/steps';
import type { CandidateType, KnownEntity } from '../../../../shared/types/ingestion/extraction';
import { listCandidatesByDocument } from '../../../db/queries/ingestion/candidates';
import { compareNames, underNames } from '../chapters/changedNames';
import { chunksOf } from '../earlierFindings/joinWaiting';
import { findPassages } from '../earlierFindings/samePassages';

/** What has no title of its own, or is known by its words. */
const UNTITLED: readonly CandidateType[] = [
  'series_bible',
  'setup_payoff',
  'lexicon',
  'dialog',
  'draft_prose',
  'commentary',
];

/**
 * For each passage of a draft, what still waits for the author of those that said the same before. The bible can't tell a model what that is
 * called: under another title it would wait twice. And what has other words now would wait no longer, as a model keeps that to itself.
 */
export function* findWaitingTitles(
  documentId: string,
  draftsBefore: readonly string[],
): Steps<Map<string, KnownEntity[]>> {
  const titlesByPassage = new Map<string, KnownEntity[]>();
  for (const draft of draftsBefore) {
    const newIds = yield* findPassages(documentId, draft);
    const names = yield* compareNames(draft, documentId);
    for (const card of listCandidatesByDocument(draft)) {
      yield;
      if (card.status !== 'pending' || UNTITLED.includes(card.candidateType)) continue;
      const { candidateType } = card;
      const title = underNames(names, card.title);
      for (const id of new Set([...chunksOf([card])].flatMap((chunkId) => newIds.get(chunkId) ?? [])))
        titlesByPassage.set(id, [...(titlesByPassage.get(id) ?? []), { candidateType, title }]);
    }
  }
  return titlesByPassage;
}
