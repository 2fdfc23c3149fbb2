import { useEffect, useRef } from 'react';
import type { TypedChapter } from '../../../shared/types/sections/section';

/** As much typing as a crash or a power cut may cost. */
const KEPT_AFTER_MS = 5000;

/**
 * Hands what is typed into a chapter to the main process every few seconds. It stays there until `forget`, which is for
 * typing that was saved or given up: an editor that goes without it has failed. An editor that `resumes` what was left
 * there takes it over, so that it can be given up with the window too.
 */
export function useKeptTyping(chapterId: string, resumes: boolean, typed: () => TypedChapter | null) {
  const latestTyping = useRef(typed);
  useEffect(() => {
    latestTyping.current = typed;
  });
  const timer = useRef<number | undefined>(undefined);
  useEffect(() => () => window.clearTimeout(timer.current), []);

  // The next key tries again, and the typing itself is still on the page.
  const keep = (now: TypedChapter | null) => taleweft.section.keepTyped(chapterId, now).catch(console.error);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as the editor opens
  useEffect(() => {
    if (resumes) void keep(latestTyping.current());
  }, []);
  return {
    /** To be called after every key. */
    note(): void {
      timer.current ??= window.setTimeout(() => {
        timer.current = undefined;
        void keep(latestTyping.current());
      }, KEPT_AFTER_MS);
    },
    forget(): void {
      window.clearTimeout(timer.current);
      timer.current = undefined;
      void keep(null);
    },
  };
}
