import { locateQuote } from '../../../../../shared/facts/quotes/quoteLocator';
import type { QuoteSpan } from '../../../../../shared/types/facts/citation';
import type { StoredDocument } from '../../../../../shared/types/ingestion/document';
import type { ChapterRecord } from '../../../../../shared/types/sections/book';
import { listQuotations, moveQuotations, type Quotation } from '../../../../db/queries/facts/movedQuotations';
import { listChunkSpans } from '../../../../db/queries/ingestion/ingestionChunks';
import { changedNamesBetween, underNames } from '../changedNames';
import type { FoundChapter } from './readChapters';

/** A chapter as it stood in the draft before, and as the new one has it. */
export interface RevisedChapter {
  before: ChapterRecord;
  now: FoundChapter;
}

/** The same quotation in the passage of the text that holds its words. */
function createPlacer(documentId: string) {
  const passages = listChunkSpans(documentId);
  return (from: Quotation, found: QuoteSpan) => {
    const passage = passages.find(({ charStart, charEnd }) => charStart <= found.charStart && found.charEnd <= charEnd);
    return { from, to: { ...from, ...found, documentId, chunkId: passage?.id ?? null } };
  };
}

/**
 * Has what is quoted from revised chapters quote the new draft, or the facts would have no place in the book any more. What
 * the chapter doesn't say now, or says twice, stays with the old text. It may call somebody by another name.
 */
export function carryQuotations(
  { id: documentId, content }: StoredDocument,
  chapters: readonly RevisedChapter[],
): void {
  const texts = new Set(chapters.flatMap(({ before }) => before.documentId ?? []));
  const place = createPlacer(documentId);
  const moves = listQuotations([...texts]).flatMap((from) => {
    const chapter = chapters.find(
      ({ before }) =>
        before.documentId === from.documentId &&
        (before.charStart ?? 0) <= from.charStart &&
        from.charStart < (before.charEnd ?? 0),
    );
    const rules = { confine: true, refuseAmbiguous: true };
    if (!chapter) return [];
    const locate = (quote: string) => locateQuote(documentId, content, quote, chapter.now, rules);
    const found =
      locate(from.quote) ?? locate(underNames(changedNamesBetween(from.documentId, documentId), from.quote));
    return found ? place(from, found) : [];
  });
  moveQuotations(moves);
}

/** Words that a draft had lost may come back in a later one, and what is quoted from them with them. */
export function bringBackQuotations(
  { id: documentId, content }: StoredDocument,
  earlierDrafts: readonly string[],
): void {
  const place = createPlacer(documentId);
  const moves = listQuotations(earlierDrafts).flatMap((from) => {
    const found = locateQuote(documentId, content, from.quote, null, { refuseAmbiguous: true });
    return found ? place(from, found) : [];
  });
  moveQuotations(moves);
}
