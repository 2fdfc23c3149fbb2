import { locateQuote } from '../../../../../shared/facts/quotes/quoteLocator';
import type { StoredDocument } from '../../../../../shared/types/ingestion/document';
import type { ChapterRecord } from '../../../../../shared/types/sections/book';
import { listQuotations, moveQuotations } from '../../../../db/queries/facts/movedQuotations';
import { listChunkSpans } from '../../../../db/queries/ingestion/ingestionChunks';
import type { FoundChapter } from './readChapters';

/** A chapter as it stood in the draft before, and as the new one has it. */
export interface RevisedChapter {
  before: ChapterRecord;
  now: FoundChapter;
}

/**
 * Has what is quoted from revised chapters quote the new draft, or the facts would have no place in the book any more. What
 * the chapter doesn't say now, or says twice, stays with the old text.
 */
export function carryQuotations(
  { id: documentId, content }: StoredDocument,
  chapters: readonly RevisedChapter[],
): void {
  const texts = new Set(chapters.flatMap(({ before }) => before.documentId ?? []));
  const passages = listChunkSpans(documentId);
  const moves = listQuotations([...texts]).flatMap((from) => {
    const chapter = chapters.find(
      ({ before }) =>
        before.documentId === from.documentId &&
        (before.charStart ?? 0) <= from.charStart &&
        from.charStart < (before.charEnd ?? 0),
    );
    const rules = { confine: true, refuseAmbiguous: true };
    const found = chapter && locateQuote(documentId, content, from.quote, chapter.now, rules);
    if (!found) return [];
    const passage = passages.find(({ charStart, charEnd }) => charStart <= found.charStart && found.charEnd <= charEnd);
    return { from, to: { ...from, ...found, documentId, chunkId: passage?.id ?? null } };
  });
  moveQuotations(moves);
}
