import { valueAt } from '../../../shared/common/unknownValues';
import { abortError } from './laneProgress';

const POLL_INTERVAL_MS = 5000;
/** After so many failures in a row the wait stops doubling: a little over five minutes. */
const MOST_DOUBLINGS = 6;
/** No provider lets a batch run longer. */
const LONGEST_OUTAGE_MS = 48 * 60 * 60_000;
/** A cancel is a courtesy on the way out, and must not hold the author up. */
export const CANCEL_TIMEOUT_MS = 5000;

let pollIntervalMs = POLL_INTERVAL_MS;

/** Lets a check against a stand-in poll faster, until it passes null. */
export function setPollIntervalForGates(milliseconds: number | null): void {
  pollIntervalMs = milliseconds ?? POLL_INTERVAL_MS;
}

export interface PollOptions {
  signal?: AbortSignal;
  /** The provider's own word for the state, after each poll. */
  onPoll?: (state: string) => void;
  /** A read failed and will be tried again. */
  onRetry?: (failure: unknown) => void;
}

/** Stops waiting at a cancel. The work itself never gets the signal: it may concern a batch that is being billed. */
function untilCancelled<T>(work: () => Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  return new Promise((resolve, reject) => {
    const cancel = () => reject(abortError('cancelled'));
    if (signal?.aborted) return cancel();
    signal?.addEventListener('abort', cancel);
    void work()
      .then(resolve, reject)
      .finally(() => signal?.removeEventListener('abort', cancel));
  });
}

/** Rejects at a cancel, and leaves no timer behind. */
export async function pause(milliseconds: number, signal: AbortSignal | undefined): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const wait = () =>
    new Promise((resolve) => {
      timer = setTimeout(resolve, milliseconds);
    });
  await untilCancelled(wait, signal).finally(() => clearTimeout(timer));
}

/** A minute between two tries at what only the author can mend. */
export const pauseLonger = (signal: AbortSignal | undefined): Promise<void> => pause(pollIntervalMs * 12, signal);

/** No answer, half an answer, or a provider that is busy or broken. Any other status is a no. */
export function mayPass(failure: unknown): boolean {
  const status = valueAt(failure, 'status');
  return typeof status !== 'number' || status === 408 || status === 429 || status >= 500;
}

/** A batch goes on and is billed whether or not we can reach it, so a read about one outlasts what may pass. */
export async function readPatiently<T>(request: () => Promise<T>, { signal, onRetry }: PollOptions): Promise<T> {
  const deadline = Date.now() + LONGEST_OUTAGE_MS;
  for (let failures = 1; ; failures += 1) {
    try {
      return await untilCancelled(request, signal);
    } catch (failure) {
      if (signal?.aborted) throw abortError('cancelled');
      if (!mayPass(failure) || Date.now() > deadline) throw failure;
      onRetry?.(failure);
    }
    await pause(pollIntervalMs * 2 ** Math.min(failures, MOST_DOUBLINGS), signal);
  }
}

/** Waits for the next poll, then reads. */
export async function pollOnce<T>(request: () => Promise<T>, options: PollOptions): Promise<T> {
  await pause(pollIntervalMs, options.signal);
  return readPatiently(request, options);
}
