import type { Steps } from '../../../../shared/common/steps';
import type { Rewriting } from '../../../../shared/types/ingestion/extraction';
import { listDocumentHeads } from '../../../db/queries/facts/documents';
import { listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { findReplaced, readSentences } from '../earlierFindings/replacedSentences';
import { findWaitingTitles } from './waitingTitles';

/**
 * For each passage of a draft, the sentences that its author has rewritten. A model is asked for what the bible lacks, and would keep to
 * itself that somebody is fifty now instead of forty.
 */
export function* findRewritten(documentId: string, otherDrafts: readonly string[]): Steps<Map<string, Rewriting>> {
  const draftsBefore = listDocumentHeads()
    .filter(({ id, replacedBy }) => otherDrafts.includes(id) && [null, documentId].includes(replacedBy))
    .map(({ id }) => id);
  // The last one has the last word on what stood there.
  const oldTextsByWords = yield* findReplaced(documentId, draftsBefore.toReversed());
  const waitingByPassage = yield* findWaitingTitles(documentId, draftsBefore);
  const rewritten = new Map<string, Rewriting>();
  for (const { id, text } of listChunksByDocument(documentId)) {
    const sentences = yield* readSentences(text);
    const newSentences = sentences.filter(({ words }) => oldTextsByWords.has(words));
    const isOfNewChapter = newSentences.length > sentences.length * 0.8;
    if (newSentences.length === 0 || isOfNewChapter) continue;
    const oldSentences = new Set(newSentences.flatMap(({ words }) => oldTextsByWords.get(words) ?? []));
    const waitingThings = waitingByPassage.get(id) ?? [];
    rewritten.set(id, { before: [...oldSentences], now: newSentences.map((one) => one.text), waitingThings });
  }
  return rewritten;
}
