import { groupBy } from '../../../../../shared/common/groupBy';
import { getDocument } from '../../../../db/queries/facts/documents';
import { listSentBatches, type SentBatch } from '../../../../db/queries/ingestion/sentBatches';
import { createLogger } from '../../../app/logger';
import type { GraphClient } from '../../../graph/GraphClient';
import { oneAtATime } from '../../../tasks/oneAtATime';
import type { AnswerPurpose } from '../../batchPurpose';
import type { RunContext } from '../runContext';
import { passKey, textKey } from '../workKeys';
import { finishConsolidation, finishInference } from './passes';
import { finishReading } from './reading';

/**
 * Answers that an AI service was still working on when the application ended. Each piece of work that waits for some is a
 * task again, which can only fetch them: it asks for nothing more.
 */

const log = createLogger('LateAnswers');

/** For a run without a window, which can't fetch them and would pay for the same work again. */
export function requireNothingLate(): void {
  if (listSentBatches().length === 0) return;
  throw new Error(
    'Answers that are paid for are still on their way to this series. Open it in Taleweft, which fetches them, and start this run afterwards.',
  );
}

function keyOf({ purpose }: SentBatch): string {
  const answers = purpose as AnswerPurpose;
  if (answers.lane === 'consolidation') return passKey('consolidate');
  if (answers.lane === 'inference') return passKey('infer');
  return textKey(getDocument(answers.documentId)?.contentHash ?? answers.documentId);
}

/** Ends the work of a task that was interrupted, with the answers that it is still owed. */
async function finishWork(taskId: string, graph: GraphClient): Promise<void> {
  const batches = listSentBatches().filter((batch) => batch.taskId === taskId);
  const purpose = batches[0]?.purpose as AnswerPurpose | undefined;
  // Whoever held the key until now may have stored them.
  if (!purpose) return;
  if (purpose.lane === 'consolidation') return finishConsolidation(taskId, batches);
  if (purpose.lane === 'inference') return finishInference(taskId, batches, graph);
  return finishReading(taskId, batches, purpose.documentId, graph);
}

/**
 * Hands on some work that is under way. It may fail while a service goes on with its batch, as when a key is refused. The answers are
 * then waited for as after a restart.
 */
export function withLateAnswers<Result>(context: Pick<RunContext, 'graph' | 'pinned'>, work: Promise<Result>) {
  work
    .catch(() => fetchLateAnswers(context))
    .catch((failure: unknown) => log.warn('Answers that are on their way could not be waited for', failure));
  return work;
}

/**
 * Begins to fetch all answers that AI services still owe to the series. Returns once nobody can begin the same work anew. What a reading
 * or pass of this process waits for is left to it.
 */
export async function fetchLateAnswers({ graph, pinned }: Pick<RunContext, 'graph' | 'pinned'>): Promise<void> {
  const tasks = await pinned(() =>
    [...groupBy(listSentBatches(), ({ taskId }) => taskId)].map(([taskId, [first]]) => ({
      taskId,
      key: first ? keyOf(first) : '',
    })),
  );
  for (const { taskId, key } of tasks) {
    const work = oneAtATime(key, () => pinned(() => finishWork(taskId, graph)));
    work?.catch((failure: unknown) => log.warn('Answers that were paid for could not all be stored', failure));
  }
}
