import { expect, test } from 'vitest';
import {
  ledgerDrift,
  type MeasuredPlace,
  outsideFrance,
  type RefAction,
  refDrift,
  rowDrift,
} from '../../../src/shared/audits/applyDrift';

const brest: MeasuredPlace = {
  id: 'b',
  name: 'Brest',
  lat: 48.4,
  lon: -4.5,
  positionSource: 'manual',
  uncertain: false,
  overlay: false,
  frameIds: ['f', 'g'],
};
const drawn = { overlayAt: { lat: 1, lon: 2 } };

test.each<[Partial<MeasuredPlace>, Partial<MeasuredPlace>, string[]]>([
  [{}, drawn, []],
  [drawn, { overlayAt: { lat: 1, lon: 2 } }, []],
  [{ overlayAt: null }, { ...drawn, overlay: true }, ['overlay row false → true', 'overlay point none → 1, 2']],
  [{}, { name: 'Gesocribate', lat: null, lon: null }, ['renamed to Gesocribate', 'position 48.4, -4.5 → null, null']],
  [
    {},
    { positionSource: 'gazetteer', uncertain: true, frameIds: [] },
    ['source manual → gazetteer', 'provisional false → true', 'maps [f, g] → []'],
  ],
])('a place measured as %j is now %j', (before, now, sentences) => {
  expect(rowDrift({ ...brest, ...before }, { ...brest, ...now })).toEqual(sentences.map((said) => `Brest: ${said}`));
});

test('a plan is compared with the links, places, scenes and vessels as they are now', () => {
  const links: Record<string, string | null> = { quay: 'Brest', cove: null };
  const stop = { kind: 'waypoint', vessel: 'Gull', eventId: 'ball', eventTitle: 'Ball', waypointsBefore: 2 } as const;
  const driftOf = (...actions: RefAction[]) =>
    refDrift(actions, {
      linkedTo: (ref) => links[ref],
      placeExists: (name) => name === 'Brest',
      eventExists: (id) => id === 'ball',
      waypoints: (vessel) => (vessel === 'Gull' ? 2 : null),
    });
  expect(
    driftOf(
      { ...stop, placeName: 'Cove' },
      { kind: 'create-from-ref', ref: 'cove', name: 'Cove' },
      { kind: 'link-ref', ref: 'quay', placeName: 'Brest', linkedToBefore: 'Brest' },
    ),
  ).toEqual([]);
  expect(
    driftOf(
      { kind: 'link-ref', ref: 'cove', placeName: 'Ys', linkedToBefore: 'Brest' },
      { kind: 'create-from-ref', ref: 'pier', name: 'Brest' },
      { ...stop, waypointsBefore: 1, placeName: 'Ys' },
      { ...stop, vessel: 'Tern', eventId: 'gone', placeName: 'Brest' },
    ),
  ).toEqual([
    'ref "cove": linked to nothing, was Brest',
    'link target "Ys": no such place',
    'create "Brest": a place with that name already exists',
    'ref "pier": no longer on the link list',
    'vessel "Gull": 2 stops, was 1',
    'stop "Ys": no such place',
    'vessel "Tern": gone',
    'scene "Ball": gone',
  ]);
});

test('a ledger holds while its map and its rows stand as measured', () => {
  const anchor = { id: 'f', anchorTx: 1, anchorTy: 2, anchorScale: 3, anchorRotationDeg: 0 };
  const ledger = { franceAnchorBefore: anchor, rows: [{ before: brest }] };
  const live = new Map([['b', brest]]);
  expect(ledgerDrift(ledger, live, anchor)).toEqual([]);
  expect(ledgerDrift(ledger, live, { ...anchor, anchorRotationDeg: 1 })).toEqual([
    'the France map: its anchor has changed since the ledger was measured',
  ]);
  expect(ledgerDrift(ledger, new Map(), null)).toEqual(['the France map (f) is gone', 'Brest: the row is gone']);
});

test.each([
  [41, -5.5, false],
  [51.5, 10, false],
  [null, 80, false],
  [40.9, 0, true],
  [45, 10.1, true],
])('%s, %s lies outside France: %s', (lat, lon, outside) => {
  expect(outsideFrance(lat, lon)).toBe(outside);
});
