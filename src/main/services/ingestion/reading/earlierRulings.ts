import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { ExtractedItem, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import type { CandidateStatus } from '../../../../shared/types/ingestion/ingestion';
import { listDecided } from '../../../db/queries/ingestion/candidates';
import { resolveIngestDisposition } from '../ingestDisposition';
import { isSamePayload } from './itemMerge';

const REFUSALS: readonly CandidateStatus[] = ['rejected', 'likely-unrelated'];

const quotesOf = (fields: readonly FieldProvenanceEntry[] = []): string[] =>
  fields.map(({ field, quote = '' }) => `${field}${skeletonText(quote)}`);

/**
 * What the author has made of the same finding before, and needn't be asked again. A refusal stands. What the bible has
 * already, in these words and on these quotations, brings nothing new, unless she has ruled on something else under that
 * title since.
 */
export function earlierRulingOn(
  { candidateType, title, payload, fields }: ExtractedItem,
  source: Pick<IngestionCandidate, 'runId' | 'documentId'>,
): Pick<IngestionCandidate, 'status' | 'promotedAt'> | null {
  const decided = listDecided(candidateType, title);
  const same = decided.find((one) => isSamePayload(one.payload, payload));
  if (!same || REFUSALS.includes(same.status)) return same ?? null;
  const known = new Set(quotesOf(same.fieldProvenance));
  const isKnown =
    same === decided[0] &&
    same.promotedAt !== null &&
    quotesOf(fields).every((quote) => known.has(quote)) &&
    resolveIngestDisposition(same) === resolveIngestDisposition(source);
  return isKnown ? same : null;
}
