/*
 * Derives map places from location profiles, event settings and relation hints, and compares the
 * stored result with counts worked out by hand. The checks run on shared data: the first
 * derivation starts from London, Limbo, Harrow and Quay, and the check of kept positions needs the
 * Quay that it leaves behind. An exported check plants its rows, then derives or reads an
 * assembled view, and hands label, found value and wanted value to expect. The leverage check does
 * without a derivation, because it plants its relations directly.
 */
import { isPositioned } from '../../../../shared/map/places/placePositions';
import { listPlaceNames, setRelations, upsertPlace } from '../../../db/queries/map/mapPlaces';
import { deleteLocationProfile } from '../../../db/queries/records/locationProfiles';
import { type DescribedPlace, StubRelationExtractor } from '../../../services/lanes/mapRelationExtractor';
import { deriveMap, mapDerivationWorkload } from '../../../services/map/places/deriveMap';
import { assembleMap, assemblePlaceLeverage, listMapOnlyPlaces } from '../../../services/map/places/mapGraph';
import { addEventAt, addLocation, placeNamed, standingOf } from '../placeFixtures';
import { derive, expect, hint, placeByHand } from './fixture';

/**
 * No place is called Atlantis, so the second hint is the one that comes back as unresolved.
 */
const HINTS = [hint('Harrow', 'London', 'east'), hint('Atlantis', 'London')];

/**
 * Needs the rows planted by checkDerivation. The stub is wrapped so that the number of places it
 * receives can be compared with the workload announced beforehand.
 */
async function checkFirstDerivation(): Promise<void> {
  // Has to be read before the derivation. Harrow, Bell Tower, the cellar and Quay come from the
  // locations, London and Limbo are stored already: 4 + 2 = 6.
  const workload = mapDerivationWorkload().places;
  let shown = 0;
  const first = await deriveMap({
    extract(places: readonly DescribedPlace[]) {
      shown = places.length;
      return new StubRelationExtractor(HINTS).extract(places);
    },
  });
  expect('the places announced, and shown to the model', [workload, shown], [6, 6]);
  expect('written, pruned and unresolved', [first.placesUpserted, first.placesPruned, first.unresolved], [4, 0, 1]);
  const { places, relations, audit } = assembleMap();
  // Limbo and Quay are the 2 without a position, as no relation ties them to a positioned place.
  // Harrow is solved from London, and its tower and cellar from Harrow.
  expect(
    'places, unpositioned and dangling',
    [places.length, audit.unpositionedCount, audit.danglingRelations],
    [6, 2, []],
  );
  expect('the relations', relations.map((one) => `${one.fromRef} ${one.relationKind} ${one.toRef}`).sort(), [
    'Bell Tower within Harrow',
    'Harrow direction London',
    'the cellar within Harrow',
  ]);
  const harrow = placeNamed('Harrow');
  expect('a related place is solved', [isPositioned(harrow), harrow.positionSource], [true, 'derived']);
  expect('the anchor and the unrelated place', ['London', 'Quay'].map(standingOf), [
    '51.5,-0.12 anchored',
    'nowhere derived',
  ]);
}

export async function checkDerivation(): Promise<void> {
  upsertPlace({
    id: 'london',
    name: 'London',
    placeKind: 'settlement',
    lat: 51.5,
    lon: -0.12,
    positionSource: 'anchored',
  });
  upsertPlace({ id: 'limbo', name: 'Limbo', placeKind: 'other' });
  addLocation('Harrow', {
    description: 'It lies east of London.',
    keyFeatures: ['Bell Tower'],
    subLocations: [{ name: 'the cellar', description: 'Damp.' }],
  });
  addLocation('Quay', { locationType: 'recurring' });
  await checkFirstDerivation();

  const names = listPlaceNames();
  const again = await derive(HINTS);
  expect('a second derivation', [again.placesUpserted, again.prunedNames, listPlaceNames()], [4, [], names]);

  addEventAt(1, 'the moor');
  // London is a place already, so of these two settings just the moor adds a name.
  addEventAt(2, 'London');
  for (const time of ['once', 'twice']) {
    await derive(HINTS);
    expect(`the settings of events, derived ${time}`, listPlaceNames(), [...names, 'the moor']);
  }

  // The hint about Harrow is still passed in but does not keep the place alive. Its feature and
  // sub-location go with it, which makes 3, while Limbo and London stay although no location names
  // them.
  deleteLocationProfile('Harrow');
  const { placesPruned, prunedNames } = await derive(HINTS);
  expect('what goes with a location', [placesPruned, prunedNames], [3, ['Bell Tower', 'Harrow', 'the cellar']]);
  expect('what stays', listPlaceNames(), ['Limbo', 'London', 'Quay', 'the moor']);
}

export async function checkKeptPositions(): Promise<void> {
  const registered = { lat: 10, lon: 20, positionSource: 'registered', uncertain: true } as const;
  upsertPlace({ id: 'outpost', name: 'Outpost', placeKind: 'settlement', ...registered });
  expect("a derived place's id", placeNamed('Quay').id, 'derived:place:quay');
  // The row that the derivation made is now placed by hand. The question mark in the expected
  // standings stands for uncertain, so even provisional positions must survive a plain derivation.
  placeByHand('Quay', 42.5, -71.25);
  await derive();
  expect("the author's positions", ['Outpost', 'Quay'].map(standingOf), ['10,20 registered?', '42.5,-71.25 manual?']);
}

export function checkLeverage(): void {
  upsertPlace({ id: 'hub', name: 'Hub', placeKind: 'other', lat: 5, lon: 5 });
  // Builds the chain Hub, First, Second, Third, in which Hub alone has a point. Each target is
  // planted before the place that refers to it.
  for (const [name, toRef] of Object.entries({ First: 'Hub', Second: 'First', Third: 'Second', Alone: null })) {
    upsertPlace({ id: `derived:place:${name}`, name, placeKind: 'other', positionSource: 'derived' });
    if (toRef) setRelations(name, [{ toRef, relationKind: 'near' }]);
  }
  const rows = new Map(
    assemblePlaceLeverage().map((row) => [row.name, [row.componentSize, row.wouldPosition, row.isolated]]),
  );
  // The second number leaves out the place itself: three of the four in the chain lack a point, so
  // Hub would position 3 and First the other 2.
  const wanted = { First: [4, 2, false], Third: [4, 2, false], Hub: [4, 3, false], Alone: [1, 0, true] };
  for (const [name, row] of Object.entries(wanted)) expect(`the leverage of ${name}`, rows.get(name), row);
}

export async function checkAdoption(): Promise<void> {
  const isMapOnly = () => listMapOnlyPlaces().some(({ name }) => name === 'Cairn');
  upsertPlace({ id: 'authored:place:cairn', name: 'Cairn', placeKind: 'landmark', lat: 12.25, lon: -3.5 });
  expect('a place without a location is map-only', isMapOnly(), true);
  addLocation('Cairn', { locationType: 'recurring' });
  expect('with a location it is not', isMapOnly(), false);
  // The derivation must take over the authored row by its name, keeping id, kind and point, and a
  // second round must not change that.
  for (const time of ['once', 'twice']) {
    await derive();
    const { id, placeKind } = placeNamed('Cairn');
    expect(
      `adopted ${time}`,
      [id, placeKind, standingOf('Cairn')],
      ['authored:place:cairn', 'landmark', '12.25,-3.5 manual'],
    );
  }
}
