import { randomUUID } from 'node:crypto';
import { isOneOf } from '../../../../shared/common/unknownValues';
import { norm } from '../../../../shared/map/movement/presenceLadder';
import { blankLocation } from '../../../../shared/records/blankRecords';
import { type MapPlace, PLACE_KINDS, type PlaceKind } from '../../../../shared/types/map/map';
import { AUTHORED_PLACE_PREFIX, type NewPlaceInput, type PlacePromotion } from '../../../../shared/types/map/places';
import { stampSubjectCanon } from '../../../db/database';
import { namesIn } from '../../../db/queries/history/recordSnapshot';
import { savedRowOf } from '../../../db/queries/history/savedForms';
import { getPlace, setPlaceCanon, upsertPlace } from '../../../db/queries/map/mapPlaces';
import type { GraphClient } from '../../graph/GraphClient';
import { createdWrite, notedOneWrite } from '../../history/notedWrites';
import { createLocationRows } from '../../records/locationGraph';
import { findPlaceName } from './locationLinks';
import { listMapOnlyPlaces } from './mapGraph';

/** A location that the author makes on the map stands in the bible too, and is canon in both or in neither. */

export const FROM_REF_SETBY = 'map:from-ref';
export const OPEN_GROUND_SETBY = 'map:open-ground';
const MAP_CONFIRM_SETBY = 'map:canon';
const MAP_CREATE_SETBYS = [FROM_REF_SETBY, OPEN_GROUND_SETBY, MAP_CONFIRM_SETBY];

export const isMapCreated = (name: string): boolean =>
  isOneOf(MAP_CREATE_SETBYS, savedRowOf('location', name)?.canonSetBy);

const kindFor = (chosen?: string | null): PlaceKind => (isOneOf(PLACE_KINDS, chosen) ? chosen : 'unknown');

/** The hints say what the author can do about a blank name, and about one that is on the map. */
export function refuseNewPlaceName(
  rawName: string,
  placeKind: string | null | undefined,
  blankHint: string,
  onMapHint: string,
): string | null {
  if (rawName.trim() === '') return `A place needs a name. ${blankHint}`;
  if (placeKind && !isOneOf(PLACE_KINDS, placeKind)) return `“${placeKind}” is not a kind of place this app knows.`;
  const onMap = findPlaceName(rawName);
  if (onMap) return `The map already has a place called “${onMap}”. ${onMapHint}`;
  const inBible = [...namesIn('location')].find((name) => norm(name) === norm(rawName));
  if (inBible) {
    return `The bible already has a location called “${inBible}”. Open it there, or pick a different name. To put it on the map, choose Place beside its name in the Globe's Locations tab.`;
  }
  return null;
}

/** Null where a coordinate is missing or is no number. */
export const pointOf = (first?: number | null, second?: number | null): [number, number] | null =>
  Number.isFinite(first) && Number.isFinite(second) ? [Number(first), Number(second)] : null;

/** A blank location that isn't canon, and its place, which stands nowhere yet. */
export function createMapLocationRows(
  graph: GraphClient,
  input: NewPlaceInput,
  setBy: string,
): Pick<MapPlace, 'id' | 'name'> {
  const place = { id: AUTHORED_PLACE_PREFIX + randomUUID(), name: input.name.trim() };
  createLocationRows(graph, blankLocation(place.name));
  stampSubjectCanon('location', place.name, false, setBy);
  upsertPlace({ ...place, placeKind: kindFor(input.placeKind), positionSource: 'manual' });
  return place;
}

/** Gives places that only the map knows a blank location in the bible. */
export const promoteMapPlaces = (graph: GraphClient, names: readonly string[]): Promise<PlacePromotion> =>
  createdWrite(['location'], 'map', () => {
    const mapOnly = new Set(listMapOnlyPlaces().map(({ name }) => name));
    const uniqueNames = [...new Set(names.map((name) => name.trim()))];
    const promoted = uniqueNames.filter((name) => mapOnly.has(name));
    for (const name of promoted) createLocationRows(graph, blankLocation(name));
    const reason = 'The bible already has this place, or it is no longer on the map.';
    return { promoted, skipped: uniqueNames.filter((name) => !mapOnly.has(name)).map((name) => ({ name, reason })) };
  });

/** A location that wasn't made on the map keeps its own standing in the bible. */
export async function setPlaceCanonWithBible(placeId: string, canon: boolean): Promise<MapPlace | null> {
  const name = getPlace(placeId)?.name;
  if (name === undefined) return null;
  const mark = () => {
    if (isMapCreated(name)) stampSubjectCanon('location', name, canon, MAP_CONFIRM_SETBY);
    return setPlaceCanon(placeId, canon);
  };
  return notedOneWrite('location', name, 'canon', mark, { method: 'map' });
}
