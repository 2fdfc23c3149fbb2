import { counted } from '../../../../shared/common/counted';
import type { Quantity, TaskRecord } from '../../../../shared/types/app/task';
import type { ConsolidationSummary } from '../../../../shared/types/ingestion/consolidation';
import type { InferenceResult } from '../../../../shared/types/ingestion/inference';
import { withBatchesKept } from '../../ai/keptBatches';
import type { LaneProgress } from '../../ai/laneProgress';
import { failureMessage } from '../../app/failureMessage';
import { createLogger } from '../../app/logger';
import { finishTask, startTask } from '../../tasks/taskRegistry';

/** A pass of a model over all that was read, as the task that the author follows. */

const log = createLogger('IPC');

export const PASSES = {
  consolidate: { title: 'Consolidate duplicates', detail: 'clustering + LLM-merging duplicate entities (Batch)' },
  infer: { title: 'Infer character depth', detail: 'reasoning across the corpus (Batch)' },
};

interface Pass<Result> {
  /** The title of the book or series. */
  series: string;
  work(progress: LaneProgress): Promise<Result>;
  /** Of the task that an earlier process left unfinished. Only the fetching of its answers can be cancelled. */
  lateId?: string;
}

/** Runs a pass as a task, from its first line of progress to its end. `endOf` puts the result into words. */
async function runPass<Result>(
  kind: keyof typeof PASSES,
  { series, work, lateId }: Pass<Result>,
  endOf: (result: Result) => [note: string, outcome: Quantity, coverage?: TaskRecord['coverage']],
): Promise<Result> {
  log.info(`[ingestion:${kind}] live run — book="${series}"`);
  const { title, detail } = PASSES[kind];
  const { task, report, signal } = startTask({ id: lateId, kind, series, title, cancellable: lateId !== undefined });
  report(kind, detail);
  const onProgress: LaneProgress['onProgress'] = (stage, line, batchId) => report(stage, line, { batchId });
  try {
    const result = await withBatchesKept(task.id, () => work({ signal, onProgress }));
    finishTask(task.id, 'done', ...endOf(result));
    return result;
  } catch (failure) {
    finishTask(task.id, signal.aborted ? 'cancelled' : 'failed', failureMessage(failure));
    throw failure;
  }
}

/** Throws when no group of look-alike names got an answer. "Nothing to merge" is one. */
function requireAnswers({ clusters, unresolved }: ConsolidationSummary): void {
  if (clusters === 0 || unresolved < clusters) return;
  throw new Error(
    'None of the groups of look-alike names got a usable answer, so nothing was merged. Try again later, or choose another model in Settings.',
  );
}

export const runConsolidationTask = (pass: Pass<ConsolidationSummary>): Promise<ConsolidationSummary> =>
  runPass('consolidate', pass, (summary) => {
    requireAnswers(summary);
    const { consolidated: count, changedMeanwhile, unresolved } = summary;
    const changedNote =
      changedMeanwhile > 0 ? `, ${counted(changedMeanwhile, 'group')} left alone since an entry changed` : '';
    const unansweredNote = unresolved > 0 ? `, ${counted(unresolved, 'group')} without a usable answer` : '';
    const noun = count === 1 ? 'duplicate merged' : 'duplicates merged';
    return [`${count} consolidated${changedNote}${unansweredNote}`, { count, noun }];
  });

/** Throws when no answer came. Each that arrives proposes or declines every field on offer. */
function requireConclusions(result: InferenceResult): void {
  if (result.coverage.sent === 0 || result.fieldsProposed + result.fieldsDeclined > 0) return;
  throw new Error(
    'For none of the characters did a usable answer come, so nothing was inferred. Try again later, or choose another model in Settings.',
  );
}

export const runInferenceTask = (pass: Pass<InferenceResult>): Promise<InferenceResult> =>
  runPass('infer', pass, (result) => {
    requireConclusions(result);
    const { factsWritten: count, coverage } = result;
    return [`${count} inferred fact(s)`, { count, noun: count === 1 ? 'new detail' : 'new details' }, coverage];
  });
