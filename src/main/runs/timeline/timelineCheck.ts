import type { AssembledTimeline } from '../../../shared/types/timeline/timelineModel';
import { loggedCheck } from '../kit/loggedCheck';
import { withEmptySeries } from '../kit/series';

/** Runs `job` on an empty series, and ends with the counts of the timeline that it answers. */
export const timelineCheck = (name: string, loggerName: string, job: () => AssembledTimeline): Promise<0 | 1> =>
  loggedCheck(name, loggerName, async () => {
    const { events, audit } = await withEmptySeries(job);
    return [events.length, audit.danglingParticipants.length];
  });
