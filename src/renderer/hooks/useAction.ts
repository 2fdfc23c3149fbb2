import { useRef, useState } from 'react';
import { unwrapIpcMessage } from '../../shared/runOutcome';

export interface Action<Args extends unknown[]> {
  /** Answers whether it worked. A second press while the first is under way does nothing. */
  run(...args: Args): Promise<boolean>;
  busy: boolean;
  failure: string | null;
  setFailure(sentence: string | null): void;
}

/**
 * Something the author sets off: busy while it runs, and a sentence when it didn't work, put together by `describe`
 * from what the main process said.
 */
export function useAction<Args extends unknown[]>(
  act: (...args: Args) => Promise<unknown>,
  describe = (sentence: string): string => sentence,
): Action<Args> {
  const running = useRef(false);
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);

  async function run(...args: Args): Promise<boolean> {
    if (running.current) return false;
    running.current = true;
    setBusy(true);
    setFailure(null);
    try {
      await act(...args);
      return true;
    } catch (problem) {
      setFailure(describe(unwrapIpcMessage(problem)));
      return false;
    } finally {
      running.current = false;
      setBusy(false);
    }
  }

  return { run, busy, failure, setFailure };
}
