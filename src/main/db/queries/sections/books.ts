import { eq } from 'drizzle-orm';
import type { BookChanges, BookRecord, NewBook } from '../../../../shared/types/book';
import { getDatabase, schema } from '../../database';

const { books } = schema;

export const listBooks = (): BookRecord[] => getDatabase().select().from(books).all();

export const getBook = (id: string): BookRecord | null =>
  getDatabase().select().from(books).where(eq(books.id, id)).get() ?? null;

export const createBook = (book: NewBook): BookRecord => getDatabase().insert(books).values(book).returning().get();

export function updateBook(id: string, changes: BookChanges): BookRecord | null {
  const updated = { ...changes, updatedAt: new Date().toISOString() };
  return getDatabase().update(books).set(updated).where(eq(books.id, id)).returning().get() ?? null;
}
