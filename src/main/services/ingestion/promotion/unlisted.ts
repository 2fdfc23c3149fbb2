import { asText, isOneOf } from '../../../../shared/common/unknownValues';
import { vocabToken } from '../../../../shared/records/kinship';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { FactValue } from '../../../../shared/types/ingestion/promotion';
import { LOCATION_TYPES } from '../../../../shared/types/records/records';
import { genderExists, pronounSetExists } from '../../../db/queries/records/vocabularies';
import { storedRowOf } from '../findings/recordFields';
import type { PromotedSubject } from './adapter';

/** Fields that take only the words of a list. */
const LISTED: Record<string, Record<string, (word: string) => boolean>> = {
  character: {
    gender: (word) => genderExists(vocabToken(word)),
    pronouns: (word) => pronounSetExists(vocabToken(word)),
  },
  location: { locationType: (word) => isOneOf(LOCATION_TYPES, word) },
};

/**
 * What a candidate says of such a field in other words, as a gender that isn't in the list. The record shows nothing of it until she has
 * chosen one.
 */
export function listUnlisted(
  { payload }: IngestionCandidate,
  { subjectKind, subjectRef }: PromotedSubject,
): FactValue[] {
  const row = storedRowOf(subjectKind, subjectRef);
  return Object.entries(LISTED[subjectKind] ?? {}).flatMap(([field, isListed]) => {
    const value = asText(payload[field]).trim();
    const isLost = value !== '' && !isListed(value) && !isListed(asText(row?.[field]));
    return isLost ? [{ subjectKind, subjectRef, field, value }] : [];
  });
}
