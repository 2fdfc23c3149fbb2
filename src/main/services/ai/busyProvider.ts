import { setTimeout as wait } from 'node:timers/promises';
import { valueAt } from '../../../shared/common/unknownValues';
import { mayPass } from './batchPolling';

/** Between the tries, unless the provider names a time of its own. */
const PAUSES_MS = [500, 2000];
/** The author is better told than left waiting longer than this. */
const LONGEST_PAUSE_MS = 60_000;

/**
 * Asks a single question, and again where the provider was too busy to take it. One whose answer is late or was lost on
 * the way is never repeated: it may have been answered, and each answer is billed.
 */
export async function askUntilTaken<T>(ask: () => Promise<T>, [ownPause, ...laterPauses] = PAUSES_MS): Promise<T> {
  try {
    return await ask();
  } catch (failure) {
    // Only a failure that the provider has sent comes with headers.
    const headers = valueAt(failure, 'headers');
    const isTurnedAway = headers instanceof Headers && headers.get('x-should-retry') !== 'false' && mayPass(failure);
    if (!isTurnedAway || ownPause === undefined) throw failure;
    const pause = Number(headers.get('retry-after')) * 1000 || ownPause;
    if (pause > LONGEST_PAUSE_MS) throw failure;
    await wait(pause);
    return askUntilTaken(ask, laterPauses);
  }
}
