import { addRunUsage, recordModelUsed } from '../../../db/queries/ingestion/ingestionRuns';
import type { LaneProgress } from '../../ai/laneProgress';
import type { TokenUsage } from '../../ai/tokenUsage';
import type { StartedTask } from '../../tasks/taskRegistry';

export const describeTokens = (usage: TokenUsage): string =>
  `${usage.inputTokens} in · ${usage.outputTokens} out · ${usage.cacheReadTokens} cache-read · ${usage.cacheWriteTokens} cache-write`;

/** Shows a reading on its task, and keeps its models and tokens on the run row of the same id. */
export const readingProgress = ({ task, signal, report }: StartedTask): LaneProgress => ({
  signal,
  onProgress: (stage, detail, batchId, progress) => report(stage, detail, { batchId, progress }),
  onModel: (model) => recordModelUsed(task.id, model),
  onUsage(model, usage) {
    addRunUsage(task.id, usage);
    report('usage', `${model}: ${describeTokens(usage)}`);
  },
});
