import { and, eq, exists, isNull, ne, or, type SQL } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { FirstRunStatus } from '../../../../shared/types/ipc/settings';
import { getDatabase, isDatabaseInitialized, schema } from '../../database';
import { countRows } from '../common/countRows';

const rowsOf = (table: SQLiteTable, where?: () => SQL | undefined): number =>
  isDatabaseInitialized() ? countRows(table, where?.()) : 0;

/** A text is also stored when its reading is declined or fails, or finds no passage that is worth one. */
function wasRead(): SQL | undefined {
  const { documents, ingestionCandidates: candidates, ingestionRuns: runs } = schema;
  const isWholeReading = and(
    eq(runs.documentId, documents.id),
    eq(runs.kind, 'ingest'),
    eq(runs.state, 'done'),
    // An older run has no count.
    or(isNull(runs.chunksSubmitted), ne(runs.chunksSubmitted, 0)),
  );
  return or(
    exists(getDatabase().select({ id: runs.id }).from(runs).where(isWholeReading)),
    exists(getDatabase().select({ id: candidates.id }).from(candidates).where(eq(candidates.documentId, documents.id))),
  );
}

/** What the open series holds so far; all 0 without one. */
export const readFirstRunCounts = (): Pick<
  FirstRunStatus,
  'ingestedDocuments' | 'promotedFacts' | 'storyElements'
> => ({
  ingestedDocuments: rowsOf(schema.documents, wasRead),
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
