import type { TaskStage } from '../../../shared/tasks/taskNarration';
import type { TaskProgress } from '../../../shared/types/app/task';
import type { ChunkExtraction } from '../../../shared/types/ingestion/extraction';
import { isMeasured, type TokenUsage } from './tokenUsage';

/** How a run follows and cancels the work of a model. */
export interface LaneProgress {
  signal?: AbortSignal;
  onProgress?: (stage: TaskStage, detail: string, batchId?: string, progress?: TaskProgress) => void;
  /** Once for each pass that really runs. */
  onModel?: (model: string) => void;
  onUsage?: (model: string, usage: TokenUsage) => void;
  /** An answer to put aside now, so that a reading which ends early doesn't have to ask for it again. */
  onChunkExtracted?: (extraction: ChunkExtraction) => void;
}

/** A cancelled run is told from a failed one by this name alone. */
export const abortError = (message: string): Error => Object.assign(new Error(message), { name: 'AbortError' });

export const isAbortError = (failure: unknown): boolean => failure instanceof Error && failure.name === 'AbortError';

export function throwIfCancelled(signal: AbortSignal | undefined, message: string): void {
  if (signal?.aborted) throw abortError(message);
}

export function reportUsage(progress: LaneProgress | undefined, model: string, usage: TokenUsage): void {
  if (isMeasured(usage)) progress?.onUsage?.(model, usage);
}
