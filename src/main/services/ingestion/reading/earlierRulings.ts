import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { ExtractedItem, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import type { CandidateStatus } from '../../../../shared/types/ingestion/ingestion';
import { listDecided } from '../../../db/queries/ingestion/candidates';
import { resolveIngestDisposition } from '../ingestDisposition';
import { underCurrentNames } from '../promotion/currentNames';
import { isSamePayload, mergePayloads } from './itemMerge';

const REFUSALS: readonly CandidateStatus[] = ['rejected', 'likely-unrelated'];

const quotesOf = (fields: readonly FieldProvenanceEntry[] = []): string[] =>
  fields.map(({ field, quote = '' }) => `${field} ${skeletonText(quote)}`);

const isRefused = ({ status }: IngestionCandidate): boolean => REFUSALS.includes(status);

/**
 * What the author has made of the same finding before, and needn't be asked again. A refusal stands, also after a rename.
 * What the bible has already, in these words and on these quotations, brings nothing new, even if a draft has lost some
 * of them with a chapter. Of two values that she has approved, the bible has the later one.
 */
export function earlierRulingOn(
  { candidateType, title, payload, fields }: ExtractedItem,
  source: Pick<IngestionCandidate, 'runId' | 'documentId'>,
): Pick<IngestionCandidate, 'status' | 'promotedAt'> | null {
  const decided = listDecided(candidateType, title);
  if (decided.some(isRefused)) {
    const found = underCurrentNames({ candidateType, title, payload }).payload;
    const same = decided.find((one) => isSamePayload(underCurrentNames(one).payload, found));
    if (same && isRefused(same)) return same;
  }
  const disposition = resolveIngestDisposition(source);
  const promoted = decided.filter((one) => one.promotedAt !== null && resolveIngestDisposition(one) === disposition);
  const [last] = promoted;
  if (!last) return null;
  const held = mergePayloads(promoted.map((one) => one.payload)).payload;
  const withFound = mergePayloads([held, payload]);
  const quoted = new Set(promoted.flatMap(({ fieldProvenance }) => quotesOf(fieldProvenance)));
  const isKnown =
    withFound.conflicts.length === 0 &&
    isSamePayload(withFound.payload, held) &&
    quotesOf(fields).every((quote) => quoted.has(quote));
  return isKnown ? last : null;
}
