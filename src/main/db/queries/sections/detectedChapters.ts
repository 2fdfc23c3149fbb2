import { and, asc, count, eq, inArray, isNotNull, not, notInArray, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import type { BookRecord, ChapterRecord } from '../../../../shared/types/sections/book';
import { getDatabase, getRawDatabase, schema } from '../../database';
import { identifier } from '../../identifier';
import { idsIn } from '../common/idLists';

/** What a detection of chapters has left in the series, and what has come to hang on it since. */

const { books, chapters } = schema;

/** A column holds times in two forms, which can't be compared as texts. */
const isSince = (time: SQLiteColumn, since: string) => sql`datetime(${time}) >= datetime(${since})`;

export const isComparableTime = (time: string): boolean =>
  getRawDatabase().prepare('SELECT datetime(?)').pluck().get(time) !== null;

export const listChaptersDetectedSince = (since: string): ChapterRecord[] =>
  getDatabase()
    .select()
    .from(chapters)
    .where(and(eq(chapters.detectionSource, 'detected'), isSince(chapters.createdAt, since)))
    .orderBy(asc(chapters.number))
    .all();

/** The books made since then that hold nothing but the given chapters. */
export function listBooksMadeSince(since: string, chapterIds: readonly string[]): BookRecord[] {
  const series = getDatabase();
  const withOthers = series
    .select({ id: chapters.bookId })
    .from(chapters)
    .where(notInArray(chapters.id, idsIn(chapterIds)));
  return series
    .select()
    .from(books)
    .where(and(isSince(books.createdAt, since), notInArray(books.id, withOthers)))
    .all();
}

/** Only a book without chapters is adopted: one that has older ones was adopted earlier, and merely changed since. */
export function listBooksAdoptedSince(since: string): BookRecord[] {
  const series = getDatabase();
  const withOlder = series
    .select({ id: chapters.bookId })
    .from(chapters)
    .where(not(isSince(chapters.createdAt, since)));
  return series
    .select()
    .from(books)
    .where(and(isNotNull(books.titleBeforeDetect), isSince(books.updatedAt, since), notInArray(books.id, withOlder)))
    .all();
}

/** Asks the file for its foreign keys: an older series has tables that this program no longer makes. */
export function idsReferredTo(
  table: 'books' | 'chapters',
  ignoring?: 'chapters' | 'arrangements' | 'cut_chapters',
): Set<string> {
  const raw = getRawDatabase();
  const referring = raw
    .prepare<[string], { name: string; column: string }>(
      `SELECT made.name, foreignKey."from" AS "column"
       FROM sqlite_master made, pragma_foreign_key_list(made.name) foreignKey
       WHERE made.type = 'table' AND foreignKey."table" = ? COLLATE NOCASE`,
    )
    .all(table)
    .filter(({ name }) => name !== ignoring);
  return new Set(
    referring.flatMap(({ name, column }) =>
      raw
        .prepare<[], string>(`SELECT DISTINCT ${identifier(column)} FROM ${identifier(name)}`)
        .pluck()
        .all(),
    ),
  );
}

/** No foreign key tells of these: a variant outlives the chapter that it was made from. */
export const idsBranchedFrom = (): Set<string | null> =>
  new Set(
    getDatabase()
      .selectDistinct({ id: chapters.parentId })
      .from(chapters)
      .all()
      .map(({ id }) => id),
  );

/** An arrangement doesn't count: a look at its page makes one, and without chapters it orders nothing. */
export const listBooksInUse = (): Set<string> => idsReferredTo('books', 'arrangements');

export function countChaptersBySource(exceptIds: readonly string[] = []): Record<string, number> {
  const groups = getDatabase()
    .select({ source: chapters.detectionSource, rows: count() })
    .from(chapters)
    .where(notInArray(chapters.id, idsIn(exceptIds)))
    .groupBy(chapters.detectionSource)
    .all();
  return Object.fromEntries(groups.map(({ source, rows }) => [source, rows]));
}

export function countChaptersWithoutBook(): number {
  const series = getDatabase();
  const isOrphan = notInArray(chapters.bookId, series.select({ id: books.id }).from(books));
  return series.select({ rows: count() }).from(chapters).where(isOrphan).get()?.rows ?? 0;
}

/** The texts that the given chapters lie in. */
export const listTextsOf = (chapterIds: readonly string[]): string[] =>
  getDatabase()
    .selectDistinct({ id: sql<string>`${chapters.documentId}` })
    .from(chapters)
    .where(and(inArray(chapters.id, idsIn(chapterIds)), isNotNull(chapters.documentId)))
    .all()
    .map(({ id }) => id);

/** This and the next take nothing along: a row that something still refers to makes them fail. */
export const deleteBareChapters = (ids: readonly string[]): number =>
  getDatabase()
    .delete(chapters)
    .where(inArray(chapters.id, idsIn(ids)))
    .run().changes;

export const deleteBareBooks = (ids: readonly string[]): number =>
  getDatabase()
    .delete(books)
    .where(inArray(books.id, idsIn(ids)))
    .run().changes;
