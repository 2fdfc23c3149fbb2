import { randomUUID } from 'node:crypto';
import { PASTED_READ_PROVIDER } from '../../../../shared/ai/constants';
import { finishAtOnce } from '../../../../shared/common/steps';
import type { BookContext } from '../../../../shared/types/ai/ai';
import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import type { PacketSourceAnswers } from '../../../../shared/types/ingestion/packet';
import { inTransaction } from '../../../db/database';
import { isOutdated, listRevisedTexts, setDocumentKind, setDocumentWho } from '../../../db/queries/facts/documents';
import { countPendingOfRun, findPending } from '../../../db/queries/ingestion/candidates';
import { bankChunkExtraction, getChunk, notePastedAnswers } from '../../../db/queries/ingestion/ingestionChunks';
import { finishRun, getRun, openRun, recordModelUsed, setRunCounts } from '../../../db/queries/ingestion/ingestionRuns';
import { failureMessage } from '../../app/failureMessage';
import { checkSearch } from '../../series/seriesSwitch';
import { followText } from '../chapterSpineRun';
import { isShownInBook } from '../chapters/chapterSpine/readChapters';
import { joinWaiting } from '../earlierFindings/joinWaiting';
import { unionOfLists } from '../findings/itemMerge';
import { dispositionForHand } from '../ingestDisposition';
import { idsOf, saysNothing } from '../reading/answers';
import type { PromoteAgain } from '../reading/extraction';
import { isUsed, readBanked } from '../reading/readingPlan';
import { type DraftPlan, letBookFollow, replaceReading } from '../reading/replaceReading';
import { bankKeyFor } from '../reuse';
import { PASTED, planPasted } from './pastedPlan';

/** A pasted answer counts like that of a service: it is kept with its passages, and of a new draft it tells only what is new. */

export interface PastedText extends PacketSourceAnswers {
  documentId: string;
  book: BookContext;
  model: string;
  promoteAgain?: PromoteAgain;
}

/**
 * What the pasted answers add to a text, and what it tells beside them. Of passages that an earlier draft has with the same words, they add
 * nothing: those go on telling what they told.
 */
function sortAnswers(
  documentId: string,
  passages: readonly StoredChunk[],
  { pastedAnswers, model }: { pastedAnswers: readonly ChunkExtraction[]; model: string },
): { plan: DraftPlan; newAnswers: ChunkExtraction[] } {
  const { keptAnswers, ...plan } = planPasted(passages, model);
  const comesBack = listRevisedTexts().includes(documentId);
  const standingIds = idsOf(comesBack ? [...plan.replayed, ...keptAnswers] : plan.replayed);
  const newAnswers = pastedAnswers.filter(({ id }) => !standingIds.includes(id));
  const newIds = idsOf(newAnswers);
  const otherAnswers = keptAnswers.filter(({ id }) => !newIds.includes(id));
  // What she pastes again is judged like the first time.
  const isDraftNow = otherAnswers.length < keptAnswers.length;
  return { plan: { ...plan, keptAnswers: otherAnswers, comesBack, isDraftNow }, newAnswers };
}

/** Keeps a pasted answer. That of somebody else stays, with these findings beside its own: a service may have been paid for it. */
function keepAnswer(answer: ChunkExtraction, model: string): void {
  const passage = getChunk(answer.id);
  const ownKey = bankKeyFor(PASTED, [model]);
  const otherAnswer = passage && passage.extractionAnswerKey !== ownKey ? readBanked(passage) : undefined;
  // One that waits to be used has yet to become candidates itself.
  if (otherAnswer && !otherAnswer.isUsed) return;
  const items = unionOfLists(otherAnswer?.items ?? [], answer.items);
  const bankKey = (otherAnswer && passage?.extractionAnswerKey) || ownKey;
  bankChunkExtraction(answer.id, JSON.stringify({ ...answer, ...otherAnswer, items, isUsed: true }), bankKey);
}

