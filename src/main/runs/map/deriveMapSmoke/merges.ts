import { orderedPair } from '../../../../shared/records/variantGroups';
import { getMapLayout } from '../../../db/queries/map/mapLayout';
import { upsertPlace } from '../../../db/queries/map/mapPlaces';
import { deleteVariantLink, upsertVariantLink } from '../../../db/queries/records/variants/entityVariants';
import { assembleMap, pendingMergesOnMap, variantNamesFor } from '../../../services/map/places/mapGraph';
import { collectSeedPlaces } from '../../../services/map/places/seedPlaces';
import { addEventAt, addLocation, hasPlace, placeNamed, standingOf } from '../placeFixtures';
import { derive, expect, hint, placeByHand } from './fixture';

const link = (one: string, other: string) => upsertVariantLink('location', ...orderedPair(one, other), 'human');

/** The survivor is the last by its letters, so only its being a location can make it the survivor. */
const NAMES = ['Castle Rock', 'Old Keep', 'Wolfstone'] as const;
const [ROCK, KEEP, CASTLE] = NAMES;

export async function checkVariantMerge(): Promise<void> {
  addLocation(CASTLE);
  addLocation('Ridge', { locationType: 'recurring', keyFeatures: [ROCK, KEEP] });
  await derive();
  expect('before the links', NAMES.filter(hasPlace), [...NAMES]);
  const { id } = placeNamed(ROCK);
  placeByHand(ROCK, 44.44, 4.44);
  link(ROCK, KEEP);
  link(KEEP, CASTLE);
  expect('the merges to come', pendingMergesOnMap(), [{ survivor: CASTLE, stillDoubled: [ROCK, KEEP] }]);

  await derive([hint(ROCK, 'Ridge'), hint(CASTLE, 'Ridge'), hint('Ridge', KEEP), hint('Ridge', CASTLE)]);
  const { relations, audit } = assembleMap();
  const near = relations
    .filter(({ relationKind }) => relationKind === 'near')
    .map((one) => `${one.fromRef} > ${one.toRef}`);
  expect('hints fold onto the survivor', near.sort(), [`Ridge > ${CASTLE}`, `${CASTLE} > Ridge`]);
  expect('dangling relations', audit.danglingRelations, []);
  expect('the places of three linked names', NAMES.filter(hasPlace), [CASTLE]);
  expect('the survivor, and a bystander', [CASTLE, 'Limbo'].map(standingOf), ['44.44,4.44 manual?', 'nowhere manual']);
  expect('the parked position', getMapLayout()[id], { lat: 44.44, lon: 4.44, lentTo: placeNamed(CASTLE).id });
  expect("the survivor's other names", variantNamesFor(CASTLE), [ROCK, KEEP]);
  await derive();
  expect('derived again', NAMES.filter(hasPlace), [CASTLE]);

  deleteVariantLink('location', ROCK, KEEP);
  await derive();
  expect('an unlinked name returns', [standingOf(ROCK), getMapLayout()[id]], ['44.44,4.44 manual?', undefined]);
}

export async function checkEqualTiers(): Promise<void> {
  const pair = ['Kestrel Bay', 'Kingfisher Bay'] as const;
  const [first, second] = pair;
  for (const name of pair) addLocation(name);
  await derive();
  upsertPlace({ ...placeNamed(first), positionSource: 'manual' });
  placeByHand(second, 12.5, 34.5);
  link(first, second);
  await derive();
  expect(
    'of two locations the first survives',
    [pair.filter(hasPlace), standingOf(first)],
    [[first], '12.5,34.5 manual?'],
  );
  addEventAt(3, second);
  const { seeds } = collectSeedPlaces();
  expect(
    'an event at the other name',
    pair.filter((name) => seeds.has(name)),
    [first],
  );
}
