export interface Deadline {
  /** For the request: aborts when the time is up or the caller cancels. */
  signal: AbortSignal;
  /** Tells a time-out from a cancel, which look the same to the request. */
  expired(): boolean;
  /** Starts the time again, or another one just this once. */
  extend(onceMs?: number): void;
  /** The time that is running, or was up. */
  readonly runningMs: number;
}

/** Runs a request under a time limit and the caller's signal, and lets go of both however it ends. */
export async function withDeadline<T>(
  limitMs: number,
  outer: AbortSignal | undefined,
  job: (deadline: Deadline) => Promise<T>,
): Promise<T> {
  const controller = new AbortController();
  const abort = () => controller.abort();
  let expired = false;
  let timer: NodeJS.Timeout | undefined;
  const deadline = {
    signal: controller.signal,
    expired: () => expired,
    runningMs: limitMs,
    extend(onceMs = limitMs) {
      clearTimeout(timer);
      deadline.runningMs = onceMs;
      timer = setTimeout(() => {
        expired = true;
        abort();
      }, onceMs);
    },
  };
  deadline.extend();
  if (outer?.aborted) abort();
  outer?.addEventListener('abort', abort);
  try {
    return await job(deadline);
  } finally {
    clearTimeout(timer);
    outer?.removeEventListener('abort', abort);
  }
}
