import { and, asc, eq, gt, lte } from 'drizzle-orm';
import type { ChapterRecord } from '../../../../shared/types/sections/book';
import { getDatabase, schema } from '../../database';

/** Chapters as stretches of a stored document. */

const { chapters } = schema;

/** The chapter whose span holds a code point of the document; null in front matter and after the body. */
export const resolveChapterAt = (documentId: string, codepoint: number): string | null =>
  getDatabase()
    .select({ id: chapters.id })
    .from(chapters)
    .where(
      and(eq(chapters.documentId, documentId), lte(chapters.charStart, codepoint), gt(chapters.charEnd, codepoint)),
    )
    .get()?.id ?? null;

export const listChaptersForDocument = (documentId: string): ChapterRecord[] =>
  getDatabase().select().from(chapters).where(eq(chapters.documentId, documentId)).orderBy(asc(chapters.number)).all();
