import { inArray } from 'drizzle-orm';
import { getDatabase, inTransaction, schema } from '../../database';
import { idsIn } from '../common/idLists';
import { listBooks } from './books';
import { carryNumbers } from './chapterNumbers';
import { deleteBareBooks, listBooksInUse } from './detectedChapters';
import { outlineOf, setSectionNumber, spineOf } from './spine';

const { arrangements, chapters } = schema;

/**
 * The first of some books goes on with the chapters of all, in the order in which they are given. The others are gone, and
 * their titles are the answer.
 */
export function joinBooks(bookIds: readonly string[]): string[] {
  const [home, ...joined] = listBooks().filter(({ id }) => bookIds.includes(id));
  if (!home || joined.length === 0) return [];
  const joinedIds = joined.map(({ id }) => id);
  inTransaction(() => {
    const places = new Map(bookIds.flatMap(spineOf).map((id, at) => [id, at + 1]));
    // Before any chapter moves, or what names one by its number could follow a chapter of another book.
    for (const bookId of bookIds) {
      const moves = outlineOf(bookId).flatMap(({ id, number }) => {
        const place = places.get(id);
        return place ? [[number, place] as const] : [];
      });
      carryNumbers(bookId, new Map(moves), places.size);
    }
    for (const [id, place] of places) setSectionNumber(id, place);
    getDatabase()
      .update(chapters)
      .set({ bookId: home.id })
      .where(inArray(chapters.bookId, idsIn(joinedIds)))
      .run();

    const inUse = listBooksInUse();
    const emptyIds = joinedIds.filter((id) => !inUse.has(id));
    getDatabase()
      .delete(arrangements)
      .where(inArray(arrangements.bookId, idsIn(emptyIds)))
      .run();
    deleteBareBooks(emptyIds);
  });
  return joined.map(({ title }) => title);
}
