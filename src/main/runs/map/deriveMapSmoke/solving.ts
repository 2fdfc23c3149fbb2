/*
 * Checks how positions are solved through nested places, which placements each derivation mode may
 * replace, and how a position is explained. The checks share one map and run in order: nesting
 * expects the Outpost and Quay planted by the earlier checks of kept positions, and the
 * explanations expect the Manor, Hall and Fireplace that nesting leaves. The refusal check changes
 * the author's placements for a while and writes them back at its end.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import { isPlacedByAuthor } from '../../../../shared/map/places/placePositions';
import { listPlaces, setPlaceCanon, upsertPlace } from '../../../db/queries/map/mapPlaces';
import { rederiveScopeCounts } from '../../../services/map/places/deriveMap';
import { explainPositions } from '../../../services/map/places/placeSourcesStore';
import { addLocation, placeNamed, standingOf } from '../placeFixtures';
import { derive, expect, placeByHand } from './fixture';

/**
 * Spreads the stored row first, so that id, kind and the rest survive and just the point and its
 * source change.
 */
const plantDerived = (name: string, lat: number, lon: number) =>
  upsertPlace({ ...placeNamed(name), lat, lon, positionSource: 'derived' });

export async function checkNesting(): Promise<void> {
  // Hall is a sub-location of Manor and a location itself, which joins the two profiles into one
  // chain: Fireplace within Hall within Manor.
  addLocation('Manor', { subLocations: [{ name: 'Hall', description: '' }] });
  addLocation('Hall', { locationType: 'recurring', keyFeatures: ['Fireplace'] });
  await derive();
  placeByHand('Manor', 40, 5);
  // Canon turns the provisional placement into a confirmed one; that is why Manor later reads
  // manual without a question mark and is not revised.
  setPlaceCanon(placeNamed('Manor').id, true);
  await derive();
  expect('what lies within, two deep', ['Hall', 'Fireplace'].map(standingOf), ['40,5 derived', '40,5 derived']);
  // A derived point must not serve as a starting point for the next solve, so 1,1 has to give way
  // to Manor's 40,5.
  plantDerived('Hall', 1, 1);
  await derive();
  expect('a derived coordinate is solved afresh', standingOf('Hall'), '40,5 derived');

  placeByHand('Hall', -30, -60);
  await derive([], 'keep-placements');
  expect('placements are kept', ['Hall', 'Manor'].map(standingOf), ['-30,-60 manual?', '40,5 manual']);
  await derive([], 'revise-provisional');
  expect('only the provisional one is revised', ['Hall', 'Manor', 'Outpost'].map(standingOf), [
    '40,5 derived',
    '40,5 manual',
    '10,20 registered?',
  ]);
  expect('one that nothing reaches stays', standingOf('Quay'), '42.5,-71.25 manual?');
}

export async function checkRefusal(): Promise<void> {
  const placed = listPlaces().filter(isPlacedByAuthor);
  // Leaves no confirmed placement: manual ones become uncertain, those from other sources lose
  // their point. The rows in placed were read before and serve to restore the map.
  for (const place of placed) {
    upsertPlace({ ...place, ...(place.positionSource === 'manual' ? { uncertain: true } : { lat: null, lon: null }) });
  }
  expect('confirmed placements', rederiveScopeCounts().confirmed, 0);
  const before = listPlaces();
  // A derivation that succeeds yields an empty text here, so a missing refusal fails the next
  // comparison.
  const refusal = await derive([], 'revise-provisional').then(() => '', messageOf);
  expect('the refusal', refusal.split(':')[0], 'Cannot re-solve unconfirmed placements');
  expect('the map after the refusal', listPlaces(), before);
  for (const place of placed) upsertPlace(place);
}

export async function checkExplanations(): Promise<void> {
  addLocation('Oubliette', { locationType: 'recurring' });
  await derive();
  // Puts Fireplace where no solve would, so that an explanation that stored its own result would
  // show up in the comparison of the map before and after.
  plantDerived('Fireplace', -77, -77);
  const before = listPlaces();
  const explanations = explainPositions();
  expect('the map after it was explained', listPlaces(), before);
  // Each row holds kind, seed provenance, hops, anchor, the place it was solved from, and the
  // relation. Fireplace is two hops from its anchor Manor but was solved from Hall.
  const wanted = {
    Manor: ['seed', 'manual', 0, 'Manor', null, null],
    Hall: ['solved', null, 1, 'Manor', 'Manor', 'within'],
    Fireplace: ['solved', null, 2, 'Manor', 'Hall', 'within'],
    Oubliette: ['unreachable', null, 0, null, null, null],
  };
  for (const [name, account] of Object.entries(wanted)) {
    const why = explanations.find((one) => one.name === name);
    const found = why && [why.kind, why.seedProvenance, why.hops, why.anchorName, why.fromName, why.relationKind];
    expect(`the explanation of ${name}`, found, account);
  }
}
