import { integer, text } from 'drizzle-orm/sqlite-core';
import { EVIDENCE_LOCATORS } from '../../../shared/types/facts/bible';
import { prose, stamp } from './table';

/** What a quoted passage consists of, behind a fact and behind a value that an edit replaced. */
export const quotation = () => ({
  documentId: text(),
  chunkId: text(),
  candidateId: text(),
  quote: prose(),
  charStart: integer(),
  charEnd: integer(),
  locator: text({ enum: EVIDENCE_LOCATORS }).notNull().default('exact'),
  createdAt: stamp(),
});
