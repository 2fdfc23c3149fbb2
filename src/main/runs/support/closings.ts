import { CLOSINGS, type Closing } from '../kit/closings';

/** For a run that prints every check: its last line names the failed ones by their numbers. */
export const FAILED_NUMBERS: Partial<Closing> = {
  failed: ({ name, failed, count, labels }) =>
    `${name}_FAIL ${failed}/${count} — ${labels.map((label) => label.split(' ')[0]).join(' | ')}`,
};

/** For one that prints nothing until its end. */
export const FAILURES_AT_END: Partial<Closing> = {
  ...CLOSINGS.summary,
  passed: ({ name, count, summary }) => `${name}_OK ${count} (${summary})`,
  failed: ({ name, failed, labels }) => [...labels.map((label) => `  ✗ ${label}`), `${name}_FAIL ${failed}`].join('\n'),
  failedOnStderr: true,
};
