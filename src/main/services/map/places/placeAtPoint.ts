import { norm } from '../../../../shared/map/movement/presenceLadder';
import { isOnFrame } from '../../../../shared/map/places/placePositions';
import type { MapPlace } from '../../../../shared/types/map/map';
import {
  AUTHORED_PLACE_PREFIX,
  type NewPlaceResult,
  type NewPlaceStatus,
  type PlaceAtPointInput,
  type PlaceRemoval,
} from '../../../../shared/types/map/places';
import { savedRowOf } from '../../../db/queries/history/savedForms';
import { readContainment, retractContainmentsOfLocation } from '../../../db/queries/map/containmentEdges';
import { getFrame, placeIntoFrame } from '../../../db/queries/map/mapFrames';
import { deletePlace, getPlace, listPlaces, setPlacePosition } from '../../../db/queries/map/mapPlaces';
import { listEventSettings, listSceneSettings } from '../../../db/queries/map/placeSettings';
import type { GraphClient } from '../../graph/GraphClient';
import { createdWrite } from '../../history/notedWrites';
import { deletedWrite } from '../../history/savedWrites';
import { deleteLocationRows } from '../../records/locationGraph';
import { giveGlobePosition } from '../movement/vesselMovement';
import { containLocationRef, findPlaceName, listUnplacedRefs } from './locationLinks';
import {
  createMapLocationRows,
  isMapCreated,
  OPEN_GROUND_SETBY,
  pointOf,
  refuseNewPlaceName,
} from './mapMadeLocations';
import { readCanonicalNames, variantClassOf } from './seedPlaces';

/** A new location where the author clicked on open ground, and taking it back while nothing depends on it. */

const clickedPoint = ({ frameId, frameX, frameY, lat, lon }: PlaceAtPointInput) =>
  frameId ? pointOf(frameX, frameY) : pointOf(lat, lon);

function refuseGround(input: PlaceAtPointInput): string | null {
  if (input.frameId && !getFrame(input.frameId)) return 'That map no longer exists. Reopen it and click again.';
  if (clickedPoint(input)) return null;
  return input.frameId
    ? 'No point on the map was given. Click the map again.'
    : 'No point on the globe was given. Click the globe again.';
}

function refuseParent({ name, parentName }: PlaceAtPointInput): string | null {
  const parent = parentName?.trim();
  if (!parent) return null;
  if (norm(parent) === norm(name)) return 'A location cannot be inside itself.';
  if (findPlaceName(parent)) return null;
  return `No place named “${parent}” is on the map. Pick the place this one is inside from the list.`;
}

/** The name may be linked to one that is on the map. */
function refuseOtherName({ name, frameId }: PlaceAtPointInput): string | null {
  const canonical = readCanonicalNames();
  const twin = listPlaces().find((place) => variantClassOf(canonical, place.name) === variantClassOf(canonical, name));
  if (!twin) return null;
  const isHere = typeof frameId === 'string' && isOnFrame(twin, frameId);
  return `“${name.trim()}” was not created: ${isHere ? 'it is already on this map' : 'it is already on the map'}.`;
}

const refusePlaceAtPoint = (input: PlaceAtPointInput): string | null =>
  refuseNewPlaceName(
    input.name,
    input.placeKind,
    'Type the name you want this new Location to have.',
    'Pick a different name, or use that one.',
  ) ??
  refuseGround(input) ??
  refuseParent(input) ??
  refuseOtherName(input);

export const createPlaceAtPoint = (graph: GraphClient, input: PlaceAtPointInput): Promise<NewPlaceResult> =>
  createdWrite<NewPlaceResult>(['location'], 'map', () => {
    const [refusal, point] = [refusePlaceAtPoint(input), clickedPoint(input)];
    if (refusal || !point) return { ok: false, reason: refusal, placeId: null, place: null };
    const { id, name } = createMapLocationRows(graph, input, OPEN_GROUND_SETBY);
    if (input.frameId) {
      placeIntoFrame(id, input.frameId, ...point);
      giveGlobePosition(input.frameId, [id]);
    } else setPlacePosition(id, ...point);
    const parent = input.parentName?.trim();
    if (parent) containLocationRef(name, parent);
    return { ok: true, reason: null, placeId: id, place: getPlace(id) };
  });

/** What depends on a place, in short sentences. */
function pointersTo(name: string): string[] {
  const parents = readContainment().edges.filter(({ parentKind }) => parentKind === 'location');
  const sources: [names: string[], singular: string, plural: string][] = [
    [listEventSettings(), 'event takes place here', 'events take place here'],
    [listSceneSettings().map(({ setting }) => setting), 'scene is set here', 'scenes are set here'],
    [
      listUnplacedRefs().flatMap(({ linkedTo }) => linkedTo ?? []),
      'setting sentence is linked to it',
      'setting sentences are linked to it',
    ],
    [parents.map(({ parentRef }) => parentRef), 'place is inside it', 'places are inside it'],
  ];
  return sources.flatMap(([names, singular, plural]) => {
    const count = names.filter((other) => norm(other) === norm(name)).length;
    return count === 0 ? [] : `${count} ${count === 1 ? singular : plural}`;
  });
}

const isMadeOnMap = ({ id, name }: MapPlace): boolean => id.startsWith(AUTHORED_PLACE_PREFIX) && isMapCreated(name);

const GONE = 'That place is no longer on the map.';

function refuseRemoval(place: MapPlace): string | null {
  const { name, uncertain } = place;
  if (!isMadeOnMap(place)) return 'Only a Location made on the map can be removed here.';
  if (!uncertain || savedRowOf('location', name)?.inCanon) return `“${name}” is canon. Mark it as provisional first.`;
  const pointers = pointersTo(name);
  return pointers.length > 0 ? `“${name}” is in use: ${pointers.join('; ')}.` : null;
}

export function newPlaceStatus(placeId: string): NewPlaceStatus {
  const place = getPlace(placeId);
  const reason = place ? refuseRemoval(place) : GONE;
  return { removable: reason === null, reason: reason ?? '' };
}

export async function removeNewPlace(graph: GraphClient, placeId: string): Promise<PlaceRemoval> {
  const place = getPlace(placeId);
  const reason = place ? refuseRemoval(place) : GONE;
  if (!place || reason) return { ok: false, reason };
  const remove = () => {
    deletePlace(placeId);
    retractContainmentsOfLocation(place.name);
    deleteLocationRows(graph, place.name);
  };
  await deletedWrite('location', place.name, remove, { method: 'map' });
  return { ok: true, reason: null };
}

export const newPlaceIdFor = (name: string): string | null =>
  isMapCreated(name) ? (listPlaces().find((place) => place.name === name && isMadeOnMap(place))?.id ?? null) : null;
