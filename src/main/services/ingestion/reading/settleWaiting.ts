import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import {
  listCandidatesByDocument,
  listDocumentsWaiting,
  markCandidatePromoted,
  updateCandidateStatus,
} from '../../../db/queries/ingestion/candidates';
import { planThenWrite } from '../../tasks/readInSlices';
import { type ChangedNames, underNames } from '../chapters/changedNames';
import { namesBefore } from './earlierNames';
import { openEarlierRulings } from './earlierRulings';

function bearsOneOf(names: ChangedNames, { title, payload, fieldProvenance }: IngestionCandidate): boolean {
  const told = JSON.stringify([title, payload, fieldProvenance]);
  return underNames(names, told) !== told;
}

type Settled = Pick<IngestionCandidate, 'id' | 'status' | 'promotedAt'>;

function* findSettled(): Steps<Settled[]> {
  const settled: Settled[] = [];
  for (const documentId of listDocumentsWaiting()) {
    const names = yield* namesBefore(documentId);
    if (names.size === 0) continue;
    // What she has put back for another look waits for other reasons.
    const waiting = listCandidatesByDocument(documentId).filter(
      (one) => one.status === 'pending' && bearsOneOf(names, one),
    );
    for (const [runId, ofRun] of groupBy(waiting, (one) => one.runId)) {
      const rulingOn = yield* openEarlierRulings({ documentId, runId });
      for (const one of ofRun) {
        const { ruling } = yield* rulingOn({ ...one, fields: one.fieldProvenance });
        if (ruling) settled.push({ id: one.id, status: ruling.status, promotedAt: ruling.promotedAt });
      }
    }
  }
  return settled;
}

/**
 * Once the author has given somebody the name that a new draft has for them, most of what waits of that draft is what she
 * has ruled on already.
 */
export const settleWaiting = (): Promise<void> =>
  planThenWrite(findSettled, (settled) => {
    for (const { id, status, promotedAt } of settled) {
      updateCandidateStatus(id, status);
      if (promotedAt) markCandidatePromoted(id);
    }
  });
