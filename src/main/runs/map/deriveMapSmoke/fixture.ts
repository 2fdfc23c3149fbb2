import type { DeriveScope } from '../../../../shared/types/map/places';
import { setPlacePosition } from '../../../db/queries/map/mapPlaces';
import { type RelationHint, StubRelationExtractor } from '../../../services/lanes/mapRelationExtractor';
import { deriveMap } from '../../../services/map/places/deriveMap';
import { untilFirstFailure } from '../../kit/firstFailure';
import { placeNamed } from '../placeFixtures';

export const expect = untilFirstFailure('DERIVE_MAP_SMOKE');

export const hint = (fromRef: string, toRef: string, bearing: string | null = null): RelationHint => ({
  fromRef,
  toRef,
  relationKind: bearing ? 'direction' : 'near',
  bearing,
  distanceLabel: null,
});

export const derive = (hints: RelationHint[] = [], scope?: DeriveScope) =>
  deriveMap(new StubRelationExtractor(hints), scope);

export const placeByHand = (name: string, lat: number, lon: number) => setPlacePosition(placeNamed(name).id, lat, lon);
