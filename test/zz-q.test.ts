/*
 * Times two fact queries against a database file at a fixed path, then prints the number of
 * matches and the first one.
 */
import { test } from 'vitest';
import { seed, time } from './zz-seed';
import { initDatabase } from '../src/main/db/database';
import { matchFactsBySubject, listUncitedFactIds } from '../src/main/db/queries/factFilters';
test('speed', () => {
  initDatabase('/tmp/facts/real.db');
  const g = time('match', () => matchFactsBySubject({}));
  time('uncited', () => new Set(listUncitedFactIds()));
  console.log(g.length, g[0]);
}, 60000);
