import { AsyncLocalStorage } from 'node:async_hooks';
import type { AiProvider } from '../../../shared/ai/constants';
import { deleteSentBatch, insertSentBatch, nameSentBatch } from '../../db/queries/ingestion/sentBatches';

/**
 * A batch may take a day, and the author closes the window in the evening. What the window starts therefore leaves a row in
 * the series for each batch, from before its creation until its answers are stored. A run without a window leaves none:
 * the application could take it for one that was broken off.
 */

/** All that it takes to store the answers to these requests, as plain data. */
type PurposeOf = (keys: readonly string[]) => unknown;

interface Keeping {
  taskId: string;
  purposeOf?: PurposeOf;
}

const keeping = new AsyncLocalStorage<Keeping>();

/** Has the batches kept that `task` sends for a purpose. */
export const withBatchesKept = <T>(taskId: string, task: () => T): T => keeping.run({ taskId }, task);

/** Says what the batches are for that `job` sends. */
export function forPurpose<T>(purposeOf: PurposeOf, job: () => T): T {
  const context = keeping.getStore();
  return context ? keeping.run({ ...context, purposeOf }, job) : job();
}

export interface KeptBatch {
  named(batchId: string): void;
  /** Its answers are stored, or will never come. */
  done(): void;
}

/** Null when nobody would fetch the answers. */
export function keepBatch(batch: { provider: AiProvider; model: string }, keys: readonly string[]): KeptBatch | null {
  const { taskId, purposeOf } = keeping.getStore() ?? {};
  if (!taskId || !purposeOf) return null;
  const id = insertSentBatch({ ...batch, taskId, purpose: purposeOf(keys) });
  return { named: (batchId) => nameSentBatch(id, batchId), done: () => void deleteSentBatch(id) };
}
