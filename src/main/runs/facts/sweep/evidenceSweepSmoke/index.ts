/*
 * Runs the checks of the evidence sweeps one after another in a single series file and answers the
 * number that selfCheck settles on. The order is part of the checks, since later groups expect
 * exact counts of rows.
 */
import { CLOSINGS } from '../../../kit/closings';
import { expectationsOf } from '../../../kit/expectations';
import { type SelfCheckOptions, selfCheck } from '../../../kit/selfCheck';
import { withSeriesFile } from '../../../kit/series';
import { checkElidedClaims, checkWholeClaims } from './chunkSweep';
import { seedProse } from './fixture';
import { checkBareFacts, checkFreshEvidence, checkOlderTables, checkPendingCitations } from './locators';
import { checkResweep } from './resweep';

const OPTIONS: SelfCheckOptions = {
  name: 'EVIDENCE_SWEEP',
  banner:
    'EVIDENCE_SWEEP smoke — reclassify, never overwrite; and stop calling an unplaceable quote a citation (30-04)',
  closing: {
    ...CLOSINGS.counts,
    escaped: {
      // The failure that escaped is not yet in the count, so with 0 failed checks the line reports
      // 1.
      line: (failure, { name, passed, failed }) =>
        `  ✗ FIXTURE FAILURE — ${failure}\n${name} ${passed} ${failed + 1} — FAILURES ABOVE (the fixture itself could not be read)`,
    },
  },
};

/** Each group works on the rows that the earlier ones left. */
export const runEvidenceSweepSmoke = (): Promise<number> =>
  selfCheck(OPTIONS, (recorder) =>
    withSeriesFile(async (dbPath) => {
      const expectations = expectationsOf(recorder);
      seedProse();
      // Drops both evidence tables and leaves them empty, so it has to come before any claim is
      // seeded.
      checkOlderTables(expectations);
      checkPendingCitations(expectations);
      checkWholeClaims(expectations);
      checkElidedClaims(expectations);
      checkFreshEvidence(expectations);
      checkBareFacts(expectations);
      // Comes last because its expected numbers include the pending rows of the groups before.
      await checkResweep(expectations, dbPath);
    }),
  );
