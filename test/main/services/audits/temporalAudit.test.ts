import { expect, test } from 'vitest';
import { upsertLocationContainment } from '../../../../src/main/db/queries/records/locationContainments';
import { at, plantScene, who } from '../../../../src/main/runs/map/movementFixtures';
import { assembleTemporalAudit } from '../../../../src/main/services/audits/temporalAudit';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

test('whoever is in a saloon is in its club and in its city at that moment, and in no other', () => {
  const nested = [
    ['the saloon', 'Reform Club'],
    ['reform club', 'London'],
    ['London', 'the saloon'],
    ['the pier', 'Liverpool'],
  ];
  for (const [childRef = '', parentRef = ''] of nested) upsertLocationContainment({ childRef, parentRef, status: '' });
  for (const [id, person, place] of [
    ['a', 'Fogg', 'The Saloon'],
    ['b', 'Fogg', 'London'],
    ['c', 'Fix', 'the pier'],
    ['d', 'Fix', 'London'],
  ] as const) {
    plantScene(1, [who(person), at(place)], { id });
  }
  expect(assembleTemporalAudit().findings.map(({ id }) => id)).toEqual(['presence-overlap|Fix|c']);
});
