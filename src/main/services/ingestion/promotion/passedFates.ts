import { asText, isEmptyValue } from '../../../../shared/common/unknownValues';
import { isCatalogued } from '../../../../shared/facts/bibleFields';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { ProposedConflict } from '../../../../shared/types/ingestion/promotion';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { getChunk } from '../../../db/queries/ingestion/ingestionChunks';
import { getBook } from '../../../db/queries/sections/books';
import { resolveChapterAt } from '../../../db/queries/sections/chapterSpans';
import { getChapter } from '../../../db/queries/sections/chapters';
import { isNoted } from '../findings/corrections';
import { isSameValue, lastChunkFor, MOVING_FIELDS } from '../findings/itemMerge';

/** A beginning that she has revised, or has read again, brings nobody back to life who dies in a later chapter. */

type StoryPlace = [book: number, chapter: number];

/** Null where no book shows the passage, as that of a draft that was replaced. */
function placeInStory(chunkId: string | null | undefined): StoryPlace | null {
  const chunk = getChunk(chunkId);
  // The first passage of a text begins above the heading of its first chapter.
  const chapterAt = (place: number) => chunk && resolveChapterAt(chunk.documentId, place);
  const chapter = chunk && getChapter(chapterAt(chunk.charStart) ?? chapterAt(chunk.charEnd - 1) ?? '');
  const book = chapter && getBook(chapter.bookId);
  return book && chapter.number > 0 ? [book.number, chapter.number] : null;
}

const isLater = ([book, chapter]: StoryPlace, [otherBook, otherChapter]: StoryPlace): boolean =>
  book === otherBook ? chapter > otherChapter : book > otherBook;

/** Leaves out what a candidate tells of somebody's fate where the bible cites a later chapter for that, and says what differs. */
export function withoutPassedFates(candidate: IngestionCandidate): {
  candidate: IngestionCandidate;
  toldLater: ProposedConflict[];
} {
  const { candidateType, title, payload, fieldProvenance, sourceChunkId } = candidate;
  const typed = fieldProvenance.filter(isNoted).map(({ field }) => field);
  const told = MOVING_FIELDS.filter((field) => !isEmptyValue(payload[field]) && !typed.includes(field));
  if (told.length === 0 || !isCatalogued(candidateType)) return { candidate, toldLater: [] };
  const subjectRef = asText(payload.name) || title;
  const passed = listFactsForSubject(candidateType, subjectRef).filter(({ field, evidence }) => {
    const here = told.includes(field) && placeInStory(lastChunkFor(field, fieldProvenance) ?? sourceChunkId);
    return evidence.some(({ chunkId }) => {
      const place = here && placeInStory(chunkId);
      return place && isLater(place, here);
    });
  });
  const isLeft = (field: string): boolean => !passed.some((fact) => fact.field === field);
  return {
    candidate: {
      ...candidate,
      payload: Object.fromEntries(Object.entries(payload).filter(([field]) => isLeft(field))),
      fieldProvenance: fieldProvenance.filter(({ field }) => isLeft(field)),
    },
    toldLater: passed
      .map(({ field, assertedValue }) => ({
        subjectKind: candidateType,
        subjectRef,
        field,
        canonValue: assertedValue,
        proposedValue: asText(payload[field]),
      }))
      .filter(({ canonValue, proposedValue }) => !isSameValue(canonValue, proposedValue)),
  };
}
