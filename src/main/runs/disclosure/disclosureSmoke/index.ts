import { CLOSINGS, COMMON_CLOSING } from '../../kit/closings';
import { type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withSeriesFile } from '../../kit/series';
import { checkAnchoring } from './anchoring';
import { checkExposureAudit } from './exposure';
import { checkReadingOrders } from './readingOrders';
import { checkSeveralBooks } from './severalBooks';
import { checkGraphAsOf, checkTimelineAsOf } from './storyAsOf';
import { checkSubjectAsOf } from './subjectAsOf';
import { checkTwoReadings } from './twoReadings';

const RUN: SelfCheckOptions = {
  name: 'DISCLOSURE',
  banner: 'DISCLOSURE smoke — the disclosure model (38-02)',
  closing: { ...CLOSINGS.ownLine, passed: COMMON_CLOSING.passed },
};

/** Who learns what, and where in the telling. The sections share one series; each plants the books that it needs. */
export const runDisclosureSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withSeriesFile(async () => {
      await checkAnchoring(recorder);
      const cutoff = checkSubjectAsOf(recorder);
      checkTimelineAsOf(cutoff, recorder);
      checkGraphAsOf(cutoff, recorder);
      checkExposureAudit(recorder);
      checkTwoReadings(recorder);
      checkReadingOrders(recorder);
      checkSeveralBooks(recorder);
    }),
  );
