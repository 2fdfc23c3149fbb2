import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import * as books from './tables/books';
import * as facts from './tables/facts';
import * as history from './tables/history';
import * as ingestion from './tables/ingestion';
import * as legacy from './tables/legacy';
import * as links from './tables/links';
import * as map from './tables/map';
import * as records from './tables/records';
import * as timeline from './tables/timeline';
import * as untyped from './tables/untyped';

const { FACT_HISTORY_DDL, ...historyTables } = history;

/** Every table of a series database that stores query through the typed handle. */
export const schema = Object.freeze({
  ...books,
  ...legacy,
  ...records,
  ...links,
  ...facts,
  ...historyTables,
  ...timeline,
  ...map,
  ...ingestion,
});

/** Every table of a series database but the search index, each after those it refers to. */
export const seriesTables: readonly SQLiteTable[] = [...Object.values(schema), ...Object.values(untyped)];
