import { groupBy } from '../../../../../shared/common/groupBy';
import { isLaidOnGlobe } from '../../../../../shared/map/frames/frameAnchors';
import { isPositioned } from '../../../../../shared/map/places/placePositions';
import type { Point } from '../../../../../shared/types/map/map';
import type { ContainmentSeedSummary } from '../../../../../shared/types/map/terrain';
import { isExactGlobeFold, parentChainOf, putPlacesOnFrame } from '../../../../db/queries/map/mapFrames';
import { listPlaces, listRelations } from '../../../../db/queries/map/mapPlaces';
import { fromGlobeInto } from '../../frames/frameGlobeRegistration';
import { requireFrame } from './requireFrame';

/** Puts on a frame what lies within it or within its places, at any depth. A place that is on a frame stays there. */
export function seedFrameMembershipFromContainment(frameId: string): ContainmentSeedSummary {
  const frame = requireFrame('seedFrameMembershipFromContainment', frameId);
  const chain = parentChainOf(frameId);
  const isOnGlobe = chain[0] !== undefined && isLaidOnGlobe(chain[0], isExactGlobeFold(chain[0]));
  const intoFrame = fromGlobeInto(chain);
  const places = listPlaces(frameId);
  const frameless = new Map(places.filter(({ frames }) => frames.length === 0).map((place) => [place.name, place]));
  const within = listRelations().filter(({ relationKind }) => relationKind === 'within');
  const contents = groupBy(within, ({ toRef }) => toRef);
  const members = new Set([frame.name, ...places.filter((place) => place.frameId !== null).map(({ name }) => name)]);

  const positions = new Map<string, Point | null>();
  // The loop also meets the names that it adds.
  for (const container of members) {
    for (const { fromRef } of contents.get(container) ?? []) {
      const place = frameless.get(fromRef);
      if (!place || members.has(fromRef)) continue;
      members.add(fromRef);
      positions.set(place.id, isOnGlobe && isPositioned(place) ? intoFrame([place.lon, place.lat]) : null);
    }
  }
  putPlacesOnFrame(frameId, positions);
  const positioned = [...positions.values()].filter(Boolean).length;
  return { assigned: positions.size, positioned, unpositioned: positions.size - positioned };
}