/** Keeps what an earlier draft was answered about the same words. Without a key it is nobody's, and spares any model the passage. */
function keepEarlierAnswer(answer: ChunkExtraction): void {
  if (!getChunk(answer.id)?.extractionAnswer)
    bankChunkExtraction(answer.id, JSON.stringify({ ...answer, isUsed: true }), '');
}

/**
 * Has the book follow the text with the first answer, since the packets alone say nothing of what she means to do with it. Answers null
 * when it shows the text already.
 */
async function followFirstAnswer({ documentId, who, materialKind }: PastedText, isReadWhole: boolean) {
  inTransaction(() => {
    if (who) setDocumentWho(documentId, who);
    if (materialKind) setDocumentKind(documentId, materialKind);
  });
  // Whoever pastes about a text that was read whole goes back to it from a later draft.
  const comesBack = isReadWhole && isOutdated(documentId);
  return isShownInBook(documentId) && !comesBack ? null : followText(documentId);
}

/**
 * Stores pasted answers as a reading of their own, `passageCount` being that of their packet. The model's earlier proposals go only together
 * with the arrival of its new ones.
 */
export async function recordReading(
  text: PastedText,
  passages: readonly StoredChunk[],
  pastedAnswers: readonly ChunkExtraction[],
  passageCount: number,
) {
  const { documentId, book, model, hand, materialKind, canonDefaultOff, promoteAgain } = text;
  const disposition = dispositionForHand(hand, canonDefaultOff);
  const opening = { kind: 'ingest', provider: PASTED_READ_PROVIDER, hand, materialKind, disposition, documentId };
  const { plan, newAnswers } = sortAnswers(documentId, passages, { pastedAnswers, model });
  const newIds = new Set(idsOf(newAnswers));
  const runId = openRun({ ...opening, id: randomUUID() });
  let chapters: Awaited<ReturnType<typeof followFirstAnswer>> = null;
  async function onRead(): Promise<void> {
    chapters = await followFirstAnswer(text, plan.toAsk.length === 0);
  }
  const options = { extractor: null, book, readerModels: [model], runId, onRead };

  function finish(answers: readonly ChunkExtraction[]): void {
    for (const answer of answers) {
      if (newIds.has(answer.id)) keepAnswer(answer, model);
      else keepEarlierAnswer(answer);
    }
    notePastedAnswers(idsOf(pastedAnswers), model);
    const run = getRun(runId);
    if (run) joinWaiting(run, { documentId, models: [model], passages });
    const counts = { chunks: passageCount, chunksSubmitted: pastedAnswers.length, chunksFailed: 0 };
    setRunCounts(runId, { ...counts, candidatesCreated: countPendingOfRun(runId) });
  }

  try {
    recordModelUsed(runId, model);
    const planNow = await letBookFollow(documentId, plan, options);
    const isFirst = planNow !== plan || !passages.some((passage) => isUsed(passage));
    const isLast = plan.toAsk.length > 0 && plan.toAsk.every(({ id }) => newIds.has(id));
    // With the first answer about a draft, and with the last, all of it is told.
    const toldAnew = isFirst || isLast ? undefined : newIds;
    const tellingIds = idsOf(pastedAnswers.filter((answer) => !saysNothing(answer)));
    const replacedCount = finishAtOnce(findPending(tellingIds, { models: [model] })).size;
    const answers = [...planNow.replayed, ...newAnswers];
    const { merged, renewed } = await replaceReading(documentId, { ...planNow, toldAnew }, answers, options, finish);
    // This commit is the first that waits for the disk, and what she has pasted is stored nowhere else.
    finishRun(runId, 'done');
    await promoteAgain?.(renewed);
    await checkSearch();
    return { chapters, runId, candidatesCreated: merged, replaced: replacedCount };
  } catch (failure) {
    finishRun(runId, 'failed', failureMessage(failure));
    throw failure;
  }
}
