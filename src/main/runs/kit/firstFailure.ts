import { isDeepStrictEqual as same } from 'node:util';
import { messageOf } from '../../../shared/common/unknownValues';
import { must, type SelfCheckOptions } from './selfCheck';

/** For a run that stops at the first thing that is wrong, and whose job answers the figures of its last line. */
export function untilFirstFailure(name: string) {
  const options: SelfCheckOptions = {
    name,
    closing: {
      passed: ({ summary }) => `${name}_OK ${summary}`,
      escaped: { line: (failure) => `${name}_FAIL ${messageOf(failure)}`, onStderr: true },
    },
  };
  const expect = (what: string, found: unknown, wanted: unknown): void =>
    must(
      same(found, wanted),
      `${name} assertion failed: ${what}: expected ${JSON.stringify(wanted)}, found ${JSON.stringify(found)}`,
    );
  return { options, expect };
}
