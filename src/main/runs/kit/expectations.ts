import { isDeepStrictEqual } from 'node:util';
import { messageOf } from '../../../shared/common/unknownValues';
import type { Recorder } from './selfCheck';

/** Assertions that show what they found when they fail. */
export const expectationsOf = ({ ok }: Recorder) => ({
  ok,
  equal: (label: string, found: unknown, expected: unknown): void =>
    ok(label, isDeepStrictEqual(found, expected), found),
  /** The job throws, and its message holds the words. */
  refuses(label: string, job: () => unknown, words: string): void {
    try {
      job();
      ok(label, false, 'no throw');
    } catch (failure) {
      ok(label, messageOf(failure).includes(words), messageOf(failure));
    }
  },
});

export type Expectations = ReturnType<typeof expectationsOf>;
