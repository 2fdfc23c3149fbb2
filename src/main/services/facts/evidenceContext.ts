import { sliceByCodepoint } from '../../../shared/common/codePoints';
import { isCitation } from '../../../shared/facts/evidence';
import { indexFor } from '../../../shared/facts/quotes/documentIndex';
import { expandToReadingWindow } from '../../../shared/facts/quotes/readingWindow';
import { titleWithDraft } from '../../../shared/ingestion/draftWords';
import type { EvidenceContext } from '../../../shared/types/facts/citation';
import { getDocument } from '../../db/queries/facts/documents';
import { getFactEvidence } from '../../db/queries/facts/factEvidence';

const DEFAULT_CONTEXT_WINDOW = 240;

/**
 * Shows a citation inside its text, with at least `window` code points around it. The stored quote is compared with
 * the text each time: a citation that no longer holds is shown as the claim it was, with the reason.
 */
export function resolveEvidenceContext(evidenceId: string, window = DEFAULT_CONTEXT_WINDOW): EvidenceContext {
  const evidence = getFactEvidence(evidenceId);
  const document = evidence?.documentId ? getDocument(evidence.documentId) : null;
  const unresolved = (unresolvedReason: string): EvidenceContext => ({
    evidenceId,
    documentId: evidence?.documentId ?? null,
    documentTitle: document && titleWithDraft(document),
    locator: evidence?.locator ?? 'chunk',
    charStart: evidence?.charStart ?? null,
    charEnd: evidence?.charEnd ?? null,
    before: '',
    quote: evidence?.quote ?? '',
    after: '',
    resolved: false,
    unresolvedReason,
  });

  if (!evidence) return unresolved('No such citation.');
  if (!isCitation(evidence.locator)) {
    return unresolved(
      'Not a citation: this records the passage the tool was reading when it reasoned, not a quotation supporting the claim.',
    );
  }
  if (!evidence.documentId) return unresolved('This citation records no source document.');
  if (!document) {
    return unresolved('The source document is no longer in the database — it may have been pruned.');
  }
  const { charStart, charEnd } = evidence;
  if (charStart === null || charEnd === null) {
    return unresolved('This citation records no span into the document.');
  }
  const text = indexFor(document.id, document.content).content;
  if (charStart < 0 || charEnd > text.length || charStart > charEnd) {
    return unresolved('The recorded span falls outside the document — its content has changed.');
  }
  if (sliceByCodepoint(text, charStart, charEnd) !== evidence.quote) {
    return unresolved(
      'The document text at this span no longer matches the cited passage — the source has changed since this fact was recorded.',
    );
  }
  const { contextStart, contextEnd } = expandToReadingWindow(document.id, document.content, charStart, charEnd, window);
  return {
    ...unresolved(''),
    before: sliceByCodepoint(text, contextStart, charStart),
    after: sliceByCodepoint(text, charEnd, contextEnd),
    resolved: true,
  };
}
