import { desc, eq, sql } from 'drizzle-orm';
import type { TypedChapter } from '../../../../shared/types/sections/section';
import { getDatabase, type SeriesDatabase, schema } from '../../database';
import { perConnection } from '../../perConnection';
import { requireText } from '../common/writtenFields';
import { getChapter } from './chapters';

const { chapters, typedChapters } = schema;

const typedInto = perConnection((series: SeriesDatabase) => {
  const { title, intent, body } = typedChapters;
  const rows = series.select({ title, intent, body }).from(typedChapters);
  return rows.where(eq(typedChapters.chapterId, sql.placeholder('chapterId'))).prepare();
});

/** What was being typed into a chapter when the application ended without a save. */
export const getTypedChapter = (chapterId: string): TypedChapter | null =>
  typedInto(getDatabase()).get({ chapterId }) ?? null;

/** The chapters that hold such typing, the last one first. */
export const listTypedChapters = (): { id: string; title: string }[] =>
  getDatabase()
    .select({ id: chapters.id, title: chapters.title })
    .from(typedChapters)
    .innerJoin(chapters, eq(chapters.id, typedChapters.chapterId))
    .orderBy(desc(typedChapters.updatedAt))
    .all();

export function putTypedChapter(chapterId: string, typed: TypedChapter): void {
  if (!getChapter(chapterId)) return;
  const set = {
    title: requireText(typed.title, 'the title'),
    intent: requireText(typed.intent, 'the intent'),
    body: requireText(typed.body, 'the prose'),
    updatedAt: new Date().toISOString(),
  };
  getDatabase()
    .insert(typedChapters)
    .values({ chapterId, ...set })
    .onConflictDoUpdate({ target: typedChapters.chapterId, set })
    .run();
}

/**
 * Takes what was saved of a chapter out of its typing, and forgets the typing once nothing is left of it. The application
 * can end before the editor has closed, and would offer an older text as the unsaved one.
 */
export function forgetSavedTyping(chapter: TypedChapter & { id: string }, saved: Partial<TypedChapter>): void {
  const typed = getTypedChapter(chapter.id);
  if (!typed) return;
  const typing = { ...typed, ...saved };
  const isSaved = typing.title === chapter.title && typing.intent === chapter.intent && typing.body === chapter.body;
  if (isSaved) forgetTypedChapter(chapter.id);
  else putTypedChapter(chapter.id, typing);
}

export function forgetTypedChapter(chapterId: string): void {
  getDatabase().delete(typedChapters).where(eq(typedChapters.chapterId, chapterId)).run();
}
