import { desc, eq } from 'drizzle-orm';
import type { TypedChapter } from '../../../../shared/types/sections/section';
import { getDatabase, schema } from '../../database';
import { requireText } from '../common/writtenFields';
import { getChapter } from './chapters';

const { chapters, typedChapters } = schema;

/** What was being typed into a chapter when the application ended without a save. */
export function getTypedChapter(chapterId: string): TypedChapter | null {
  const { title, intent, body } = typedChapters;
  const row = getDatabase().select({ title, intent, body }).from(typedChapters);
  return row.where(eq(typedChapters.chapterId, chapterId)).get() ?? null;
}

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
export function forgetSavedTyping(stored: TypedChapter & { id: string }, saved: Partial<TypedChapter>): void {
  const typed = getTypedChapter(stored.id);
  if (!typed) return;
  const left = { ...typed, ...saved };
  const isSaved = left.title === stored.title && left.intent === stored.intent && left.body === stored.body;
  if (isSaved) forgetTypedChapter(stored.id);
  else putTypedChapter(stored.id, left);
}

export function forgetTypedChapter(chapterId: string): void {
  getDatabase().delete(typedChapters).where(eq(typedChapters.chapterId, chapterId)).run();
}
