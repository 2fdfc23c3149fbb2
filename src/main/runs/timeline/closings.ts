/*
 * Words the end of a counted smoke run: a tally, then a marker line ending in OK or FAIL with its
 * count. An escaped error has no tally, only the FAIL marker and its message.
 */
import { messageOf } from '../../../shared/common/unknownValues';
import { type Closing, type Outcome, withList } from '../kit/closings';

const counts = ({ name, passed, failed }: Outcome): string => `\n${name} smoke — ${passed} passed, ${failed} failed`;

export const COUNTED_CLOSING: Closing = {
  passed: (outcome) => `${counts(outcome)}\n${outcome.name}_SMOKE_OK ${outcome.passed}`,
  failed: (outcome) => withList(`${counts(outcome)}\n${outcome.name}_SMOKE_FAIL ${outcome.failed}`, outcome.labels),
  escaped: { line: (failure, { name }) => `${name}_SMOKE_FAIL ${messageOf(failure)}` },
};
