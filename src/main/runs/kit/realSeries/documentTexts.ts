import { type IndexedText, indexCodePoints, sliceByCodepoint } from '../../../../shared/common/codePoints';
import type { FactEvidence } from '../../../../shared/types/facts/facts';
import { getDocument } from '../../../db/queries/facts/documents';

type Citation = Pick<FactEvidence, 'documentId' | 'quote' | 'charStart' | 'charEnd'>;

export interface DocumentTexts {
  /** Null for a document that is gone. */
  contentOf(documentId: string): string | null;
  /** Whether the document says the quote at exactly that span. */
  bearsOut(citation: Citation): boolean;
}

/** Reads each document of the series in force once. */
export function openDocumentTexts(): DocumentTexts {
  const texts = new Map<string, IndexedText | null>();
  function textOf(documentId: string): IndexedText | null {
    if (!texts.has(documentId)) {
      const content = getDocument(documentId)?.content;
      texts.set(documentId, typeof content === 'string' ? indexCodePoints(content) : null);
    }
    return texts.get(documentId) ?? null;
  }
  return {
    contentOf: (documentId) => textOf(documentId)?.text ?? null,
    bearsOut({ documentId, quote, charStart, charEnd }) {
      const text = documentId && textOf(documentId);
      return !!text && charStart !== null && charEnd !== null && sliceByCodepoint(text, charStart, charEnd) === quote;
    },
  };
}
