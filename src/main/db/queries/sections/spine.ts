import { asc, eq, sql } from 'drizzle-orm';
import { familiesIn } from '../../../../shared/sections/sectionLineage';
import { isInBook, SECTION_UNPOSITIONED } from '../../../../shared/types/sections/section';
import {
  getDatabase,
  getRawDatabase,
  inTransaction,
  type RawDatabase,
  type SeriesDatabase,
  schema,
} from '../../database';
import { perConnection } from '../../perConnection';
import { carryNumbers, listLeftBehind, listNaming } from './chapterNumbers';
import { rememberCut, returnWhatHung } from './cutChapters';

export { familiesIn, placedRelativeIn } from '../../../../shared/sections/sectionLineage';

/** A book's own order: its placed sections, numbered 1 to n. */

const { chapters } = schema;

export type OutlineRow = ReturnType<typeof outlineOf>[number];

const outlineOfBook = perConnection((series: SeriesDatabase) =>
  series
    .select({
      id: chapters.id,
      number: chapters.number,
      title: chapters.title,
      origin: chapters.detectionSource,
      documentId: chapters.documentId,
      charStart: chapters.charStart,
      parentId: chapters.parentId,
      branchReason: chapters.branchReason,
      createdAt: chapters.createdAt,
      // Times are kept in whole seconds; within one, the row tells which was made first.
      row: sql<number>`rowid`,
    })
    .from(chapters)
    .where(eq(chapters.bookId, sql.placeholder('bookId')))
    .orderBy(asc(chapters.number))
    .prepare(),
);

/** Every section of a book without its prose: the unplaced ones, then the others in the book's order. */
export const outlineOf = (bookId: string) => outlineOfBook(getDatabase()).all({ bookId });

export const placedIn = (outline: OutlineRow[]): string[] =>
  outline.filter(({ number }) => isInBook(number)).map(({ id }) => id);

export const spineOf = (bookId: string): string[] => placedIn(outlineOf(bookId));

/** The number after the last one in use. */
export const nextNumberIn = (bookId: string): number => (outlineOf(bookId).at(-1)?.number ?? 0) + 1;

const placeSection = perConnection((raw: RawDatabase) =>
  raw.prepare<[number, string, string]>('UPDATE chapters SET number = ?, updated_at = ? WHERE id = ?'),
);

export function setSectionNumber(id: string, number: number): void {
  placeSection(getRawDatabase()).run(number, new Date().toISOString(), id);
}

interface SpineChange {
  /** Sections that get a place in the book; they stand at number 0 until now. */
  entering?: readonly string[];
  /** Sections that lose theirs, and stay beside the book. */
  leaving?: readonly string[];
}

/**
 * Numbers the placed sections anew: those given first, the others after them in their old order. What names a chapter by
 * its number follows it. So an order is handed over once and whole: on the way through a second one, what was planned for
 * a number that no chapter has yet would be taken along. Answers how many things name a chapter that has left, and stay.
 */
export function renumberSpine(
  bookId: string,
  orderedIds: readonly string[] = [],
  { entering = [], leaving = [] }: SpineChange = {},
): number {
  return inTransaction(() => {
    const outline = outlineOf(bookId);
    const placedRows = outline.filter(({ number }) => isInBook(number));
    const stays = (id: string): boolean => !leaving.includes(id);
    const holding = new Set([
      ...placedRows.map(({ id }) => id).filter(stays),
      ...outline.map(({ id }) => id).filter((id) => entering.includes(id)),
    ]);
    const order = [...new Set([...orderedIds.filter((id) => holding.has(id)), ...holding])];
    const numbers = new Map(order.map((id, index) => [id, index + 1]));

    const moves = new Map<number, number | null>();
    // Older series have chapters that share a number: there the first one counts.
    for (const { id, number } of placedRows) moves.set(number, moves.get(number) ?? numbers.get(id) ?? null);
    const lostNumbers = placedRows.filter(({ number }) => moves.get(number) === null).map(({ number }) => number);
    const leftBehind = listNaming(bookId, lostNumbers).length;
    const { rootOf } = familiesIn(outline);
    const cut = placedRows.flatMap(({ id, number }, at) => {
      const place = { number, afterId: placedRows[at - 1]?.id ?? null, takerId: order[number - 1] ?? null };
      return stays(id) ? [] : { ...place, ...listLeftBehind(bookId, number), chapterId: rootOf(id) };
    });
    carryNumbers(bookId, moves, order.length);

    for (const { id } of placedRows) if (!stays(id)) setSectionNumber(id, SECTION_UNPOSITIONED);
    for (const [id, number] of numbers) setSectionNumber(id, number);
    const families = familiesIn(outlineOf(bookId));
    for (const id of entering) returnWhatHung(bookId, id, numbers, families);
    cut.forEach(rememberCut);
    return leftBehind;
  });
}
