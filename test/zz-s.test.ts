/*
 * Times two graph services on a database file, the first of them both without and with a partial
 * index on the evidence table.
 */
import { test } from 'vitest';
import { time } from './zz-seed';
import { initDatabase, getRawDatabase } from '../src/main/db/database';
import { offerMigrationCanonPull, assembleRatificationQueue } from '../src/main/services/graph/bibleFacts';
test('speed', () => {
  initDatabase('/tmp/facts/real2.db');
  for (const round of [1, 2]) {
    // The index stays in the file, so each round must drop it before measuring without.
    getRawDatabase().exec('DROP INDEX IF EXISTS idx_p');
    time('queue', () => assembleRatificationQueue({}));
    getRawDatabase().exec("CREATE INDEX idx_p ON bible_fact_evidence(fact_id) WHERE locator IN ('context','human_review')");
    time('queue with index', () => assembleRatificationQueue({}));
    time('offer with index', () => offerMigrationCanonPull());
  }
}, 120000);
