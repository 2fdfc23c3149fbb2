import { beginningOf } from '../../../shared/common/codePoints';
import type { IngestionCandidate } from '../../../shared/types/ingestion/candidate';
import { isDocumentNonCanonical } from '../../db/queries/facts/documents';
import { getRun } from '../../db/queries/ingestion/ingestionRuns';

/** What a reading's facts are worth: they enter canon, stand beside it as proposals, or go onto variants. */

export const INGEST_LABEL_MAX = 40;

/** What a text is worth by who wrote it. Empty for a hand that nobody declared. */
export function dispositionForHand(hand: string, canonDefaultOff?: boolean): '' | 'canon' | 'proposal' | 'variant' {
  if (hand === 'author') return canonDefaultOff === true ? 'proposal' : 'canon';
  if (hand === 'third_party' || hand === 'ai') return 'proposal';
  return hand === 'variant' ? 'variant' : '';
}

export const nonCanonicalForHand = (hand: string): boolean => hand === 'variant';

/** What a finding is worth: as its run was opened, whatever the rules have become since. */
export function resolveIngestDisposition({
  runId,
  documentId,
}: Pick<IngestionCandidate, 'runId' | 'documentId'>): string {
  return (runId && getRun(runId)?.disposition) || (isDocumentNonCanonical(documentId) ? 'variant' : 'canon');
}

/** Whether a text is the author's own, also where it waits for her review. */
export const isAuthorsOwn = (source: Pick<IngestionCandidate, 'runId' | 'documentId'>): boolean =>
  dispositionIsCanon(resolveIngestDisposition(source)) ||
  (source.runId !== null && getRun(source.runId)?.hand === 'author');

export const dispositionIsCanon = (disposition: string): boolean => disposition === 'canon';

/** A proposal only fills gaps. */
export const dispositionMayOverwriteCanon = (disposition: string): boolean => disposition !== 'proposal';

/**
 * What another world's versions of people are told by, as in "Mara (The Salt Road)". Never empty and without brackets, since a variant's
 * name is read back from its last pair of them.
 */
export function ingestVariantLabel(title: string, documentId: string): string {
  const plain = title.replace(/[()\s]+/g, ' ').trim();
  return beginningOf(plain, INGEST_LABEL_MAX).trim() || `source ${documentId.slice(0, 8)}`.trim();
}
