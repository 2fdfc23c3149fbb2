import { expect, test } from 'vitest';
import { upsertCharacterProfile } from '../../../../src/main/db/queries/records/characters/characterProfiles';
import { upsertCharacterRelationship } from '../../../../src/main/db/queries/records/characters/characterRelationships';
import { assembleKinshipQuery } from '../../../../src/main/services/knowledge/kinshipQuery';
import { routeLine } from '../../../../src/shared/knowledge/kinshipForm';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

test('a tie that is stored from both ends is one route, which says who is whose mother', () => {
  for (const name of ['Agnes', 'Łucja', 'Vera']) upsertCharacterProfile({ name, gender: 'FEMALE' });
  upsertCharacterRelationship('Agnes', 'Łucja', 'CHILD_OF');
  upsertCharacterRelationship('Łucja', 'Agnes', 'PARENT_OF');
  upsertCharacterRelationship('Agnes', 'Vera', 'PARENT_OF');
  const step = { types: ['PARENT_OF'], category: null, followImplied: false, where: null };
  const asked = { start: { nameContains: 'lucja' }, startTie: null, steps: [step, step], maxPaths: 1 };

  const { matches, audit } = assembleKinshipQuery(asked);
  expect(audit).toMatchObject({ funnel: [1, 1, 1], pathsTruncated: 0 });
  expect(matches[0]?.paths.map(routeLine)).toEqual(['Łucja (Mother) → Agnes (Mother) → Vera']);
});
