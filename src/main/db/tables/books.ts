import { index, integer, text } from 'drizzle-orm/sqlite-core';
import { id, table, times } from './table';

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
    bookId: text()
      .notNull()
      .references(() => books.id),
    number: integer().notNull(),
    title: text().notNull(),
    synopsis: text().notNull().default(''),
    status: text().notNull().default('draft'),
    screenplayPath: text(),
    durationEstimateSec: integer(),
    ...times(),
    writingStatus: text().notNull().default('concept'),
    documentId: text(),
    charStart: integer(),
    charEnd: integer(),
    detectionSource: text().notNull().default('imported'),
    bodyText: text().notNull().default(''),
    parentId: text(),
    branchReason: text().notNull().default(''),
    branchText: text().notNull().default(''),
  },
  (self) => [index('idx_chapters_document').on(self.documentId), index('idx_chapters_parent').on(self.parentId)],
);

export const arrangements = table('arrangements', {
  id: id(),
  bookId: text()
    .notNull()
    .references(() => books.id),
  name: text().notNull(),
  notes: text().notNull().default(''),
  isWorking: integer().notNull().default(0),
  ...times(),
});

export const arrangementSlots = table('arrangement_slots', {
  id: id(),
  arrangementId: text()
    .notNull()
    .references(() => arrangements.id),
  chapterId: text().notNull(),
  position: integer().notNull(),
  ...times(),
});
