import { groupBy } from '../../../../../shared/common/groupBy';
import type { Steps } from '../../../../../shared/common/steps';
import { familyRoot } from '../../../../../shared/sections/sectionLineage';
import type { ChapterRecord } from '../../../../../shared/types/sections/book';
import { familiesIn, outlineOf, placedRelativeIn } from '../../../../db/queries/sections/spine';
import { findAlike, pairChapters } from '../pairChapters';
import { countShared } from '../sharedSentences';
import {
  type FoundChapter,
  readStored,
  readWrittenHere,
  type StoredChapter,
  type StoredText,
  type WrittenChapter,
} from './readChapters';

/** What the chapters of a text are in the book that has it, or has an earlier draft of it. */
export interface Handover {
  bookId: string;
  /** In the order of the text. What the author has deleted is not among them. */
  found: FoundChapter[];
  pairs: Map<FoundChapter, StoredChapter>;
  /** What the book shows of the draft before, and the text has no longer. */
  missing: ChapterRecord[];
  /** Of those, what has gone into another chapter of the text. Of a mere part of the book, nobody can tell. */
  joined: { row: ChapterRecord; rootId: string; into: FoundChapter }[];
  /** More is missing than there is: the text is a part of the book. */
  isPart: boolean;
  isReordered: boolean;
}

/** The same text again. Only what no earlier detection has found is new: the rest was deleted, or went to a later draft. */
export function* handOverAgain(documentId: string, found: readonly FoundChapter[]): Steps<Handover | null> {
  const { chapters, isNew } = yield* readStored(documentId);
  const [first] = chapters;
  if (!first) return null;
  const storedAt = new Map(chapters.map((chapter) => [chapter.row.charStart, { ...chapter, titleIsHers: true }]));
  const pairs = new Map(
    found.flatMap((chapter) => {
      const stored = storedAt.get(chapter.charStart);
      return stored ? [[chapter, stored] as const] : [];
    }),
  );
  const { bookId } = first.row;
  const placedFor = placedRelativeIn(outlineOf(bookId));
  // A chapter that stands beside the book stays there.
  const concerned = found.filter((chapter) => {
    const stored = pairs.get(chapter);
    return stored ? placedFor(stored.row.id) : isNew(chapter.charStart);
  });
  return { bookId, found: concerned, pairs, missing: [], joined: [], isPart: false, isReordered: false };
}

/**
 * A chapter may have been written anew here, and have come back with the draft: then it has her words, and none of those
 * of the text that it once was found in.
 */
function pairRewritten(bookId: string, texts: WrittenChapter[], left: StoredChapter[], found: FoundChapter[]) {
  const rows = new Map(outlineOf(bookId).map((row) => [row.id, row]));
  const rootOf = (id: string): string => familyRoot(rows, id).rootId;
  const written = texts.flatMap((text) => {
    const chapter = left.find(({ row }) => rootOf(row.id) === rootOf(text.id));
    return chapter ? [{ ...text, titles: [], chapter }] : [];
  });
  const byChapter = new Map(Array.from(pairChapters(written, found), ([each, { chapter }]) => [chapter, each]));
  return Array.from(byChapter, ([chapter, each]) => [each, chapter] as const);
}

/** For each text, whether its chapters come in another order than they did. */
const tellsOtherwise = (found: readonly FoundChapter[], pairs: Handover['pairs']): boolean => {
  const told = found.flatMap((chapter) => pairs.get(chapter)?.row ?? []);
  return [...groupBy(told, ({ documentId }) => documentId).values()].some((rows) =>
    rows.some((row, at) => (row.charStart ?? 0) < (rows[at - 1]?.charStart ?? 0)),
  );
};

/** A new draft. Null when the book of the earlier ones has none of its chapters. */
export function* handOverDraft(
  documentId: string,
  found: readonly FoundChapter[],
  drafts: readonly string[],
): Steps<Handover | null> {
  const texts: StoredText[] = [];
  for (const id of [documentId, ...drafts]) texts.push(yield* readStored(id));
  const all = texts.flatMap(({ chapters }) => chapters);
  const ofBooks = [...groupBy(all, ({ row }) => row.bookId).values()];
  const stored = ofBooks.reduce((most, some) => (some.length > most.length ? some : most), []);
  const bookId = stored[0]?.row.bookId;
  if (bookId === undefined) return null;

  const pairs = pairChapters(stored, found);
  const paired = new Set(pairs.values());
  const left = stored.filter((chapter) => !paired.has(chapter));
  const unknown = found.filter((chapter) => !pairs.has(chapter));
  const written = readWrittenHere(bookId);
  for (const [chapter, rewritten] of pairRewritten(bookId, written, left, unknown)) pairs.set(chapter, rewritten);
  if (pairs.size === 0) return null;

  const outline = outlineOf(bookId);
  const isPlaced = placedRelativeIn(outline);
  const { rootOf } = familiesIn(outline);
  const shown = stored.filter(({ row, isCurrent }) => isCurrent && isPlaced(row.id));
  const kept = new Set(pairs.values());
  const unpaired = shown.filter((chapter) => !kept.has(chapter));
  const missing = unpaired.map(({ row }) => row);
  const isPart = missing.length * 2 > shown.length;
  const joined = (isPart ? [] : unpaired).flatMap(({ row, sentences }) => {
    const into = found.find((chapter) => countShared(sentences, chapter.sentences) * 2 > sentences.size);
    return into ? { row, rootId: rootOf(row.id), into } : [];
  });
  const deleted = texts.flatMap((text) => text.deleted);
  const staysDeleted = (chapter: FoundChapter): boolean =>
    !pairs.has(chapter) && !findAlike(chapter, written) && !!findAlike(chapter, deleted);
  return {
    bookId,
    found: found.filter((chapter) => !staysDeleted(chapter)),
    pairs,
    missing,
    joined,
    isPart,
    isReordered: tellsOtherwise(found, pairs),
  };
}
