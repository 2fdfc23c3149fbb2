import { expect, test } from 'vitest';
import { seedCandidate } from '../../../../src/main/runs/ingestion/kit/seeds';
import { buildKnownDirectoryFromDb } from '../../../../src/main/services/ingestion/priors/bibleDirectory';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

// In another order the prompt would change, and the book be paid for again.
test('known names come consolidated first, then approved, then as they were stored', () => {
  const pending = { status: 'pending' } as const;
  seedCandidate('location', 'Quay', { mood: 'consolidated' }, pending);
  seedCandidate('character', 'Ada', { aliases: [' MARA ', 'Quay'] }, pending);
  seedCandidate('character', 'Mara', {});
  seedCandidate('character', 'Tam', { consolidated: true }, pending);
  seedCandidate('character', 'Zed', { consolidated: true });
  seedCandidate('character', 'Turned down', {}, { status: 'rejected' });
  seedCandidate('draft_prose', 'A passage', {});
  const names = (cap?: number) => buildKnownDirectoryFromDb(cap).map(({ title }) => title);
  expect(names()).toEqual(['Zed', 'Tam', 'Mara', 'Quay', 'Ada', 'Quay']);
  expect(names(5)).toHaveLength(5);
});
