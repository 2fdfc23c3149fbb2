import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { FirstRunStatus } from '../../../../shared/types/ipc/settings';
import { isDatabaseInitialized, schema } from '../../database';
import { countRows } from '../common/countRows';

const rowsOf = (table: SQLiteTable): number => (isDatabaseInitialized() ? countRows(table) : 0);

/** What the open series holds so far; all 0 without one. */
export const readFirstRunCounts = (): Pick<
  FirstRunStatus,
  'ingestedDocuments' | 'promotedFacts' | 'storyElements'
> => ({
  ingestedDocuments: rowsOf(schema.documents),
  promotedFacts: rowsOf(schema.bibleFacts),
  storyElements: {
    character: rowsOf(schema.characterProfiles),
    location: rowsOf(schema.locationProfiles),
    event: rowsOf(schema.storyEvents),
    prop: rowsOf(schema.propProfiles),
    arc: rowsOf(schema.storyArcs),
    secret: rowsOf(schema.secretProfiles),
  },
});
