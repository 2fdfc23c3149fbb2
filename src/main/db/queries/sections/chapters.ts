import { randomUUID } from 'node:crypto';
import { and, asc, eq, getTableColumns, gt, sql } from 'drizzle-orm';
import type { ChapterChanges, ChapterRecord, NewChapter } from '../../../../shared/types/sections/book';
import { SECTION_UNPOSITIONED } from '../../../../shared/types/sections/section';
import { getDatabase, getRawDatabase, inTransaction, type SeriesDatabase, schema } from '../../database';
import { perConnection } from '../../perConnection';
import { preparedInsert } from '../common/preparedWrites';
import { updatedRow } from '../common/returnedRows';
import { requireName, writtenFields } from '../common/writtenFields';
import { deleteAllScenesForChapter } from './scenes';

const { chapters } = schema;

const chaptersOfBook = perConnection((series: SeriesDatabase) =>
  series
    .select()
    .from(chapters)
    .where(and(eq(chapters.bookId, sql.placeholder('bookId')), gt(chapters.number, SECTION_UNPOSITIONED)))
    .orderBy(asc(chapters.number))
    .prepare(),
);

/** The chapters that have a place in the book, in its order. */
export const listChapters = (bookId: string): ChapterRecord[] => chaptersOfBook(getDatabase()).all({ bookId });

const chapterWithId = perConnection((series: SeriesDatabase) =>
  series
    .select()
    .from(chapters)
    .where(eq(chapters.id, sql.placeholder('id')))
    .prepare(),
);

export const getChapter = (id: string): ChapterRecord | null => chapterWithId(getDatabase()).get({ id }) ?? null;

export const requireChapterTitle = (title: unknown): void => requireName(title, 'A chapter needs a title.');

const { createdAt, updatedAt, ...columns } = getTableColumns(chapters);
const defaults = Object.entries(columns).map(([field, column]) => [field, column.default ?? null]);
const addChapter = preparedInsert(chapters, Object.keys(columns) as (keyof typeof columns)[]);

/** A text brings all chapters of a book in one act, which holds the window. */
export function createChapter(chapter: NewChapter): ChapterRecord {
  requireChapterTitle(chapter.title);
  const id = randomUUID();
  addChapter({ ...Object.fromEntries(defaults), ...writtenFields(chapters, chapter), id });
  return getChapter(id) as ChapterRecord;
}

export function updateChapter(id: string, changes: ChapterChanges): ChapterRecord | null {
  if (changes.title !== undefined) requireChapterTitle(changes.title);
  const updated = { ...writtenFields(chapters, changes, ['bookId']), updatedAt: new Date().toISOString() };
  return updatedRow(getDatabase().update(chapters).set(updated).where(eq(chapters.id, id)).returning());
}

/** Deletes the chapter with all that hangs on it. The book keeps the gap; `deleteSection` closes it. */
export function deleteChapter(id: string): void {
  const raw = getRawDatabase();
  inTransaction(() => {
    deleteAllScenesForChapter(id);
    for (const table of ['writing_conversations', 'decision_logs']) {
      raw.prepare(`DELETE FROM ${table} WHERE chapter_id = ?`).run(id);
    }
    raw.prepare('DELETE FROM chapters WHERE id = ?').run(id);
  });
}
