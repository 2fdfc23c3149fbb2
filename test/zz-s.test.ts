import { test } from 'vitest';
import { time } from './zz-seed';
import { initDatabase } from '../src/main/db/database';
import { offerMigrationCanonPull, assembleRatificationQueue, assembleBibleFacts } from '../src/main/services/graph/bibleFacts';
test('speed', () => {
  initDatabase('/tmp/facts/real.db');
  const { ids, ...o } = time('offer', () => offerMigrationCanonPull());
  console.log(o);
  time('queue', () => assembleRatificationQueue({}));
  time('view', () => assembleBibleFacts('character', 'Person Number 12'));
}, 60000);
