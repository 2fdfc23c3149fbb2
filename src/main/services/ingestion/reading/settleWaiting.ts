import { groupBy } from '../../../../shared/common/groupBy';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { inTransaction } from '../../../db/database';
import {
  listCandidatesByDocument,
  listDocumentsWaiting,
  markCandidatePromoted,
  updateCandidateStatus,
} from '../../../db/queries/ingestion/candidates';
import { type ChangedNames, underNames } from '../chapters/changedNames';
import { namesBefore } from './earlierNames';
import { openEarlierRulings } from './earlierRulings';

function bearsOneOf(names: ChangedNames, { title, payload, fieldProvenance }: IngestionCandidate): boolean {
  const told = JSON.stringify([title, payload, fieldProvenance]);
  return underNames(names, told) !== told;
}

/**
 * Once the author has given somebody the name that a new draft has for them, most of what waits of that draft is what she
 * has ruled on already.
 */
export function settleWaiting(): void {
  const renamed = listDocumentsWaiting()
    .map((documentId) => ({ documentId, names: namesBefore(documentId) }))
    .filter(({ names }) => names.size > 0);
  inTransaction(() => {
    for (const { documentId, names } of renamed) {
      // What she has put back for another look waits for other reasons.
      const waiting = listCandidatesByDocument(documentId).filter(
        (one) => one.status === 'pending' && bearsOneOf(names, one),
      );
      for (const [runId, ofRun] of groupBy(waiting, (one) => one.runId)) {
        const rulingOn = openEarlierRulings({ documentId, runId });
        for (const one of ofRun) {
          const { ruling } = rulingOn({ ...one, fields: one.fieldProvenance });
          if (ruling) updateCandidateStatus(one.id, ruling.status);
          if (ruling?.promotedAt) markCandidatePromoted(one.id);
        }
      }
    }
  });
}
