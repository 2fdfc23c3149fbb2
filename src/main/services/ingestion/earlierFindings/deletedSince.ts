import { isHistoryKind } from '../../../../shared/types/facts/history';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { type FactField, listFieldsQuoting } from '../../../db/queries/facts/factEvidence';
import { subjectExistsCheck } from '../../../db/queries/facts/subjectRows';
import { deletedNoteOf } from '../../history/setAside';

/** Whether a subject is still there, or was deleted before this moment. Of a tie or a skill, nothing tells when it went. */
const wasDeletedBefore = (moment: string, { subjectKind, subjectRef }: FactField): boolean =>
  isHistoryKind(subjectKind) && (deletedNoteOf(subjectKind, subjectRef)?.savedAt ?? '') < moment;

/**
 * Whether a subject that the bible lacks is one that she has deleted since she approved it: the facts of a record outlive it.
 * What she has approved since then and not promoted yet brings it back.
 */
export function isDeletedSince(approvals: readonly IngestionCandidate[]): boolean {
  const factFields = listFieldsQuoting(approvals.map(({ id }) => id));
  const exists = subjectExistsCheck();
  const isGone = factFields.some(({ subjectKind, subjectRef }) => !exists(subjectKind, subjectRef));
  const comesBack = ({ promotedAt, updatedAt }: IngestionCandidate): boolean =>
    !promotedAt && factFields.every((one) => wasDeletedBefore(updatedAt, one));
  return isGone && !approvals.some(comesBack);
}
