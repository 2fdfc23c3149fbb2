import { groupBy } from '../../../../shared/common/groupBy';
import { getDocument } from '../../../db/queries/facts/documents';
import { listSentBatches, type SentBatch } from '../../../db/queries/ingestion/sentBatches';
import { createLogger } from '../../app/logger';
import { oneAtATime } from '../../tasks/oneAtATime';
import type { RunContext } from '../tasks/runContext';
import { textKey } from '../tasks/workKeys';
import type { AnswerPurpose } from './purpose';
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
  const { documentId } = purpose as AnswerPurpose;
  return textKey(getDocument(documentId)?.contentHash ?? documentId);
}

async function finishWork(taskId: string): Promise<void> {
  // Whoever held the key until now may have stored them.
  const batches = listSentBatches().filter((batch) => batch.taskId === taskId);
  const purpose = batches[0]?.purpose as AnswerPurpose | undefined;
  if (purpose) await finishReading(batches, purpose);
}

/** Returns once nobody can begin the same work anew. What a reading or pass of this process waits for is left to it. */
export async function fetchLateAnswers({ pinned }: Pick<RunContext, 'graph' | 'pinned'>): Promise<void> {
  const left = await pinned(() =>
    [...groupBy(listSentBatches(), ({ taskId }) => taskId)].map(([taskId, [first]]) => ({
      taskId,
      key: first ? keyOf(first) : '',
    })),
  );
  for (const { taskId, key } of left) {
    const work = oneAtATime(key, () => pinned(() => finishWork(taskId)));
    work?.catch((failure: unknown) => log.warn('Answers that were paid for could not all be stored', failure));
  }
}
