import { expect, test } from 'vitest';
import { getMapLayout, savePlacePositions } from '../../../../../src/main/db/queries/map/mapLayout';
import {
  clearPlacePosition,
  deletePlace,
  getPlace,
  listRelations,
  setRelations,
  upsertPlace,
} from '../../../../../src/main/db/queries/map/mapPlaces';
import {
  connect,
  disconnect,
  getConnection,
  listConnectionsFor,
} from '../../../../../src/main/services/map/places/traversalGraph';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

test('a place is written whole, and a cleared position does not come back from where it was parked', () => {
  upsertPlace({ id: 'quay', name: 'Quay', placeKind: 'feature', lat: 1, lon: 2, uncertain: true, terrain: 'mud' });
  expect(getPlace('quay')).toMatchObject({ uncertain: true, positionSource: 'manual', frames: [] });
  upsertPlace({ id: 'quay', name: 'Old Quay', placeKind: 'landmark', lat: 3, lon: 4 });
  expect(getPlace('quay')).toMatchObject({ name: 'Old Quay', lat: 3, uncertain: false, terrain: '' });
  savePlacePositions(['quay', 'mill'].map((placeId) => ({ placeId, lat: 5, lon: 6 })));
  expect(clearPlacePosition('quay')).toMatchObject({ lat: null, positionSource: 'derived' });
  expect(getMapLayout()).toEqual({ mill: { lat: 5, lon: 6, lentTo: null } });
});

test('a deleted place takes the relations at either end along', () => {
  upsertPlace({ id: 'quay', name: 'Quay', placeKind: 'feature' });
  setRelations('Quay', [{ toRef: 'Mill', relationKind: 'near' }]);
  setRelations(
    'Mill',
    ['Quay', 'Ford'].map((toRef) => ({ toRef, relationKind: 'near' })),
  );
  deletePlace('quay');
  expect(listRelations()).toMatchObject([{ fromRef: 'Mill', toRef: 'Ford' }]);
});

test('a passage and its reverse are one', () => {
  connect({ subjectKind: 'location', refA: 'hall', refB: 'front door' });
  connect({ subjectKind: 'location', refA: ' front door', refB: 'hall', connectionKind: 'hatch ' });
  expect(listConnectionsFor('location', 'hall')).toMatchObject([{ refA: 'front door', connectionKind: 'hatch' }]);
  expect(getConnection('location', 'hall ', 'front door')?.connectionKind).toBe('hatch');
  expect(() => connect({ subjectKind: 'location', refA: 'hall ', refB: 'hall' })).toThrow('to itself');
  expect([1, 2].map(() => disconnect('location', 'hall', 'front door'))).toEqual([true, false]);
});
