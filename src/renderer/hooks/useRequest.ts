import { useCallback, useEffect, useState } from 'react';
import { unwrapIpcMessage } from '../../shared/ai/runOutcome';
import { createSerialQueue } from '../../shared/common/serialQueue';

type Key = readonly unknown[];

export interface Request<T> {
  /** Null until the first answer, and again as soon as it is asked about something else. */
  data: T | null;
  /** The sentence of the last reading when it failed; the data before it stay. */
  failure: string | null;
  loading: boolean;
  reload(): void;
}

const isSame = (a: Key, b: Key): boolean => a.length === b.length && a.every((part, at) => Object.is(part, b[at]));

/**
 * Reads from the main process when the component appears and whenever a key changes; only the newest answer counts.
 * `of` says what the answer is about, so that nothing of one record ever shows under another; a change in `rereadKey`
 * only reads once more. One reading is under way at a time and only the newest waits for it: a held arrow key or quick
 * typing doesn't pile up work in the main process.
 */
export function useRequest<T>(ask: () => Promise<T>, of: Key, rereadKey: Key = []): Request<T> {
  const [inTurn] = useState(createSerialQueue);
  const [reloads, setReloads] = useState(0);
  const key = [...of, ...rereadKey, reloads];
  const [answer, setAnswer] = useState<{ key: Key; of: Key; data: T | null; failure: string | null }>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names what its request depends on
  useEffect(() => {
    let isNewest = true;
    void inTurn(async () => {
      if (!isNewest) return;
      try {
        const data = await ask();
        if (isNewest) setAnswer({ key, of, data, failure: null });
      } catch (problem) {
        const failure = unwrapIpcMessage(problem) || 'This could not be read.';
        if (isNewest) setAnswer((last) => ({ key, of, data: last && isSame(last.of, of) ? last.data : null, failure }));
      }
    });
    return () => {
      isNewest = false;
    };
  }, [...key]);

  const current = answer && isSame(answer.of, of) ? answer : null;
  return {
    data: current?.data ?? null,
    failure: current?.failure ?? null,
    loading: !answer || !isSame(answer.key, key),
    reload: useCallback(() => setReloads((times) => times + 1), []),
  };
}
