import { expect, test } from 'vitest';
import { upsertCharacterProfile } from '../../../../src/main/db/queries/records/characters/characterProfiles';
import { upsertCharacterRelationship } from '../../../../src/main/db/queries/records/characters/characterRelationships';
import { assembleKinshipQuery } from '../../../../src/main/services/knowledge/kinshipQuery';
import { routeLine } from '../../../../src/shared/knowledge/kinshipForm';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

test('a tie that is stored from both ends is one route, which says who is whose mother', () => {
  for (const name of ['Agnes', 'Ruth', 'Vera']) upsertCharacterProfile({ name, gender: 'FEMALE' });
  upsertCharacterRelationship('Agnes', 'Ruth', 'CHILD_OF');
  upsertCharacterRelationship('Ruth', 'Agnes', 'PARENT_OF');
  upsertCharacterRelationship('Agnes', 'Vera', 'PARENT_OF');
  const step = { types: ['PARENT_OF'], category: null, followImplied: false, where: null };
  const asked = { start: { nameContains: 'Ruth' }, startTie: null, steps: [step, step], maxPaths: 1 };

  const { matches, audit } = assembleKinshipQuery(asked);
  expect(audit).toMatchObject({ funnel: [1, 1, 1], pathsTruncated: 0 });
  expect(matches[0]?.paths.map(routeLine)).toEqual(['Ruth (Mother) → Agnes (Mother) → Vera']);
});
