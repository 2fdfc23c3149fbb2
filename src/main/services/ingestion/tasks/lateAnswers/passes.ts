import { deleteSentBatch, type SentBatch } from '../../../../db/queries/ingestion/sentBatches';
import type { LaneProgress } from '../../../ai/laneProgress';
import type { GraphClient } from '../../../graph/GraphClient';
import { type BatchAnswer, READ_ANSWER } from '../../../lanes/batchRequest';
import { readBatchAnswer } from '../../../lanes/consolidationResolver';
import { readBatchProposal } from '../../../lanes/inference';
import { purposesOf } from '../../batchPurpose';
import { resolveBookContext } from '../../bookIdentity';
import { mergeAsResolved } from '../../consolidation';
import { writeAsInferred } from '../../inference';
import { PASSES, runConsolidationTask, runInferenceTask } from '../passTask';
import { fetchLate, takeEach } from './fetchLate';

/** Ends the passes that the application was closed on. Their answers may be stored twice, so the row goes afterwards. */

/**
 * Fetches the answers of a pass, and hands each to `take`. Throws when none will come. Answers an empty list, as nothing is left to hand
 * over.
 */
async function handOver(
  batches: readonly SentBatch[],
  progress: LaneProgress,
  label: 'consolidation' | 'inference',
  take: (answer: BatchAnswer) => Promise<void> | void,
): Promise<[]> {
  const losses = await takeEach(batches, progress, async (batch) => {
    for (const answer of await fetchLate(batch, { label, progress }, READ_ANSWER)) await take(answer);
    deleteSentBatch(batch.id);
  });
  const { title } = PASSES[label === 'inference' ? 'infer' : 'consolidate'];
  if (losses.length === batches.length) throw new Error([...losses, `Use “${title}” again.`].join(' '));
  return [];
}

/** Merges look-alike candidates by the answers that come late. */
export async function finishConsolidation(taskId: string, batches: readonly SentBatch[]): Promise<void> {
  const clusters = purposesOf(batches, 'consolidation').flatMap((purpose) => purpose.clusters);
  await runConsolidationTask({
    lateId: taskId,
    series: resolveBookContext().title,
    work: (progress) =>
      mergeAsResolved(clusters, (store) =>
        handOver(batches, progress, 'consolidation', (answer) => store(readBatchAnswer(answer))),
      ),
  });
}

/** Fills fields of characters by the answers that come late. */
export async function finishInference(
  taskId: string,
  batches: readonly SentBatch[],
  graph: GraphClient,
): Promise<void> {
  const byKey = new Map(purposesOf(batches, 'inference').flatMap(({ dossiers }) => Object.entries(dossiers)));
  await runInferenceTask({
    lateId: taskId,
    series: resolveBookContext().title,
    work: (progress) =>
      writeAsInferred(graph, [...byKey.values()], (store) =>
        handOver(batches, progress, 'inference', async (answer) => {
          const dossier = byKey.get(answer.key);
          if (dossier) await store(readBatchProposal(answer, dossier));
        }),
      ),
  });
}
