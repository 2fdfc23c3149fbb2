import { useCallback, useEffect, useState } from 'react';
import { unwrapIpcMessage } from '../../shared/ai/runOutcome';

type Key = readonly unknown[];

export interface Request<T> {
  /** Null until the first answer, and again as soon as it is asked about something else. */
  data: T | null;
  /** The sentence of the last reading when it failed; the data before it stay. */
  failure: string | null;
  loading: boolean;
  reload(): void;
}

const same = (a: Key, b: Key): boolean => a.length === b.length && a.every((part, at) => Object.is(part, b[at]));

/**
 * Reads from the main process when the component appears and whenever a key changes; only the newest answer counts.
 * `of` says what the answer is about, so that nothing of one record ever shows under another; a change in `again`
 * only reads once more.
 */
export function useRequest<T>(ask: () => Promise<T>, of: Key, again: Key = []): Request<T> {
  const [reloads, setReloads] = useState(0);
  const key = [...of, ...again, reloads];
  const [answer, setAnswer] = useState<{ key: Key; of: Key; data: T | null; failure: string | null }>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names what its request depends on
  useEffect(() => {
    let newest = true;
    ask().then(
      (data) => newest && setAnswer({ key, of, data, failure: null }),
      (problem: unknown) =>
        newest &&
        setAnswer((last) => ({
          key,
          of,
          data: last && same(last.of, of) ? last.data : null,
          failure: unwrapIpcMessage(problem),
        })),
    );
    return () => {
      newest = false;
    };
  }, [...key]);

  const current = answer && same(answer.of, of) ? answer : null;
  return {
    data: current?.data ?? null,
    failure: current?.failure ?? null,
    loading: !answer || !same(answer.key, key),
    reload: useCallback(() => setReloads((times) => times + 1), []),
  };
}
