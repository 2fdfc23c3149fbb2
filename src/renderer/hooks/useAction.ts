import { useRef, useState } from 'react';
import { isProviderRefusal, runOutcomeBanner, unwrapIpcMessage } from '../../shared/ai/runOutcome';
import { createSerialQueue } from '../../shared/common/serialQueue';
import { heardWhenDone } from '../components/shared/status/say';

export interface Action<Args extends unknown[]> {
  /** Answers whether it worked. */
  run(...args: Args): Promise<boolean>;
  busy: boolean;
  failure: string | null;
  /** The failure is that no AI may or can run: nothing was sent, and nothing broke. */
  refused: boolean;
  setFailure(sentence: string | null): void;
}

/** How a failure is put: a verb gives "Export failed: …" or "Export stopped — …"; a function makes its own sentence. */
type Wording = string | ((sentence: string) => string);

function sentenceOf(problem: unknown, wording?: Wording): string {
  if (typeof wording === 'string') return runOutcomeBanner(wording, problem);
  const sentence = unwrapIpcMessage(problem);
  return (wording?.(sentence) ?? sentence) || 'That did not work.';
}

/**
 * The same action on many rows, each with a busy state and a failure of its own: `actionOf(row.id).run(row)`. A second
 * press on a row that is busy does nothing, and one on another row runs beside it.
 */
export function useRowAction<Args extends unknown[]>(
  act: (...args: Args) => Promise<unknown>,
  wording?: Wording,
): (rowId: string) => Action<Args> {
  // Two presses can come before the page is drawn again.
  const running = useRef(new Set<string>());
  const [rows, setRows] = useState<ReadonlyMap<string, { busy: boolean; failure: string | null }>>(new Map());

  return (rowId) => {
    function setFailure(failure: string | null): void {
      const busy = running.current.has(rowId);
      setRows((last) => new Map(last).set(rowId, { busy, failure }));
    }

    async function run(...args: Args): Promise<boolean> {
      if (running.current.has(rowId)) return false;
      running.current.add(rowId);
      setFailure(null);
      let sentence: string | null = null;
      try {
        await heardWhenDone(() => act(...args));
      } catch (problem) {
        sentence = sentenceOf(problem, wording);
      }
      running.current.delete(rowId);
      setFailure(sentence);
      return sentence === null;
    }

    const { busy = false, failure = null } = rows.get(rowId) ?? {};
    return { run, busy, failure, refused: isProviderRefusal(failure), setFailure };
  };
}

/** What happens once: a second press while the first is under way does nothing. */
export const useAction = <Args extends unknown[]>(
  act: (...args: Args) => Promise<unknown>,
  wording?: Wording,
): Action<Args> => useRowAction(act, wording)('');

/**
 * What the author sets off in quick succession: every press counts, and each waits for the one before it. By then the
 * page may show less than what is stored, so `act` reads anew what it builds on. It is busy while anything runs.
 */
export function useActionsInTurn<Args extends unknown[]>(
  act: (...args: Args) => Promise<unknown>,
  wording?: Wording,
): Action<Args> {
  const [inTurn] = useState(createSerialQueue);
  const [pending, setPending] = useState(0);
  const [failure, setFailure] = useState<string | null>(null);

  async function run(...args: Args): Promise<boolean> {
    setPending((count) => count + 1);
    setFailure(null);
    try {
      await inTurn(() => heardWhenDone(() => act(...args)));
      return true;
    } catch (problem) {
      setFailure(sentenceOf(problem, wording));
      return false;
    } finally {
      setPending((count) => count - 1);
    }
  }

  return { run, busy: pending > 0, failure, refused: isProviderRefusal(failure), setFailure };
}
