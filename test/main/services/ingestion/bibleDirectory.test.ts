import { expect, test } from 'vitest';
import { upsertFact } from '../../../../src/main/db/queries/facts/bibleFacts';
import { upsertCharacterProfile } from '../../../../src/main/db/queries/records/characters/characterProfiles';
import { seedCandidate } from '../../../../src/main/runs/ingestion/kit/seeds';
import { storeText } from '../../../../src/main/runs/kit/citedText';
import {
  buildBibleDirectory,
  buildKnownDirectoryFromDb,
} from '../../../../src/main/services/ingestion/priors/bibleDirectory';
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

test('whoever the book tells most of comes first, and what another text repeats brings nobody forward', async () => {
  for (const name of ['Ada', 'Mara']) upsertCharacterProfile({ name });
  const text = storeText('The Salt Road', 'Mara was a pilot. Ada was a smith.', 'hash');
  for (const [subjectRef, field, assertedValue, repeats] of [
    ['Ada', 'occupation', 'smith', 2],
    ['Mara', 'occupation', 'pilot', 0],
    ['Mara', 'fullName', 'Mara', 0],
  ] as const) {
    const cited = text.cite(assertedValue);
    const evidence = [cited, ...Array.from({ length: repeats }, () => ({ ...cited, isRepeat: true }))];
    const told = { origin: 'revealed', confidence: 'high', evidence } as const;
    upsertFact({ subjectKind: 'character', subjectRef, field, assertedValue, ...told });
  }
  const { entries } = await buildBibleDirectory();
  expect(entries.map(({ title }) => title)).toEqual(['Mara', 'Ada']);
});
