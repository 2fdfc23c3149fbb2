import type { Steps } from '../../../../shared/common/steps';
import type { CandidateType, KnownEntity } from '../../../../shared/types/ingestion/extraction';
import { listCandidatesByDocument } from '../../../db/queries/ingestion/candidates';
import { compareNames, underNames } from '../chapters/changedNames';
import { chunksOf } from '../earlierFindings/joinWaiting';
import { findPassages } from '../earlierFindings/samePassages';

/** These a model entitles itself, or finds under one of several names. */
const ENTITLED: readonly CandidateType[] = [
  'character',
  'location',
  'prop',
  'secret',
  'scene',
  'story_arc',
  'role',
  'reference',
];

/**
 * For each passage of a draft, what still waits for the author of those that said the same before. The bible can't tell a model what that is
 * called, and under another title it would wait twice.
 */
export function* findWaitingTitles(
  documentId: string,
  draftsBefore: readonly string[],
): Steps<Map<string, KnownEntity[]>> {
  const waiting = new Map<string, KnownEntity[]>();
  for (const draft of draftsBefore) {
    const newIds = yield* findPassages(documentId, draft);
    const names = yield* compareNames(draft, documentId);
    for (const card of listCandidatesByDocument(draft)) {
      yield;
      if (card.status !== 'pending' || !ENTITLED.includes(card.candidateType)) continue;
      const { candidateType } = card;
      const title = underNames(names, card.title);
      for (const id of new Set([...chunksOf([card])].flatMap((chunkId) => newIds.get(chunkId) ?? [])))
        waiting.set(id, [...(waiting.get(id) ?? []), { candidateType, title }]);
    }
  }
  return waiting;
}
