import type { BookRecord, ChapterRecord, NextChapter } from '../../../shared/types/sections/book';
import { inTransaction } from '../../db/database';
import { createBook, listBooks } from '../../db/queries/sections/books';
import { createChapter } from '../../db/queries/sections/chapters';
import { nextNumberIn } from '../../db/queries/sections/spine';

/** The series' first book; one called after the series when there is none. */
export function ensureBook(seriesName: string): BookRecord {
  const [firstBook] = listBooks().sort((a, b) => a.number - b.number);
  return firstBook ?? createBook({ number: 1, title: seriesName.trim() || 'Book 1' });
}

export const createNextBook = (title: string): BookRecord =>
  createBook({ number: Math.max(0, ...listBooks().map(({ number }) => number)) + 1, title });

export function createNextChapter({ bookId, number, title, synopsis }: NextChapter, seriesName: string): ChapterRecord {
  return inTransaction(() => {
    const targetBookId = bookId ?? ensureBook(seriesName).id;
    return createChapter({ bookId: targetBookId, number: number ?? nextNumberIn(targetBookId), title, synopsis });
  });
}
