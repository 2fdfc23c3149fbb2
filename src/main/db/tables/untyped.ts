import { sql } from 'drizzle-orm';
import { check, index, integer, real, text } from 'drizzle-orm/sqlite-core';
import { count, flag, id, list, prose, stamp, table } from './table';

// The typed handle doesn't know these tables: a store imports the one it needs, or uses plain SQL.

/** How the solver arrived at a place's position, for the search to find. */
export const placeSources = table('place_sources', {
  placeName: text().primaryKey(),
  sentence: prose(),
  anchorName: prose(),
  hops: count(),
  kind: prose(),
  updatedAt: stamp(),
});

/** What a series was saved with as a collection: one row, and only in a series that arrived as one. */
export const collectionInfo = table(
  'collection_info',
  { id: integer().primaryKey(), settingsJson: text().notNull(), savedAt: text().notNull() },
  () => [check('id', sql.raw('id = 1'))],
);

/** Every time old history was thrown away, by whom and how much. */
export const retentionPrunes = table('retention_prunes', {
  id: id(),
  policy: text().notNull(),
  scope: prose(),
  dryRun: flag().notNull().default(false),
  scanned: count(),
  deleted: count(),
  kept: count(),
  refused: count(),
  refusalsJson: list(),
  bytesBefore: count(),
  bytesAfter: count(),
  ranAt: stamp(),
  ranBy: text().notNull(),
});

/** How large the series was, once a day at most. */
export const storageObservations = table(
  'storage_observations',
  {
    id: id(),
    observedAt: stamp(),
    trigger: text().notNull().default('census'),
    dbBytes: count(),
    freeBytes: count(),
    walBytes: count(),
    classJson: text().notNull().default('{}'),
    archiveRows: count(),
    candidateRows: count(),
    chunkRows: count(),
    runId: text(),
  },
  (self) => [index('idx_storage_observations_at').on(self.observedAt)],
);

/** Every change the application made to one of its own numbers. The newest move of a number is its current value. */
export const tuningMoves = table(
  'tuning_moves',
  {
    id: id(),
    tunableId: text().notNull(),
    fromValue: real().notNull(),
    toValue: real().notNull(),
    reason: text().notNull(),
    evidenceCount: count(),
    observedValue: real().notNull().default(0),
    clampedTo: prose(),
    movedAt: stamp(),
  },
  (self) => [index('idx_tuning_moves_tunable').on(self.tunableId, self.movedAt)],
);
