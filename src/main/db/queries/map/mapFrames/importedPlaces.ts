import { eq } from 'drizzle-orm';
import { finishAtOnce, type Steps } from '../../../../../shared/common/steps';
import { CARRIED_SITES, kindFilterOf, SITES } from '../../../../../shared/identity/nameSites';
import { findNestingPlace } from '../../../../../shared/map/frames/nestingPlace';
import { norm } from '../../../../../shared/map/movement/presenceLadder';
import { isPositioned } from '../../../../../shared/map/places/placePositions';
import type { MapPlace } from '../../../../../shared/types/map/map';
import { IMPORTED_PLACE_PREFIX } from '../../../../../shared/types/map/places';
import { getDatabase, schema } from '../../../database';
import { tableColumns, valuesOf } from '../../identity/tableRows';
import { isNamedInRecords } from '../../knowledge/search';
import { listPlaces, listRelations } from '../mapPlaces';
import { listTraversalEdges } from '../traversalEdges';
import { listChildFrames, listFrames } from './frames';
import { listPlacesInFrame, listTakenOff } from './memberships';

/** The places that an import made. They are the author's once she has placed or named them. */

export const isImportOwned = ({ id }: Pick<MapPlace, 'id'>): boolean => id.startsWith(IMPORTED_PLACE_PREFIX);

/** A dismissed finding is about the map, and not the story. The rest outlives a record that was deleted. */
const NO_USE = ['finding_dismissals', 'record_saves', 'superseded_records', 'bible_facts', 'entity_images'];

/** Where a location's name stands alone in its column. */
const NAMING_SITES = [...SITES, ...CARRIED_SITES].flatMap((site) => {
  const where = kindFilterOf(site, 'location');
  return where && site.shape === 'scalar' && !NO_USE.includes(site.table) ? [{ ...site, where }] : [];
});

function listNamesInUse(besidesFrame: string): Set<string> {
  const namesInTables = NAMING_SITES.flatMap(({ table, column, where }) =>
    tableColumns(table).includes(column) ? valuesOf(table, column, where).map(String) : [],
  );
  const onMaps = [
    ...listFrames().flatMap(({ id, name }) => (id === besidesFrame ? [] : name)),
    ...listRelations().flatMap(({ fromRef, toRef }) => [fromRef, toRef]),
    ...listTraversalEdges('location').flatMap(({ refA, refB }) => [refA, refB]),
  ];
  return new Set([...namesInTables, ...onMaps].map(norm));
}

/**
 * No import writes a terrain. A position that a registration of its map gave it goes with the map, unless she has made it
 * canon.
 */
const isAuthorsOwn = (place: MapPlace): boolean =>
  place.terrain !== '' ||
  place.frames.some(({ framePositionSource }) => framePositionSource === 'manual') ||
  (isPositioned(place) && !(place.positionSource === 'registered' && place.uncertain));

/** The places of which the author has chosen the kind. */
const listOwnKinds = (): Set<string> =>
  new Set(
    getDatabase()
      .select({ id: schema.mapPlaces.id })
      .from(schema.mapPlaces)
      .where(eq(schema.mapPlaces.isOwnKind, true))
      .all()
      .map(({ id }) => id),
  );

/** The places of a frame in which other maps lie. */
export const nestingPlaceIds = (frameId: string, places: readonly MapPlace[]): Set<string | undefined> =>
  new Set(listChildFrames(frameId).map((child) => findNestingPlace(child, places)?.id));

/**
 * The places of a frame that came with an import, and that nothing of the author's would miss there. `besides` are some
 * that she took off it. Each name is looked for in all records, so the caller says which places it asks about.
 */
export function* listUnusedImports(
  frameId: string,
  isAskedFor: (place: MapPlace) => boolean,
  besides: readonly MapPlace[] = [],
): Steps<MapPlace[]> {
  const places = [...listPlacesInFrame(frameId), ...besides];
  const withMaps = nestingPlaceIds(frameId, places);
  const ownKinds = listOwnKinds();
  const isKept = (place: MapPlace): boolean => isAuthorsOwn(place) || withMaps.has(place.id) || ownKinds.has(place.id);
  const untouched = places.filter((place) => isImportOwned(place) && isAskedFor(place) && !isKept(place));
  if (untouched.length === 0) return [];
  const names = listNamesInUse(frameId);
  const { vesselWaypoints } = schema;
  const stops = new Set(
    getDatabase()
      .select({ placeId: vesselWaypoints.placeId })
      .from(vesselWaypoints)
      .all()
      .map(({ placeId }) => placeId),
  );
  const unused: MapPlace[] = [];
  for (const place of untouched) {
    const { id, name } = place;
    if (!stops.has(id) && !names.has(norm(name)) && !isNamedInRecords(name)) unused.push(place);
    yield;
  }
  return unused;
}

/** Of a place that was read for one frame: whether it is on another. */
export const standsElsewhere = ({ frames, frameId }: MapPlace): boolean =>
  frames.some((ref) => ref.frameId !== frameId);

/**
 * Tells whether a place belongs to another frame than this one, too: it is on it, or the author took it off, which the
 * next import there has to know.
 */
export function otherFramesTest(frameId: string): (place: MapPlace) => boolean {
  const takenOff = new Set(listTakenOff().flatMap((one) => (one.frameId === frameId ? [] : one.placeId)));
  return (place) => takenOff.has(place.id) || standsElsewhere(place);
}

export function listPlacesTakenOff(frameId: string): MapPlace[] {
  const ids = new Set(listTakenOff().flatMap((one) => (one.frameId === frameId ? one.placeId : [])));
  return ids.size > 0 ? listPlaces(frameId).filter((place) => ids.has(place.id) && place.frameId === null) : [];
}

/** What is deleted with a frame, and what only leaves it. */
export function placesOnDelete(frameId: string): { deleted: MapPlace[]; released: MapPlace[] } {
  const isOfOthers = otherFramesTest(frameId);
  const deleted = finishAtOnce(listUnusedImports(frameId, (place) => !isOfOthers(place), listPlacesTakenOff(frameId)));
  const ids = new Set(deleted.map(({ id }) => id));
  return { deleted, released: listPlacesInFrame(frameId).filter(({ id }) => !ids.has(id)) };
}
