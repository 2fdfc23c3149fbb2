import { expect, test } from 'vitest';
import { upsertLocationContainment } from '../../../../src/main/db/queries/records/locationContainments';
import { dated } from '../../../../src/main/runs/audits/journeyFixtures';
import { at, plantPlace, plantScene, who } from '../../../../src/main/runs/map/movementFixtures';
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

test('whoever flies over the Pacific lands before she left, but only by the clocks there', () => {
  plantPlace('Tokyo', [35.7, 139.7]);
  plantPlace('San Francisco', [37.8, -122.4]);
  upsertLocationContainment({ childRef: 'the gate', parentRef: 'San Francisco', status: '' });
  const stops = [
    ['Tokyo', '2019-07-05 17:00'],
    ['the gate', '2019-07-05 10:30'],
    ['San Francisco', '2019-07-07 10:30'],
    ['the gate', '2019-07-07 10:00'],
    ['Tokyo', '2019-07-09 17:00+09:00'],
    ['the gate', '2019-07-09 10:30+09:00'],
  ];
  for (const [before, [place = '', date = '']] of stops.entries()) {
    plantScene(before + 1, [who('Ann'), at(place)], dated(date));
  }
  expect(assembleTemporalAudit().findings.map(({ id }) => id)).toEqual([
    'ordering-conflict|s4|s3',
    'ordering-conflict|s6|s5',
  ]);
});
