import { and, asc, eq, gt, max, sql } from 'drizzle-orm';
import {
  buildLineageOrder,
  divergenceFromBranch,
  isBranchedSection,
  isInBook,
  type LineageRow,
  SECTION_UNPOSITIONED,
  type SectionRow,
} from '../../../shared/types/section';
import { getDatabase, schema } from '../database';
import { deleteChapter } from './chapters';

const { chapters, documents } = schema;

/** The author's own text, else the document's span; cut by the database, which counts code points as the spans do. */
const body = sql<string>`CASE
  WHEN ${chapters.bodyText} <> '' THEN ${chapters.bodyText}
  ELSE coalesce(substr(${documents.content}, ${chapters.charStart} + 1, max(0, ${chapters.charEnd} - ${chapters.charStart})), '')
END`;

const selectSections = () =>
  getDatabase()
    .select({
      id: chapters.id,
      bookId: chapters.bookId,
      number: chapters.number,
      title: chapters.title,
      intent: chapters.synopsis,
      origin: chapters.detectionSource,
      body,
      authoredBody: sql<number>`${chapters.bodyText} <> ''`,
      documentId: chapters.documentId,
      charStart: chapters.charStart,
      charEnd: chapters.charEnd,
      parentId: chapters.parentId,
      branchReason: chapters.branchReason,
      branchText: chapters.branchText,
      createdAt: chapters.createdAt,
    })
    .from(chapters)
    .leftJoin(documents, eq(documents.id, chapters.documentId));

type StoredSection = ReturnType<ReturnType<typeof selectSections>['all']>[number];

function toSectionRow({ branchText, createdAt, authoredBody, ...section }: StoredSection): SectionRow {
  return {
    ...section,
    authoredBody: authoredBody === 1,
    inBook: isInBook(section.number),
    divergence: divergenceFromBranch(section.body, branchText, isBranchedSection(section)),
  };
}

/** The sections that have a place in the book, in its order. */
export const listSectionsForBook = (bookId: string): SectionRow[] =>
  selectSections()
    .where(and(eq(chapters.bookId, bookId), gt(chapters.number, SECTION_UNPOSITIONED)))
    .orderBy(asc(chapters.number))
    .all()
    .map(toSectionRow);

export function getSection(id: string): SectionRow | null {
  const found = selectSections().where(eq(chapters.id, id)).get();
  return found ? toSectionRow(found) : null;
}

/** Several sections at once, by id. */
export function sectionsOfBook(bookId: string): Map<string, SectionRow> {
  const rows = selectSections().where(eq(chapters.bookId, bookId)).all();
  return new Map(rows.map((row) => [row.id, toSectionRow(row)]));
}

const now = (): string => new Date().toISOString();

function nextNumber(bookId: string): number {
  const last = getDatabase()
    .select({ number: max(chapters.number) })
    .from(chapters)
    .where(eq(chapters.bookId, bookId))
    .get();
  return (last?.number ?? 0) + 1;
}

function insertSection(section: typeof chapters.$inferInsert): SectionRow {
  const { id } = getDatabase().insert(chapters).values(section).returning({ id: chapters.id }).get();
  return getSection(id) as SectionRow;
}

export const createAuthoredSection = (bookId: string, title: string): SectionRow =>
  insertSection({ bookId, title, number: nextNumber(bookId), detectionSource: 'authored' });

function writeSection(id: string, changes: Partial<typeof chapters.$inferInsert>): SectionRow | null {
  getDatabase()
    .update(chapters)
    .set({ ...changes, updatedAt: now() })
    .where(eq(chapters.id, id))
    .run();
  return getSection(id);
}

// What the author has written or named is "authored": a later detection of chapters then leaves it alone.
export const updateSectionBody = (id: string, text: string): SectionRow | null =>
  writeSection(id, { bodyText: text, detectionSource: 'authored' });
export const renameSection = (id: string, title: string): SectionRow | null =>
  writeSection(id, { title, detectionSource: 'authored' });
export const setSectionIntent = (id: string, intent: string): SectionRow | null =>
  writeSection(id, { synopsis: intent });

