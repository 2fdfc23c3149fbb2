import { randomUUID } from 'node:crypto';
import { PASTED_READ_PROVIDER } from '../../../../shared/ai/constants';
import { finishAtOnce } from '../../../../shared/common/steps';
import type { BookContext } from '../../../../shared/types/ai/ai';
import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import type { PacketSourceAnswers } from '../../../../shared/types/ingestion/packet';
import { inTransaction } from '../../../db/database';
import { isOutdated, setDocumentKind, setDocumentWho } from '../../../db/queries/facts/documents';
import { countPendingOfRun, findPending } from '../../../db/queries/ingestion/candidates';
import { hasPastedAnswer, notePastedAnswers } from '../../../db/queries/ingestion/ingestionChunks';
import { finishRun, getRun, openRun, recordModelUsed, setRunCounts } from '../../../db/queries/ingestion/ingestionRuns';
import { failureMessage } from '../../app/failureMessage';
import { followText } from '../chapterSpineRun';
import { isShownInBook } from '../chapters/chapterSpine/readChapters';
import { joinWaiting } from '../earlierFindings/joinWaiting';
import { dispositionForHand } from '../ingestDisposition';
import { idsOf, saysNothing } from '../reading/answers';
import type { PromoteAgain } from '../reading/extraction';
import { letBookFollow, promoteRenewed, replaceReading } from '../reading/replaceReading';
import { keepAnswers, listOpen, sortAnswers } from './pastedAnswers';

/** A pasted answer counts like that of a service: it is kept with its passages, and of a new draft it tells only what is new. */

export interface PastedText extends PacketSourceAnswers {
  documentId: string;
  book: BookContext;
  model: string;
  promoteAgain?: PromoteAgain;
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
  // The book may show a later draft of some of its chapters. Once all of it was read, to paste about it is to go back to it.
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
  const { documentId, book, model, hand, materialKind, canonDefaultOff } = text;
  const disposition = dispositionForHand(hand, canonDefaultOff);
  const opening = { kind: 'ingest', provider: PASTED_READ_PROVIDER, hand, materialKind, disposition, documentId };
  const { plan, newAnswers } = sortAnswers(documentId, passages, { pastedAnswers, model });
  const newIds = new Set(idsOf(newAnswers));
  const pastedIds = new Set(idsOf(pastedAnswers.filter((answer) => !saysNothing(answer))));
  const runId = openRun({ ...opening, id: randomUUID() });
  let chapters: Awaited<ReturnType<typeof followFirstAnswer>> = null;
  async function onRead(): Promise<void> {
    chapters = await followFirstAnswer(text, plan.toAsk.length === 0);
  }
  const options = { extractor: null, book, readerModels: [model], runId, onRead };

  function finish(answers: readonly ChunkExtraction[]): void {
    keepAnswers(answers, newIds, model);
    notePastedAnswers(idsOf(pastedAnswers), model);
    const run = getRun(runId);
    if (run) joinWaiting(run, { documentId, models: [model], passages });
    const counts = { chunks: passageCount, chunksSubmitted: pastedAnswers.length, chunksFailed: 0 };
    setRunCounts(runId, { ...counts, candidatesCreated: countPendingOfRun(runId) });
  }

  try {
    recordModelUsed(runId, model);
    const planNow = await letBookFollow(documentId, plan, options);
    const pastedAgain = passages.filter((one) => hasPastedAnswer(one, model) && pastedIds.has(one.id));
    const replacedCount = finishAtOnce(findPending(idsOf(pastedAgain), { models: [model] })).size;
    const answers = [...planNow.replayed, ...newAnswers, ...listOpen(documentId, plan, newIds)];
    const { merged, renewed } = await replaceReading(documentId, planNow, answers, options, finish);
    // This commit is the first that waits for the disk, and what she has pasted is stored nowhere else.
    finishRun(runId, 'done');
    await promoteRenewed(documentId, renewed, text);
    return { chapters, runId, candidatesCreated: merged, replaced: replacedCount };
  } catch (failure) {
    finishRun(runId, 'failed', failureMessage(failure));
    throw failure;
  }
}
