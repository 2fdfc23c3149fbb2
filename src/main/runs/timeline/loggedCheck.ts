import { messageOf } from '../../../shared/common/unknownValues';
import type { AssembledTimeline } from '../../../shared/types/timelineModel';
import { createLogger } from '../../services/app/logger';
import { withEmptySeries } from '../kit/series';

/** Runs `job` on an empty series up to the first thing wrong, and logs the counts of the timeline that it answers. */
export async function loggedCheck(name: string, loggerName: string, job: () => AssembledTimeline): Promise<0 | 1> {
  const log = createLogger(loggerName);
  try {
    const { events, audit } = await withEmptySeries(job);
    log.info(`${name}_OK ${events.length} ${audit.danglingParticipants.length}`);
    return 0;
  } catch (failure) {
    log.error(`${name}_FAIL ${messageOf(failure)}`);
    return 1;
  }
}
