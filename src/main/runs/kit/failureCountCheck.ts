import { messageOf } from '../../../shared/common/unknownValues';
import { type Closing, stackOf } from './closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from './selfCheck';

interface Options extends Pick<SelfCheckOptions, 'name' | 'banner'> {
  /** What follows the name in the last line of a run that failed. */
  failedAs?: string;
}

/** A self-check whose exit code is the number of its failures. */
export async function failureCountCheck(
  { failedAs = '_OK FAIL', ...options }: Options,
  job: (recorder: Recorder) => unknown,
): Promise<number> {
  let failures = 0;
  const closing: Closing = {
    passed: ({ name }) => `\n${name}_OK PASS failures=0`,
    failed({ name, failed, labels }) {
      failures = failed;
      return `\n${name}${failedAs} failures=${failed}\n  failed: ${labels.join(' · ')}`;
    },
    escaped: {
      line: (failure, { name }) => `\n${name}_FAIL: ${messageOf(failure)}\n${stackOf(failure)}`,
      label: 'unexpected exception',
      onStderr: true,
    },
  };
  await selfCheck({ ...options, closing }, job);
  return failures;
}
