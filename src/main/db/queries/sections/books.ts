import { eq, sql } from 'drizzle-orm';
import type { BookChanges, BookRecord, NewBook } from '../../../../shared/types/sections/book';
import { getDatabase, schema } from '../../database';
import { insertedRow, updatedRow } from '../common/returnedRows';
import { requireName, writtenFields } from '../common/writtenFields';

const { books } = schema;

const NEEDS_TITLE = 'A book needs a title.';

/** An import may have stored them in another order. */
export const listBooks = (): BookRecord[] => getDatabase().select().from(books).orderBy(books.number, sql`rowid`).all();

export const getBook = (id: string): BookRecord | null =>
  getDatabase().select().from(books).where(eq(books.id, id)).get() ?? null;

export function createBook(book: NewBook): BookRecord {
  requireName(book.title, NEEDS_TITLE);
  return insertedRow(getDatabase().insert(books).values(writtenFields(books, book)).returning());
}

export function updateBook(id: string, changes: BookChanges): BookRecord | null {
  if (changes.title !== undefined) requireName(changes.title, NEEDS_TITLE);
  // Once a book has been given another title, undoing the detection that named it must not take that away.
  const renamed =
    changes.title !== undefined && changes.title !== getBook(id)?.title ? { titleBeforeDetect: null } : {};
  const updated = { ...renamed, ...writtenFields(books, changes), updatedAt: new Date().toISOString() };
  return updatedRow(getDatabase().update(books).set(updated).where(eq(books.id, id)).returning());
}
