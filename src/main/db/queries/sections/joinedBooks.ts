import { eq, inArray } from 'drizzle-orm';
import { getDatabase, inTransaction, schema } from '../../database';
import { idsIn } from '../common/idLists';
import { listBooks } from './books';
import { carryNumbers } from './chapterNumbers';
import { listChapters } from './chapters';
import { deleteBareBooks, listBooksInUse } from './detectedChapters';
import { nextNumberIn, renumberSpine, setSectionNumber, spineOf } from './spine';

const { arrangements, chapters } = schema;

/** With what names them by their numbers, which are others from the first on. */
function moveChapters(bookId: string, home: string): void {
  const placed = listChapters(bookId);
  const by = nextNumberIn(home) - 1;
  carryNumbers(bookId, new Map(placed.map(({ number }) => [number, number + by])), by + placed.length);
  for (const { id, number } of placed) setSectionNumber(id, number + by);
  getDatabase().update(chapters).set({ bookId: home }).where(eq(chapters.bookId, bookId)).run();
}

/** The first of some books goes on with the chapters of all, in the order in which they are given. The others are gone. */
export function joinBooks(bookIds: readonly string[]): void {
  const [home, ...others] = listBooks().flatMap(({ id }) => (bookIds.includes(id) ? id : []));
  if (home === undefined || others.length === 0) return;
  inTransaction(() => {
    const order = bookIds.flatMap(spineOf);
    for (const id of others) moveChapters(id, home);
    renumberSpine(home, order);
    const inUse = listBooksInUse();
    const emptied = others.filter((id) => !inUse.has(id));
    getDatabase()
      .delete(arrangements)
      .where(inArray(arrangements.bookId, idsIn(emptied)))
      .run();
    deleteBareBooks(emptied);
  });
}
