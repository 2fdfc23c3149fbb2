import type { EvidenceLocator } from '../../../shared/types/facts/bible';
import { insertDocumentIfNew } from '../../db/queries/facts/documents';

/** A document of a run, and its passages as a fact cites them. */
export interface CitedText {
  id: string;
  /** The first place of a quote that the text holds. */
  cite(quote: string, locator?: EvidenceLocator): Passage;
  /** A passage that is cited for nothing: what a tool was reading. */
  behind(charStart: number, charEnd: number): Passage;
}

type Passage = { documentId: string; quote: string; charStart: number; charEnd: number; locator: EvidenceLocator };

export function storeText(title: string, content: string, contentHash: string): CitedText {
  const codepointLength = [...content].length;
  const { id } = insertDocumentIfNew({
    title,
    kind: 'file',
    content,
    contentHash,
    byteSize: Buffer.byteLength(content),
    codepointLength,
  });
  return {
    id,
    cite(quote, locator = 'exact') {
      const place = content.indexOf(quote);
      if (place < 0) throw new Error(`The text "${title}" doesn't hold "${quote}".`);
      const charStart = [...content.slice(0, place)].length;
      return { documentId: id, quote, charStart, charEnd: charStart + [...quote].length, locator };
    },
    behind: (charStart, charEnd) => ({ documentId: id, quote: '', charStart, charEnd, locator: 'context' }),
  };
}
