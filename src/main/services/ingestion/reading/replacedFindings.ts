import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import type { ChunkExtraction, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import {
  findPending,
  leftOf,
  listCandidatesByDocument,
  type Withdrawal,
} from '../../../db/queries/ingestion/candidates';
import { getRunsForDocument } from '../../../db/queries/ingestion/ingestionRuns';
import { findQuoted } from '../earlierFindings/samePassages';
import { identitiesOf } from '../findings/corrections';
import type { Named } from '../findings/itemMerge';
import { loadDraftNames } from '../names/earlierNames';
import { idsOf, isWhole, saysNothing } from './answers';
import type { ExtractionOptions } from './extraction';

/** Which candidates that wait for the author give way to those of a new reading. */

/** Tells under which id something about the same waits. */
export type WaitingIdOf = (finding: Named) => string | undefined;

/**
 * Which of the waiting candidates the new answers replace: all that were found in the passages that they are about. Half an answer
 * replaces only what it tells itself.
 */
export function* findEarlierReading(
  allAnswers: readonly ChunkExtraction[],
  waitingIdOf: WaitingIdOf,
  { keepPriorReadings, readerModels: models }: ExtractionOptions,
): Steps<Withdrawal> {
  const answers = allAnswers.filter((answer) => !keepPriorReadings && !saysNothing(answer));
  const [wholeAnswers, halfAnswers] = [answers.filter(isWhole), answers.filter((answer) => !isWhole(answer))];
  const among = halfAnswers.flatMap(({ items }) => items.flatMap((item) => waitingIdOf(item) ?? []));
  const withdrawalOfWhole = yield* findPending(idsOf(wholeAnswers), { models });
  return new Map([...withdrawalOfWhole, ...(yield* findPending(idsOf(answers), { models, among }))]);
}

/**
 * Adds to what is replaced the candidates that have come over from the draft before, whichever model had found them. Of these only that goes
 * on waiting for which the text still has words, and of which no new finding tells.
 */
export function* withThoseOfEarlierDraft(
  withdrawal: Withdrawal,
  documentId: string,
  answers: readonly ChunkExtraction[],
): Steps<Withdrawal> {
  const runIds = new Set<string | null>(listEarlierDrafts(documentId).flatMap((id) => idsOf(getRunsForDocument(id))));
  const chunkIds = new Set(idsOf(answers));
  // What waits may have a name that she has given it. The answers have those of the text.
  const { subjectOf } = yield* loadDraftNames(documentId);
  const itemsByIdentity = groupBy(
    answers.flatMap(({ items }) => items),
    subjectOf,
  );
  const takenOver: Withdrawal = new Map();
  for (const candidate of listCandidatesByDocument(documentId)) {
    const { id, status, runId } = candidate;
    const firstChunkId = candidate.sourceChunkId ?? '';
    if (status !== 'pending' || !runIds.has(runId) || !chunkIds.has(firstChunkId)) continue;
    const identities = new Set(identitiesOf(candidate, subjectOf));
    const items = [...identities].flatMap((identity) => itemsByIdentity.get(identity) ?? []);
    const toldFields = new Set(items.flatMap(({ payload }) => Object.keys(payload)));
    const isReplaced = ({ field, quote, sourceChunkId = firstChunkId }: FieldProvenanceEntry): boolean =>
      chunkIds.has(sourceChunkId) && (toldFields.has(field) || !findQuoted(documentId, quote));
    takenOver.set(id, leftOf(candidate, isReplaced));
    yield;
  }
  return new Map([...withdrawal, ...takenOver]);
}
