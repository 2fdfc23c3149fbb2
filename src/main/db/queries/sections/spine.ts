import { asc, eq, sql } from 'drizzle-orm';
import { groupBy } from '../../../../shared/common/groupBy';
import { familyRoot } from '../../../../shared/sections/sectionLineage';
import { isInBook } from '../../../../shared/types/sections/section';
import { getDatabase, inTransaction, schema } from '../../database';

/** A book's own order: its placed sections, numbered 1 to n. */

const { chapters } = schema;

export type OutlineRow = ReturnType<typeof outlineOf>[number];

/** Every section of a book without its prose: the unplaced ones, then the others in the book's order. */
export const outlineOf = (bookId: string) =>
  getDatabase()
    .select({
      id: chapters.id,
      number: chapters.number,
      title: chapters.title,
      origin: chapters.detectionSource,
      charStart: chapters.charStart,
      parentId: chapters.parentId,
      branchReason: chapters.branchReason,
      createdAt: chapters.createdAt,
      // Times are kept in whole seconds; within one, the row tells which was made first.
      row: sql<number>`rowid`,
    })
    .from(chapters)
    .where(eq(chapters.bookId, bookId))
    .orderBy(asc(chapters.number))
    .all();

export const placedIn = (outline: OutlineRow[]): string[] =>
  outline.filter(({ number }) => isInBook(number)).map(({ id }) => id);

/** Answers which member of a section's family has a place in the book, if any has. */
export function placedRelativeIn(outline: OutlineRow[]): (sectionId: string) => OutlineRow | undefined {
  const rows = new Map(outline.map((row) => [row.id, row]));
  const familyOf = (id: string) => familyRoot(rows, id).rootId;
  const placed = groupBy(
    outline.filter(({ number }) => isInBook(number)),
    ({ id }) => familyOf(id),
  );
  return (sectionId) => placed.get(familyOf(sectionId))?.[0];
}

export const spineOf = (bookId: string): string[] => placedIn(outlineOf(bookId));

/** The number after the last one in use. */
export const nextNumberIn = (bookId: string): number => (outlineOf(bookId).at(-1)?.number ?? 0) + 1;

export function setSectionNumber(id: string, number: number): void {
  const updatedAt = new Date().toISOString();
  getDatabase().update(chapters).set({ number, updatedAt }).where(eq(chapters.id, id)).run();
}

/** Numbers the placed sections anew: those given first, the others after them in their old order. */
export function renumberSpine(bookId: string, orderedIds: string[] = []): void {
  inTransaction(() => {
    const placed = new Set(spineOf(bookId));
    const order = new Set([...orderedIds.filter((id) => placed.has(id)), ...placed]);
    [...order].forEach((id, index) => {
      setSectionNumber(id, index + 1);
    });
  });
}
