/*
 * Declares the tables shared by all series: the list of series, settings, credentials,
 * measurements of models, place sources with their entries, followed shelves and models seen. The
 * ids here have no generated default, so the writer supplies them. The one foreign key ties
 * gazetteer entries to their source.
 */
import { index, integer, primaryKey, real, text, unique } from 'drizzle-orm/sqlite-core';
import { belongsTo, count, oneOf, prose, quoted, stamp, table, times } from './table';

/** What belongs to the installation, not to one series. No column is ever added to a table that exists. */

export const series = table('series', {
  id: text().primaryKey(),
  name: text().notNull(),
  slug: text().notNull().unique(),
  description: prose(),
  dbPath: text().notNull(),
  screenwritersDir: text().notNull(),
  ...times(),
});

/**
 * Values are text without a default, so numbers and flags have to be converted by whoever writes
 * and reads them.
 */
export const registryMeta = table('registry_meta', {
  key: text().primaryKey(),
  value: text().notNull(),
});

/** The data is always sealed by the system's secret store, in Base64. */
export const appCredentials = table('app_credentials', {
  service: text().primaryKey(),
  encryptedData: text().notNull(),
  ...times(),
});

/**
 * A run and a call index together name one measurement: call 0 of two runs gives two rows, but
 * call 0 of the same run twice conflicts. Truncated and refused come back as numbers, not
 * booleans.
 */
export const modelWritingSizes = table(
  'model_writing_sizes',
  {
    id: text().primaryKey(),
    modelKey: text().notNull(),
    modelTag: text().notNull(),
    runId: text().notNull(),
    callIndex: integer().notNull(),
    wordsWritten: integer().notNull(),
    wordsAsked: integer().notNull(),
    truncated: integer().notNull().default(0),
    refused: integer().notNull().default(0),
    recordedAt: stamp(),
  },
  (self) => [unique().on(self.runId, self.callIndex), index('idx_model_writing_sizes_key').on(self.modelKey)],
);

/**
 * The entry count is a stored number, so whoever adds or removes entries has to update it too.
 */
export const attributedSources = table('attributed_sources', {
  id: text().primaryKey(),
  title: text().notNull(),
  role: text().notNull().default('gazetteer'),
  url: prose(),
  credit: prose(),
  licence: prose(),
  licenceSpdx: prose(),
  licenceUrl: prose(),
  attributionRequired: integer().notNull().default(0),
  origin: text().notNull().default('bundled'),
  entryCount: count(),
  ...times(),
});

/**
 * Deleting a source deletes its entries, provided that foreign keys are switched on for the
 * connection. An extId need only be unique within its source, and one normalised name may match
 * several rows.
 */
export const gazetteerEntries = table(
  'gazetteer_entries',
  {
    sourceId: belongsTo(() => attributedSources.id, { onDelete: 'cascade' }),
    extId: text().notNull(),
    name: text().notNull(),
    nameNorm: text().notNull(),
    classRaw: prose(),
    classNorm: prose(),
    country: prose(),
    region: prose(),
    lat: real().notNull(),
    lon: real().notNull(),
    popMax: integer(),
  },
  (self) => [
    primaryKey({ columns: [self.sourceId, self.extId] }),
    index('idx_gazetteer_entries_norm').on(self.nameNorm),
    index('idx_gazetteer_entries_source').on(self.sourceId),
  ],
);

/**
 * The CHECK becomes kind IN ('folder', 'https'). A third kind means rebuilding existing tables,
 * since CREATE TABLE IF NOT EXISTS leaves them as they are.
 */
export const followedShelves = table(
  'followed_shelves',
  {
    id: text().primaryKey(),
    address: text().notNull().unique(),
    kind: text().notNull(),
    addedAt: stamp(),
  },
  (self) => [oneOf(self.kind, quoted(['folder', 'https']))],
);

/**
 * The same model id from two providers makes two rows. FirstSeen has no default, so an insert must
 * give it.
 */
export const modelsSeen = table(
  'models_seen',
  {
    provider: text().notNull(),
    modelId: text().notNull(),
    firstSeen: text().notNull(),
    lastListed: text(),
    retiredSince: text(),
    created: text(),
    methods: text(),
  },
  (self) => [primaryKey({ columns: [self.provider, self.modelId] })],
);
