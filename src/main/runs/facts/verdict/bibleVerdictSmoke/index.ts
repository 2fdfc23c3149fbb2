/*
 * Runs the check groups of the verdict one after another as a single self-check, with one recorder
 * for all their expectations. Two verdicts travel between the groups: the one from checkFigures is
 * the baseline for three later groups, and the one from checkThreeReadings is the steadier side in
 * checkStrata.
 */
import { CLOSINGS } from '../../../kit/closings';
import { expectationsOf } from '../../../kit/expectations';
import { type SelfCheckOptions, selfCheck } from '../../../kit/selfCheck';
import { checkComparisons } from './comparisons';
import { checkFigures } from './figures';
import { checkReadingsWithoutFloor, checkStrata, checkThreeReadings } from './floors';
import { checkOlderSeries } from './olderSeries';

const OPTIONS: SelfCheckOptions = {
  name: 'VERDICT',
  closing: {
    ...CLOSINGS.summary,
    passed: ({ count }) =>
      `VERDICT_OK ${count} (citations re-sliced not trusted, context kept out of the citation count, attribution coverage reported, the diff refuses an incomparable pair by name, readonly handle proven)`,
    // The labels go first, one to a line, so that the tally is the last line printed.
    failed: ({ labels, failed, count }) =>
      [...labels.map((label) => `  ✗ ${label}`), `VERDICT_FAIL ${failed} of ${count}`].join('\n'),
    failedOnStderr: true,
  },
};

export const runVerdictSmoke = (): Promise<number> =>
  selfCheck(OPTIONS, async (recorder) => {
    const expectations = expectationsOf(recorder);
    const readOnce = await checkFigures(expectations);
    checkComparisons(expectations, readOnce);
    await checkOlderSeries(expectations, readOnce);
    const readThrice = await checkThreeReadings(expectations);
    await checkReadingsWithoutFloor(expectations, readOnce);
    await checkStrata(expectations, readThrice);
  });
