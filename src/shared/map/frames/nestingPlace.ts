import type { MapFrame, MapPlace } from '../../types/map/map';

/** The place in which a nested map lies. Of several at its spot, the one that bears its name. */
export function findNestingPlace<Place extends Pick<MapPlace, 'name' | 'frameX' | 'frameY'>>(
  { name, anchorTx, anchorTy }: MapFrame,
  places: readonly Place[],
): Place | undefined {
  const placesAtAnchor = places.filter(({ frameX, frameY }) => frameX === anchorTx && frameY === anchorTy);
  return placesAtAnchor.find((place) => place.name === name) ?? placesAtAnchor[0];
}
