import { groupBy } from '../../../../shared/common/groupBy';
import { inTransaction } from '../../../db/database';
import { listDocumentHeads } from '../../../db/queries/facts/documents';
import {
  listCandidatesByDocument,
  markCandidatePromoted,
  updateCandidateStatus,
} from '../../../db/queries/ingestion/candidates';
import { namesBefore } from './earlierNames';
import { openEarlierRulings } from './earlierRulings';

/**
 * Once the author has given somebody the name that a new draft has for them, most of what waits of that draft is what she
 * has ruled on already.
 */
export function settleWaiting(): void {
  const renamed = listDocumentHeads().filter(({ id, replacedBy }) => replacedBy === null && namesBefore(id).size > 0);
  inTransaction(() => {
    for (const { id: documentId } of renamed) {
      const waiting = listCandidatesByDocument(documentId).filter(({ status }) => status === 'pending');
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
