/*
 * Runs the groups of the review queue smoke under one recorder, inside the series and graph that
 * withSeriesAndGraph opens. The groups are awaited one after another, since they share the fixture
 * and its queue: the promotion group leaves a reviewed `greatestFear` row and a queued `fatalFlaw`
 * row, and the reviewing group looks both up.
 */
import { CLOSINGS, stackOf } from '../../../kit/closings';
import { type SelfCheckOptions, selfCheck } from '../../../kit/selfCheck';
import { withSeriesAndGraph } from '../../kit';
import { storeFixture } from './fixture';
import { checkFreshClaims } from './freshClaims';
import { checkPromotionRules } from './promotionRules';
import { runRescanAssertions } from './rescan';
import { runRescanTransportAssertions } from './rescanTransport';
import { checkReviewing } from './reviewing';
import { checkVerdicts } from './verdicts';

const OPTIONS: SelfCheckOptions = {
  name: 'REVIEW_QUEUE',
  banner: 'REVIEW_QUEUE smoke — the fresh path, the promotion rules, and the queue (30-05)',
  closing: {
    ...CLOSINGS.counts,
    escaped: {
      // Shows the failure with no more than the first six lines of its stack.
      line: (failure) => [`  ✗ FIXTURE FAILURE — ${failure}`, ...stackOf(failure).split('\n').slice(0, 6)].join('\n'),
      label: 'fixture failure',
    },
  },
};

/** What becomes of a quote that the book doesn't hold. Each group works on the rows that the earlier ones left. */
export const runReviewQueueSmoke = (): Promise<number> =>
  selfCheck(OPTIONS, (recorder) =>
    withSeriesAndGraph(async (graph) => {
      const fixture = storeFixture(graph);
      checkFreshClaims(recorder, fixture);
      await checkPromotionRules(recorder, fixture);
      await checkReviewing(recorder, fixture);
      await checkVerdicts(recorder);
      await runRescanAssertions(recorder, fixture);
      await runRescanTransportAssertions(recorder);
    }),
  );
