import type { BookRecord, ChapterRecord } from '../../shared/types/book';
import { createBook, listBooks } from '../db/queries/books';
import { createChapter, listChapters } from '../db/queries/chapters';

/** The series' first book; one called after the series when there is none. */
export function ensureBook(seriesName: string): BookRecord {
  const [first] = listBooks().sort((a, b) => a.number - b.number);
  return first ?? createBook({ number: 1, title: seriesName.trim() || 'Book 1' });
}

export interface NextChapter {
  bookId?: string;
  number?: number;
  title: string;
  synopsis: string;
}

export function createNextChapter({ bookId, number, title, synopsis }: NextChapter, seriesName: string): ChapterRecord {
  const book = bookId ?? ensureBook(seriesName).id;
  const next = number ?? (listChapters(book).at(-1)?.number ?? 0) + 1;
  return createChapter({ bookId: book, number: next, title, synopsis });
}
