import { inNameOrder } from '../../../../shared/common/collator';
import { groupBy } from '../../../../shared/common/groupBy';
import { norm } from '../../../../shared/map/movement/presenceLadder';
import { findDuplicateNames } from '../../../../shared/map/places/placeDuplicates';
import { leverageOf } from '../../../../shared/map/places/placeLeverage';
import { isPositioned } from '../../../../shared/map/places/placePositions';
import type {
  AssembledMap,
  MapOnlyPlace,
  PendingMerge,
  PlaceDuplicates,
  PlaceLeverage,
} from '../../../../shared/types/map/places';
import { listPlaceNames, listPlaces, listRelations } from '../../../db/queries/map/mapPlaces';
import { listLocationProfiles } from '../../../db/queries/records/locationProfiles';
import { canonicalNameOf, readCanonicalNames, readVariantGroups, variantClassOf } from './seedPlaces';

/** What the globe page and its panels show. Nothing here writes. */

export function assembleMap(): AssembledMap {
  const [places, relations] = [listPlaces(), listRelations()];
  const names = new Set(places.map(({ name }) => name));
  const audit = {
    unpositionedCount: places.filter((place) => !isPositioned(place)).length,
    uncertainCount: places.filter(({ uncertain }) => uncertain).length,
    danglingRelations: relations
      .filter(({ fromRef, toRef }) => !names.has(fromRef) || !names.has(toRef))
      .map(({ id, fromRef, toRef }) => ({ id, fromRef, toRef })),
  };
  return { places, relations, audit };
}

export const assemblePlaceLeverage = (): PlaceLeverage[] => leverageOf(listPlaces(), listRelations());

export const variantNamesFor = (placeName: string, groupOf = readVariantGroups()): string[] =>
  groupOf.get(norm(placeName))?.filter((name) => norm(name) !== norm(placeName)) ?? [];

const listPlaceDuplicateCandidates = (groupOf = readVariantGroups()): PlaceDuplicates['candidates'] =>
  findDuplicateNames(
    listPlaceNames(),
    (one, other) => groupOf.has(norm(one)) && groupOf.get(norm(one)) === groupOf.get(norm(other)),
  );

export function assemblePlaceDuplicates(): PlaceDuplicates {
  const groupOf = readVariantGroups();
  const merged = listPlaceNames()
    .sort()
    .map((placeName) => ({ placeName, alsoKnownAs: variantNamesFor(placeName, groupOf) }))
    .filter(({ alsoKnownAs }) => alsoKnownAs.length > 0);
  return { candidates: listPlaceDuplicateCandidates(groupOf), merged };
}

export function pendingMergesOnMap(): PendingMerge[] {
  const canonical = readCanonicalNames();
  const doubled = listPlaceNames().filter((name) => variantClassOf(canonical, name) !== norm(name));
  return [...groupBy(doubled.sort(), (name) => variantClassOf(canonical, name)).values()]
    .map((stillDoubled) => ({ survivor: canonicalNameOf(canonical, stillDoubled[0] ?? ''), stillDoubled }))
    .sort((one, other) => inNameOrder(one.survivor, other.survivor));
}

/** Rooms and key features are among them: they are no locations of their own. */
export function listMapOnlyPlaces(): MapOnlyPlace[] {
  const profiles = listLocationProfiles();
  const canonical = readCanonicalNames(profiles);
  const inBible = new Set(profiles.map(({ name }) => variantClassOf(canonical, name)));
  return listPlaces()
    .filter(({ name }) => !inBible.has(variantClassOf(canonical, name)))
    .map(({ name, placeKind, positionSource }) => ({ name, placeKind, positionSource }))
    .sort((one, other) => inNameOrder(one.name, other.name));
}
