import { sliceByCodepoint } from '../../../../shared/common/codePoints';
import { getDocument } from '../../../db/queries/facts/documents';

interface Span {
  documentId?: string | null;
  charStart?: number | null;
  charEnd?: number | null;
}

/** What its document holds where a citation points; empty without both offsets. */
export function citedWords({ documentId, charStart, charEnd }: Span): string {
  if (!documentId || typeof charStart !== 'number' || typeof charEnd !== 'number') return '';
  return sliceByCodepoint(getDocument(documentId)?.content ?? '', charStart, charEnd);
}

export const slicesBack = (citation: Span & { quote: string }): boolean =>
  citation.quote !== '' && citedWords(citation) === citation.quote;

/** A stored quote has the document's line breaks, a claimed one has none. */
export const onOneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();
