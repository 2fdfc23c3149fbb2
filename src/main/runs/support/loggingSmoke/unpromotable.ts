import { BLOCKED_STATUS } from '../../../../shared/types/ingestion/candidate';
import { getCandidate, insertCandidate, updateCandidateStatus } from '../../../db/queries/ingestion/candidates';
import { UNPROMOTABLE_TYPES } from '../../../services/ingestion/promotion';
import { thrownBy } from '../../kit/failures';
import type { Recorder } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';

/** A promotion that comes out short has to be able to say why, and to set aside what it can never write. */
export async function checkUnpromotable({ ok }: Recorder): Promise<void> {
  ok(
    '12b chapter states and dialogue have no place in the bible',
    UNPROMOTABLE_TYPES.includes('chapter_state') && UNPROMOTABLE_TYPES.includes('dialog'),
  );
  ok(
    '12c what is set aside is none of the author’s rulings',
    !['pending', 'approved', 'rejected'].includes(BLOCKED_STATUS),
  );
  await withEmptySeries(async () => {
    const id = insertCandidate({
      candidateType: 'dialog',
      status: 'approved',
      qualityGrade: 'high',
      relevanceGrade: 'high',
    });
    const refusal = await thrownBy(() => updateCandidateStatus(id, BLOCKED_STATUS));
    ok(`12e the database takes that status — ${refusal || 'it did'}`, refusal === '');
    ok('12f and keeps it', getCandidate(id)?.status === BLOCKED_STATUS);
  });
}
