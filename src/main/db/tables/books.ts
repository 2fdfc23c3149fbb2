import { index, integer, text } from 'drizzle-orm/sqlite-core';
import { belongsTo, id, list, prose, table, times } from './table';

export const books = table('books', {
  id: id(),
  number: integer().notNull(),
  title: text().notNull(),
  status: text().notNull().default('draft'),
  ...times(),
  titleBeforeDetect: text(),
});

export const chapters = table(
  'chapters',
  {
    id: id(),
    bookId: belongsTo(() => books.id),
    number: integer().notNull(),
    title: text().notNull(),
    synopsis: prose(),
    status: text().notNull().default('draft'),
    screenplayPath: text(),
    durationEstimateSec: integer(),
    ...times(),
    writingStatus: text().notNull().default('concept'),
    documentId: text(),
    charStart: integer(),
    charEnd: integer(),
    detectionSource: text().notNull().default('imported'),
    bodyText: prose(),
    parentId: text(),
    branchReason: prose(),
    branchText: prose(),
  },
  (self) => [index('idx_chapters_document').on(self.documentId), index('idx_chapters_parent').on(self.parentId)],
);

/** What the author has typed into a chapter and not saved yet, in case the application ends before that. */
export const typedChapters = table('typed_chapters', {
  chapterId: text()
    .primaryKey()
    .references(() => chapters.id, { onDelete: 'cascade' }),
  title: prose(),
  intent: prose(),
  body: prose(),
  ...times(),
});

/** Where a chapter stood that a later draft has cut, in case the author puts it back. */
export const cutChapters = table('cut_chapters', {
  chapterId: text()
    .primaryKey()
    .references(() => chapters.id, { onDelete: 'cascade' }),
  number: integer().notNull(),
  /** The chapter before it, and the one that took its number. */
  afterId: text(),
  takerId: text(),
  /** What named it by its number. */
  mentions: list(),
  /** The state of things after it. */
  state: text(),
  /** Where it told something, if its text has gone into another chapter, which tells that since. */
  positions: list(),
  ...times(),
});

export const arrangements = table('arrangements', {
  id: id(),
  bookId: belongsTo(() => books.id),
  name: text().notNull(),
  notes: prose(),
  isWorking: integer().notNull().default(0),
  ...times(),
});

export const arrangementSlots = table('arrangement_slots', {
  id: id(),
  arrangementId: belongsTo(() => arrangements.id),
  chapterId: text().notNull(),
  position: integer().notNull(),
  ...times(),
});
