import { useRef, useState } from 'react';
import { unwrapIpcMessage } from '../../shared/ai/runOutcome';
import { createSerialQueue } from '../../shared/common/serialQueue';

export interface Action<Args extends unknown[]> {
  /** Answers whether it worked. */
  run(...args: Args): Promise<boolean>;
  busy: boolean;
  failure: string | null;
  setFailure(sentence: string | null): void;
}

/**
 * What the author sets off in quick succession: every press counts, and each waits for the one before it. By then the
 * page may show less than what is stored, so `act` reads anew what it builds on. It is busy while anything runs, and
 * has a sentence when something didn't work, put together by `describe` from what the main process said.
 */
export function useActionsInTurn<Args extends unknown[]>(
  act: (...args: Args) => Promise<unknown>,
  describe = (sentence: string): string => sentence,
): Action<Args> {
  const [inTurn] = useState(createSerialQueue);
  const [pending, setPending] = useState(0);
  const [failure, setFailure] = useState<string | null>(null);

  async function run(...args: Args): Promise<boolean> {
    setPending((count) => count + 1);
    setFailure(null);
    try {
      await inTurn(() => act(...args));
      return true;
    } catch (problem) {
      setFailure(describe(unwrapIpcMessage(problem)));
      return false;
    } finally {
      setPending((count) => count - 1);
    }
  }

  return { run, busy: pending > 0, failure, setFailure };
}

/** The same for what happens once: a second press while the first is under way does nothing. */
export function useAction<Args extends unknown[]>(
  act: (...args: Args) => Promise<unknown>,
  describe?: (sentence: string) => string,
): Action<Args> {
  const running = useRef(false);
  const action = useActionsInTurn(act, describe);

  async function run(...args: Args): Promise<boolean> {
    if (running.current) return false;
    running.current = true;
    const worked = await action.run(...args);
    running.current = false;
    return worked;
  }

  return { ...action, run };
}
