import type { CandidateStatus } from '../../../shared/types/ingestion/ingestion';
import { currentDatabasePath, runInSeriesContext } from '../../db/database';
import { deleteCandidatesByStatus, updateCandidateStatusBulk } from '../../db/queries/ingestion/candidates';
import { letOthersWork } from '../tasks/inSlices';

/** A ruling on 100,000 candidates takes a second. None depends on another, so they are written some at a time. */

const AT_ONCE = 2_500;

/** Gives all these candidates one status. Answers how many there were. */
export const ruleOnCandidates = (ids: readonly string[], status: CandidateStatus): Promise<number> =>
  runInSeriesContext(currentDatabasePath(), async () => {
    let count = 0;
    for (let from = 0; from < ids.length; from += AT_ONCE) {
      if (from > 0) await letOthersWork();
      count += updateCandidateStatusBulk(ids.slice(from, from + AT_ONCE), status);
    }
    return count;
  });

/** Deletes what the reading found unrelated to the book. Answers how many there were. */
export const pruneUnrelated = (): Promise<number> =>
  runInSeriesContext(currentDatabasePath(), async () => {
    for (let deleted = 0; ; await letOthersWork()) {
      const count = deleteCandidatesByStatus('likely-unrelated', AT_ONCE);
      deleted += count;
      if (count < AT_ONCE) return deleted;
    }
  });
