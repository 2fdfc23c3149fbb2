import type { RescanOutcome, RescanPreview } from '../../../../shared/types/ai/lanes';
import { currentDatabasePath } from '../../../db/database';
import { collectRescanRequests } from '../../../db/queries/facts/citationReviewQueue';
import { resolveIngestProviderDetailed, unlockKeyOf } from '../../ai/apiKey';
import { failureMessage } from '../../app/failureMessage';
import { rescannerFor } from '../../lanes/ingestEngines';
import { oneAtATime } from '../../tasks/oneAtATime';
import { finishTask, startTask } from '../../tasks/taskRegistry';
import { type RescanRunInput, runCitationRescan } from '../citationRescanRun';

/** The re-scan as the author starts it: with the model that reads their notes, as a task that they can watch. */

/**
 * How many claims a re-scan would ask about. It only labels a button, so it asks nobody anything. It picks its claims as the run does, or
 * the two could disagree.
 */
export function previewCitationRescan(): RescanPreview {
  const { provider } = resolveIngestProviderDetailed();
  let model: string;
  try {
    model = rescannerFor(provider).model;
  } catch (failure) {
    return { provider, model: '', eligible: 0, alreadyScanned: 0, reason: failureMessage(failure) };
  }
  const eligible = collectRescanRequests({ notScannedBy: model }).length;
  return { provider, model, eligible, alreadyScanned: collectRescanRequests().length - eligible };
}

type RescanInput = Pick<RescanRunInput, 'asks' | 'book'>;

export async function runCitationRescanTask(input: RescanInput): Promise<RescanOutcome> {
  const rescan = oneAtATime(`rescan\0${currentDatabasePath()}`, () => rescanAsTask(input));
  if (!rescan) throw new Error('The passages are being read again already. Wait for that to end.');
  return rescan;
}

/** Runs the re-scan as a task that shows its progress and how many passages were found. */
async function rescanAsTask({ asks, book }: RescanInput): Promise<RescanOutcome> {
  const { provider } = resolveIngestProviderDetailed();
  await unlockKeyOf(provider);
  const rescanner = rescannerFor(provider);
  const { task, report } = startTask({
    kind: 'rescan',
    series: book?.title || 'unknown',
    title: `Re-scan citations with ${rescanner.model}`,
    cancellable: false,
  });
  try {
    const outcome = await runCitationRescan({ rescanner, asks, book, log: (line) => report('rescan', line) });
    const { reason, asked: sent, answered: read, placed, ambiguous } = outcome;
    const count = placed + ambiguous;
    if (reason === 'cancelled') finishTask(task.id, 'cancelled');
    else if (sent > 0 && read === 0) finishTask(task.id, 'failed', `${rescanner.model} answered for none of them.`);
    else finishTask(task.id, 'done', undefined, { count, noun: count === 1 ? 'passage' : 'passages' }, { read, sent });
    return outcome;
  } catch (failure) {
    finishTask(task.id, 'failed', failureMessage(failure));
    throw failure;
  }
}
