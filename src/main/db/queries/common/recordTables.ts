import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { HistoryKind } from '../../../../shared/types/facts/history';
import { schema } from '../../database';

/** Where the records of each kind stand that is known by its name. */
export const RECORD_TABLES = {
  character: schema.characterProfiles,
  location: schema.locationProfiles,
  prop: schema.propProfiles,
  secret: schema.secretProfiles,
  story_arc: schema.storyArcs,
  role: schema.roles,
  reference: schema.referenceNotes,
  lexicon: schema.lexiconTerms,
} satisfies Partial<Record<HistoryKind, SQLiteTable>>;
export type ListedKind = keyof typeof RECORD_TABLES;
