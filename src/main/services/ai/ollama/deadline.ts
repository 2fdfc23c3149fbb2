export interface Deadline {
  /** For the request: aborts when the time is up or the caller cancels. */
  signal: AbortSignal;
  /** Tells a time-out from a cancel, which look the same to the request. */
  expired(): boolean;
  /** Starts the time again. */
  extend(): void;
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
  const timer = setTimeout(() => {
    expired = true;
    abort();
  }, limitMs);
  if (outer?.aborted) abort();
  outer?.addEventListener('abort', abort);
  try {
    return await job({ signal: controller.signal, expired: () => expired, extend: () => void timer.refresh() });
  } finally {
    clearTimeout(timer);
    outer?.removeEventListener('abort', abort);
  }
}
