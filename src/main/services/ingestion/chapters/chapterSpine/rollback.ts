import { isDeepStrictEqual } from 'node:util';
import type { BookRecord, ChapterRecord } from '../../../../../shared/types/sections/book';
import { inTransaction } from '../../../../db/database';
import { setChapterStarts } from '../../../../db/queries/facts/documents';
import { updateBook } from '../../../../db/queries/sections/books';
import {
  countChaptersBySource,
  countChaptersWithoutBook,
  deleteBareBooks,
  deleteBareChapters,
  idsBranchedFrom,
  idsReferredTo,
  isComparableTime,
  listBooksAdoptedSince,
  listBooksMadeSince,
  listChaptersDetectedSince,
  listTextsOf,
} from '../../../../db/queries/sections/detectedChapters';
import { holdsAuthorsWords } from './persist';
import { listSpans } from './readChapters';

type NamedChapter = Pick<ChapterRecord, 'id' | 'number' | 'title'>;
type NamedBook = Pick<BookRecord, 'id' | 'title'>;

interface RollbackTargets {
  chaptersTargeted: NamedChapter[];
  /** Detected since then too, but they hold the author's words, or scenes, a conversation or a variant hang on them. */
  chaptersKept: NamedChapter[];
  booksTargeted: NamedBook[];
  /** Left without a chapter, but other records belong to them. */
  booksKept: NamedBook[];
  booksTitleRestored: { id: string; from: string; to: string }[];
}

export interface ChapterRollback extends RollbackTargets {
  since: string;
  dryRun: boolean;
  chaptersDeleted: number;
  booksRemoved: number;
  /** The chapters outside the target, by their source. */
  survivorsBefore: Record<string, number>;
  survivorsAfter: Record<string, number>;
  survivorsHeld: boolean;
  detectedRemaining: number;
  orphanChapters: number;
}

const idsOf = (rows: readonly { id: string }[]): string[] => rows.map(({ id }) => id);
const namedChapter = ({ id, number, title }: ChapterRecord): NamedChapter => ({ id, number, title });

/** What a rollback takes back, and what it leaves because other work hangs on it. */
function findTargets(since: string): RollbackTargets {
  const chaptersInUse = idsReferredTo('chapters', 'cut_chapters');
  const originals = idsBranchedFrom();
  const holdsWork = (chapter: ChapterRecord): boolean =>
    holdsAuthorsWords(chapter) || chaptersInUse.has(chapter.id) || originals.has(chapter.id);
  const detectedChapters = listChaptersDetectedSince(since);
  const chaptersTargeted = detectedChapters.filter((chapter) => !holdsWork(chapter)).map(namedChapter);

  const booksInUse = idsReferredTo('books', 'chapters');
  const emptiedBooks = listBooksMadeSince(since, idsOf(chaptersTargeted)).map(({ id, title }) => ({ id, title }));
  return {
    chaptersTargeted,
    chaptersKept: detectedChapters.filter(holdsWork).map(namedChapter),
    booksTargeted: emptiedBooks.filter(({ id }) => !booksInUse.has(id)),
    booksKept: emptiedBooks.filter(({ id }) => booksInUse.has(id)),
    booksTitleRestored: listBooksAdoptedSince(since).map(({ id, title, titleBeforeDetect }) => ({
      id,
      from: title,
      to: titleBeforeDetect || title,
    })),
  };
}

/** Deletes the chapters and books, gives back the titles, and counts what is left. */
function takeBack({ chaptersTargeted, booksTargeted, booksTitleRestored }: RollbackTargets) {
  for (const { id, to } of booksTitleRestored) updateBook(id, { title: to, titleBeforeDetect: null });
  const texts = listTextsOf(idsOf(chaptersTargeted));
  const chaptersDeleted = deleteBareChapters(idsOf(chaptersTargeted));
  // The next detection finds again what was taken back. To it, a start that it has handed over is one that she deleted.
  for (const text of texts)
    setChapterStarts(
      text,
      listSpans(text).flatMap(({ charStart }) => charStart ?? []),
    );
  return {
    chaptersDeleted,
    booksRemoved: deleteBareBooks(idsOf(booksTargeted)),
    survivorsAfter: countChaptersBySource(),
    orphanChapters: countChaptersWithoutBook(),
  };
}

/** Takes back what detection has made since a time, all of it or nothing. */
export function rollbackChapterSpine(since: string, { dryRun = false }: { dryRun?: boolean } = {}): ChapterRollback {
  if (!isComparableTime(since)) throw new Error(`"${since}" is not a time. Write it like 2026-07-17 12:00:00.`);
  return inTransaction(() => {
    const targets = findTargets(since);
    const survivorsBefore = countChaptersBySource(idsOf(targets.chaptersTargeted));
    const outcome = dryRun
      ? { chaptersDeleted: 0, booksRemoved: 0, survivorsAfter: survivorsBefore, orphanChapters: 0 }
      : takeBack(targets);
    return {
      since,
      dryRun,
      ...targets,
      survivorsBefore,
      ...outcome,
      survivorsHeld: isDeepStrictEqual(survivorsBefore, outcome.survivorsAfter),
      detectedRemaining: countChaptersBySource().detected ?? 0,
    };
  });
}
