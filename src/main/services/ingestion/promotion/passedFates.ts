import { asText, isEmptyValue } from '../../../../shared/common/unknownValues';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { getChunk } from '../../../db/queries/ingestion/ingestionChunks';
import { getBook } from '../../../db/queries/sections/books';
import { resolveChapterAt } from '../../../db/queries/sections/chapterSpans';
import { getChapter } from '../../../db/queries/sections/chapters';
import { isNoted } from '../findings/corrections';
import { lastChunkFor, MOVING_FIELDS } from '../findings/itemMerge';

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

/** The candidate without what it tells of somebody's fate, where the bible cites a later chapter for that. */
export function withoutPassedFates(candidate: IngestionCandidate): IngestionCandidate {
  const { candidateType, title, payload, fieldProvenance, sourceChunkId } = candidate;
  const typed = fieldProvenance.filter(isNoted).map(({ field }) => field);
  const told = MOVING_FIELDS.filter((field) => !isEmptyValue(payload[field]) && !typed.includes(field));
  if (told.length === 0) return candidate;
  const facts = listFactsForSubject(candidateType, asText(payload.name) || title);
  const passed = told.filter((field) => {
    const fact = facts.find((one) => one.field === field);
    const here = fact && placeInStory(lastChunkFor(field, fieldProvenance) ?? sourceChunkId);
    const places = here ? fact.evidence.map(({ chunkId }) => placeInStory(chunkId)) : [];
    return places.some((place) => here && place && isLater(place, here));
  });
  if (passed.length === 0) return candidate;
  return {
    ...candidate,
    payload: Object.fromEntries(Object.entries(payload).filter(([field]) => !passed.includes(field))),
    fieldProvenance: fieldProvenance.filter(({ field }) => !passed.includes(field)),
  };
}
