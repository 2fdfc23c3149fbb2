import type { SentBatch } from '../../db/queries/ingestion/sentBatches';
import { type ClaudeBatchEntry, claudeBatches } from '../ai/anthropic/claudeBatch';
import { requireApiKey, resolveApiKey, unlockKeyOf } from '../ai/apiKey';
import { type BatchJob, fetchBatch } from '../ai/batchRun';
import { type GeminiBatchResult, geminiBatches } from '../ai/gemini/geminiBatch';
import { claudeClient } from '../ai/providerClients';

/** The way back to a batch that an earlier process sent, with the key that is in force now. */

type Sent = Pick<SentBatch, 'provider' | 'model'> & { batchId: string };

export interface RowReaders<Value> {
  anthropic(entry: ClaudeBatchEntry): Value;
  google(result: GeminiBatchResult): Value;
}

/** Waits for the batch to end. Whoever calls it has unlocked the key. */
export async function fetchAnswers<Value>(
  { provider, model, batchId: id }: Sent,
  lane: Pick<BatchJob, 'label' | 'progress' | 'narration'>,
  readers: RowReaders<Value>,
): Promise<Value[]> {
  const key = requireApiKey(provider);
  const job = { ...lane, model, id };
  if (provider === 'google') return (await fetchBatch(geminiBatches(key, job), job)).map(readers.google);
  return (await fetchBatch(claudeBatches(claudeClient(), job), job)).map(readers.anthropic);
}

/** Never fails. */
export async function cancelSentBatch({ provider, model, batchId }: Sent): Promise<void> {
  await unlockKeyOf(provider);
  const key = resolveApiKey(provider);
  const lane = { label: 'batch', model };
  if (key)
    await (provider === 'google' ? geminiBatches(key, lane) : claudeBatches(claudeClient(), lane)).cancel(batchId);
}