/** The ids of the book's placed sections, in its order. */
export const spineOf = (bookId: string): string[] =>
  getDatabase()
    .select({ id: chapters.id })
    .from(chapters)
    .where(and(eq(chapters.bookId, bookId), gt(chapters.number, SECTION_UNPOSITIONED)))
    .orderBy(asc(chapters.number))
    .all()
    .map((row) => row.id);

/** Numbers the placed sections 1 to n: those given first, the others after them in their old order. */
export function renumberSpine(bookId: string, orderedIds: string[]): void {
  const placed = spineOf(bookId);
  const order = new Set([...orderedIds.filter((id) => placed.includes(id)), ...placed]);
  getDatabase().transaction((series) => {
    let number = 0;
    for (const id of order) {
      number += 1;
      series.update(chapters).set({ number, updatedAt: now() }).where(eq(chapters.id, id)).run();
    }
  });
}

export function reorderSections(bookId: string, orderedIds: string[]): SectionRow[] {
  renumberSpine(bookId, orderedIds);
  return listSectionsForBook(bookId);
}

/** Deletes a section and closes its gap. Its variants stay, each the first of its own family. */
export function deleteSection(id: string): SectionRow[] {
  const section = getSection(id);
  if (!section) return [];
  getDatabase().transaction((series) => {
    series.update(chapters).set({ parentId: null, updatedAt: now() }).where(eq(chapters.parentId, id)).run();
    deleteChapter(id);
    renumberSpine(section.bookId, []);
  });
  return listSectionsForBook(section.bookId);
}

/** Branches a section: a copy of its text that stands outside the book until it is placed. */
export function spawnVariant(sourceId: string, reason: string, title?: string): SectionRow {
  const source = getSection(sourceId);
  if (!source) throw new Error(`spawnVariant: no section ${sourceId}`);
  const branchReason = reason.trim();
  if (branchReason === '') {
    throw new Error('A variant needs a reason — without one, two identical branches cannot be told apart.');
  }
  return insertSection({
    bookId: source.bookId,
    number: SECTION_UNPOSITIONED,
    title: title?.trim() ? title : `${source.title} — ${branchReason}`,
    detectionSource: 'authored',
    bodyText: source.body,
    parentId: source.id,
    branchReason,
    branchText: source.body,
  });
}

interface Relative {
  id: string;
  parentId: string | null;
}

/** The first of a section's family, and how many steps up it stands. A loop in the links ends the walk. */
export function familyRoot(rows: ReadonlyMap<string, Relative>, id: string): { rootId: string; depth: number } {
  const seen = new Set([id]);
  let rootId = id;
  for (;;) {
    const parentId = rows.get(rootId)?.parentId;
    if (!parentId || !rows.has(parentId) || seen.has(parentId)) return { rootId, depth: seen.size - 1 };
    seen.add(parentId);
    rootId = parentId;
  }
}

/** Gives a section the place in the book that its family holds, or the last one when none of them has a place. */
export function placeSectionInBook(id: string): SectionRow[] {
  const section = getSection(id);
  if (!section) return [];
  const { bookId } = section;
  const rows = getDatabase()
    .select({ id: chapters.id, parentId: chapters.parentId, number: chapters.number })
    .from(chapters)
    .where(eq(chapters.bookId, bookId))
    .all();
  const byId = new Map(rows.map((row) => [row.id, row]));
  const { rootId } = familyRoot(byId, id);
  const holder = rows.find((row) => isInBook(row.number) && familyRoot(byId, row.id).rootId === rootId);
  if (holder?.id !== id) {
    const number = holder?.number ?? nextNumber(bookId);
    getDatabase().transaction((series) => {
      const place = (sectionId: string, at: number) =>
        series.update(chapters).set({ number: at, updatedAt: now() }).where(eq(chapters.id, sectionId)).run();
      if (holder) place(holder.id, SECTION_UNPOSITIONED);
      place(id, number);
    });
  }
  return listSectionsForBook(bookId);
}

export const listSectionLineage = (bookId: string): LineageRow[] =>
  buildLineageOrder(
    selectSections()
      .where(eq(chapters.bookId, bookId))
      .all()
      .map((row) => {
        const { id, title, parentId, number, origin, branchReason, createdAt } = row;
        const { divergence } = toSectionRow(row);
        return { id, title, parentId, number, origin, branchReason, createdAt, divergence };
      }),
  );
