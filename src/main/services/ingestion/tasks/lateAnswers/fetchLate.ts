import { messageOf } from '../../../../../shared/common/unknownValues';
import { deleteSentBatch, type SentBatch } from '../../../../db/queries/ingestion/sentBatches';
import { unlockKeyOf } from '../../../ai/apiKey';
import { pauseLonger } from '../../../ai/batchPolling';
import { type BatchJob, goneBatch, isBatchGone, lostBatch, unconfirmedBatch } from '../../../ai/batchRun';
import type { LaneProgress } from '../../../ai/laneProgress';
import { cancelSentBatch, fetchAnswers, type RowReaders } from '../../../lanes/sentBatch';

/** Anthropic keeps results that long, and Google no longer. */
const RESULTS_KEPT_MS = 29 * 24 * 60 * 60_000;

/**
 * Waits for the answers of a batch that was sent earlier, if need be until the author has mended her key. To use another model instead,
 * she can cancel. Throws only at a cancel, or when they will never come.
 */
export async function fetchLate<Value>(
  { provider, model, batchId, sentAt }: SentBatch,
  lane: Pick<BatchJob, 'label' | 'narration'> & { progress: LaneProgress },
  readers: RowReaders<Value>,
): Promise<Value[]> {
  const { signal, onProgress } = lane.progress;
  if (!batchId) throw lostBatch(unconfirmedBatch(lane.label));
  // Not with every try: a keyring that she leaves locked would ask for its password each minute.
  await unlockKeyOf(provider);
  while (Date.now() - Date.parse(sentAt) < RESULTS_KEPT_MS) {
    try {
      return await fetchAnswers({ provider, model, batchId }, lane, readers);
    } catch (failure) {
      if (signal?.aborted || isBatchGone(failure)) throw failure;
      onProgress?.('answers-withheld', messageOf(failure));
    }
    await pauseLonger(signal);
  }
  throw lostBatch(goneBatch(lane.label, batchId));
}

/**
 * Has the answers of each batch fetched and stored, and says of which there are none. `take` removes the row with the
 * storing of its answers. After a cancel, nothing is paid for any longer or fetched again.
 */
export async function takeEach(
  batches: readonly SentBatch[],
  { signal, onProgress }: LaneProgress,
  take: (batch: SentBatch) => Promise<void>,
): Promise<string[]> {
  const losses: string[] = [];
  for (const [index, batch] of batches.entries()) {
    try {
      await take(batch);
    } catch (failure) {
      if (signal?.aborted) await Promise.all(batches.slice(index).map(forget));
      if (signal?.aborted || !isBatchGone(failure)) throw failure;
      deleteSentBatch(batch.id);
      losses.push(messageOf(failure));
      onProgress?.('harvest', `⚠️ ${messageOf(failure)}`);
    }
  }
  return losses;
}

async function forget({ id, provider, model, batchId }: SentBatch): Promise<void> {
  if (deleteSentBatch(id) && batchId) await cancelSentBatch({ provider, model, batchId });
}
