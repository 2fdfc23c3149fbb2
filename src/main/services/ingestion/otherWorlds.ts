import type { CataloguedKind } from '../../../shared/facts/bibleFields';
import type { IngestionCandidate } from '../../../shared/types/ingestion/candidate';
import {
  getDocumentTitle,
  latestDraftOf,
  listDocumentHeads,
  listEarlierDrafts,
} from '../../db/queries/facts/documents';
import { storedRowOf } from './findings/recordFields';
import { ingestVariantLabel, resolveIngestDisposition } from './ingestDisposition';

/** Of which world a text tells, and what of the bible stems from others alone. */

export type Source = Pick<IngestionCandidate, 'runId' | 'documentId'>;

/** Has set the canon of a record since it was made, as long as she hasn't. */
export const CREATED = 'promotion:create';

export const worldLabelOf = (documentId: string | null): string =>
  ingestVariantLabel(getDocumentTitle(documentId), documentId ?? '');

/** Which of some drafts came first never changes, and a promotion asks for each name. */
const firstOf = new Map<string, string | undefined>();

/** The first draft of a text. A world is called after it, as a later one may have another file name. */
export function firstDraftOf(documentId: string | null): string | null {
  const latest = documentId && latestDraftOf(documentId);
  const earlier = listEarlierDrafts(latest);
  if (earlier.length === 0) return documentId;
  const drafts = [latest, ...earlier];
  const key = [documentId, ...drafts].join();
  if (!firstOf.has(key)) {
    const texts = listDocumentHeads().filter(({ id }) => drafts.includes(id));
    const world = texts.find(({ id }) => id === documentId)?.nonCanonical;
    firstOf.set(key, texts.findLast(({ nonCanonical }) => nonCanonical === world)?.id);
  }
  return firstOf.get(key) ?? documentId;
}

/** The label of the other world that a text tells; null for the world of her books. */
export const worldOf = (source: Source): string | null =>
  resolveIngestDisposition(source) === 'variant' ? worldLabelOf(firstDraftOf(source.documentId)) : null;

/** Whether others have told of a record, and she has neither told of it nor ruled on it. */
export function isUnruled(kind: CataloguedKind, ref: string): boolean {
  const row = storedRowOf(kind, ref);
  return row?.inCanon === false && row.canonSetBy === CREATED;
}
