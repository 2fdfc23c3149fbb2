import { randomUUID } from 'node:crypto';
import { inNameOrder } from '../../../../shared/common/collator';
import { norm } from '../../../../shared/map/movement/presenceLadder';
import type {
  BibleOnlyLocation,
  GlobePlacingResult,
  PlacingItem,
  PlacingResult,
} from '../../../../shared/types/map/frames';
import type { MapPlace } from '../../../../shared/types/map/map';
import { inTransaction } from '../../../db/database';
import {
  getFrame,
  getPlaceOnFrame,
  isExactGlobeFold,
  listChildFrames,
  membershipConflict,
  placeIntoFrame,
  setPlaceFramePosition,
} from '../../../db/queries/map/mapFrames';
import {
  clearPlacePosition,
  getPlace,
  listPlaceNames,
  listPlaces,
  setPlacePosition,
  upsertPlace,
} from '../../../db/queries/map/mapPlaces';
import { listLocationProfiles } from '../../../db/queries/records/locationProfiles';
import { giveGlobePosition, takingShipsAlong } from '../movement/vesselMovement';
import { mapKind, readCanonicalNames, variantClassOf } from '../places/seedPlaces';
import { fanOut, layOnParent } from './childFrameAnchor';
import { followOnGlobe } from './frameGlobeRegistration';

/** The author puts places, and locations that have no place yet, on a map. Linked names count as one location. */

type FoundPlace = { placeId: string; minted: boolean } | { reason: string };

const MAP_REFUSED = 'the map refused it';

export function listBibleOnlyLocations(): BibleOnlyLocation[] {
  const locations = listLocationProfiles();
  const canonical = readCanonicalNames(locations);
  const onMap = new Set(listPlaceNames().map((name) => variantClassOf(canonical, name)));
  return locations
    .filter(({ name }) => !onMap.has(variantClassOf(canonical, name)))
    .map(({ name, locationType }) => ({ name, locationType }))
    .sort((one, other) => inNameOrder(one.name, other.name));
}

/** Reads the bible and the map once, for all the names of one request. */
function biblePlaceFinder(): (name: string) => FoundPlace {
  const locations = listLocationProfiles();
  const canonical = readCanonicalNames(locations);
  // Reversed, so that the first of a name is the one that stays.
  const locationNamed = new Map(locations.toReversed().map((location) => [norm(location.name), location]));
  const idOfClass = new Map(
    listPlaces()
      .reverse()
      .map(({ id, name }) => [variantClassOf(canonical, name), id]),
  );
  return function findOrMintBiblePlace(name) {
    const variantClass = variantClassOf(canonical, name);
    const existingId = idOfClass.get(variantClass);
    if (existingId !== undefined) return { placeId: existingId, minted: false };
    const location = locationNamed.get(norm(name));
    if (!location) return { reason: 'it is no longer in the bible' };
    const placeId = `authored:place:${randomUUID()}`;
    upsertPlace({ id: placeId, name: location.name, placeKind: mapKind(location.locationType) });
    idOfClass.set(variantClass, placeId);
    return { placeId, minted: true };
  };
}

function placeItem(frameId: string, { name, frameX, frameY }: PlacingItem, target: FoundPlace) {
  if ('reason' in target) return { name, reason: target.reason };
  const place = getPlaceOnFrame(target.placeId, frameId);
  if (!place) return { name, reason: 'it is no longer on the map' };
  if (place.frameId !== null) return { name: place.name, reason: 'it is already on this map' };
  if (placeIntoFrame(place.id, frameId, frameX, frameY)) return { name: place.name, ...target };
  return { name: place.name, reason: membershipConflict(place.id, frameId) ?? MAP_REFUSED };
}

/** What can't be placed is skipped with its reason, and the rest goes on. */
export function placeManyOnFrame(frameId: string, items: readonly PlacingItem[]): PlacingResult {
  if (!getFrame(frameId)) {
    return { frameId, placed: [], skipped: items.map(({ name }) => ({ name, reason: 'that map no longer exists' })) };
  }
  const findOrMintBiblePlace = biblePlaceFinder();
  const result: PlacingResult = { frameId, placed: [], skipped: [] };
  takingShipsAlong(() => {
    for (const item of items) {
      const target = item.placeId ? { placeId: item.placeId, minted: false } : findOrMintBiblePlace(item.name);
      const outcome = placeItem(frameId, item, target);
      if (outcome.reason === undefined) result.placed.push(outcome);
      else result.skipped.push(outcome);
    }
    const placeIds = result.placed.map(({ placeId }) => placeId);
    giveGlobePosition(frameId, placeIds);
  });
  return result;
}

/** A place that exists is never moved from here. */
export const placeBibleLocationOnGlobe = (name: string, lat: number, lon: number): GlobePlacingResult =>
  inTransaction<GlobePlacingResult>(() => {
    const target = biblePlaceFinder()(name);
    if ('reason' in target) return { place: null, refused: target.reason };
    if (!target.minted) return { place: null, refused: 'it is already on the map' };
    const place = setPlacePosition(target.placeId, lat, lon);
    return place ? { place } : { place: null, refused: MAP_REFUSED };
  });

/** To be called once a place has moved on the globe, or left it. */
function takeNestedAlong(place: MapPlace | null): MapPlace | null {
  for (const { frameId, frameX, frameY } of place?.frames ?? []) {
    for (const nested of listChildFrames(frameId)) {
      if (nested.anchorTx === frameX && nested.anchorTy === frameY) layOnParent(nested.id);
    }
  }
  return place;
}

/** Both answer null for a place that is gone. */
export const movePlaceOnGlobe = (id: string, lat: number, lon: number): MapPlace | null =>
  takingShipsAlong(() => takeNestedAlong(setPlacePosition(id, lat, lon)));
export const takePlaceOffGlobe = (id: string): MapPlace | null =>
  takingShipsAlong(() => takeNestedAlong(clearPlacePosition(id)));

/**
 * Where a registration has put the place on the globe, it moves there too. On a basemap that lies where it was made any
 * place does, with all of a map nested in it. Null when the move is refused.
 */
export const movePlaceInFrame = (
  id: string,
  frameX: number,
  frameY: number,
  joinFrameId?: string | null,
  frameId?: string | null,
): MapPlace | null =>
  takingShipsAlong(() => {
    const onFrame = joinFrameId ?? frameId ?? getPlace(id)?.frameId;
    const follow = onFrame && getFrame(onFrame) ? followOnGlobe(onFrame) : null;
    const place = joinFrameId
      ? placeIntoFrame(id, joinFrameId, frameX, frameY)
      : setPlaceFramePosition(id, frameX, frameY, frameId);
    if (!place?.frameId) return null;
    follow?.();
    if (!isExactGlobeFold(getFrame(place.frameId))) return getPlaceOnFrame(id, place.frameId);
    setPlacePosition(id, frameY, frameX);
    for (const { id: nestedId, anchorTx, anchorTy } of listChildFrames(place.frameId)) {
      if (anchorTx === frameX && anchorTy === frameY) fanOut(nestedId);
    }
    return getPlaceOnFrame(id, place.frameId);
  });
