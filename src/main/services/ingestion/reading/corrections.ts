import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import {
  deleteCandidates,
  getCandidate,
  insertCandidate,
  listCandidatesByDocument,
} from '../../../db/queries/ingestion/candidates';
import { identityKey, unionFieldProvenance } from './itemMerge';

export const isCorrected = ({ fieldProvenance }: Pick<IngestionCandidate, 'fieldProvenance'>): boolean =>
  fieldProvenance.some(({ correctedFrom }) => correctedFrom !== undefined);

/** What was found anew, with all that she had put in the place of what was found before, or added to it. */
function underHers(found: IngestionCandidate, hers: IngestionCandidate): IngestionCandidate {
  const { payload, fieldProvenance, qualityGrade, relevanceGrade } = hers;
  const asFound = new Set(
    fieldProvenance.flatMap(({ field, correctedFrom }) => (correctedFrom === undefined ? field : [])),
  );
  const corrections = fieldProvenance.filter(({ field }) => !asFound.has(field));
  const own = [...Object.keys(payload), ...corrections.map(({ field }) => field)].filter(
    (field) => !asFound.has(field),
  );
  const fields = found.fieldProvenance.map((entry) =>
    own.includes(entry.field) ? { ...entry, correctedFrom: found.payload[entry.field] } : entry,
  );
  return {
    ...found,
    payload: { ...found.payload, ...Object.fromEntries(own.map((field) => [field, payload[field]])) },
    fieldProvenance: unionFieldProvenance([{ fields }, { fields: corrections }]),
    qualityGrade,
    relevanceGrade,
  };
}

/**
 * A new reading withdraws what waits from the one before. What the author has typed about it must not go with that: the
 * answer, called once the new findings are stored, puts it into them. Where nothing of the kind was found again, hers stays.
 */
export function holdCorrections(documentId: string): (runId?: string) => void {
  const isWaiting = ({ status }: IngestionCandidate): boolean => status === 'pending';
  const corrected = listCandidatesByDocument(documentId).filter((one) => isWaiting(one) && isCorrected(one));
  return (runId) => {
    const withdrawn = corrected.filter(({ id }) => !getCandidate(id));
    if (withdrawn.length === 0) return;
    const found = new Map(
      listCandidatesByDocument(documentId)
        .filter((one) => isWaiting(one) && one.runId === (runId ?? null))
        .map((one) => [identityKey(one), one]),
    );
    for (const hers of withdrawn) {
      const again = found.get(identityKey(hers));
      found.delete(identityKey(hers));
      if (again) deleteCandidates([again.id]);
      insertCandidate(again ? underHers(again, hers) : hers, hers.id);
    }
  };
}
