import { eq } from 'drizzle-orm';
import { orderedPair } from '../../../../shared/records/variantGroups';
import type { MapPlace } from '../../../../shared/types/map/map';
import { getDatabase, getRawDatabase, inTransaction, schema } from '../../database';
import { membershipConflict } from './mapFrames';
import { getPlace, listRelations, setRelations, updatePlaceMetadata } from './mapPlaces';
import { deleteTraversalEdge, getTraversalEdge, listTraversalEdgesFor, upsertTraversalEdge } from './traversalEdges';

/** What hangs on a place goes along when it changes its name, or becomes one with another. */

const { mapPlaceFrames, mapPlaces, vesselWaypoints } = schema;

export function findPlaceNamed(name: string): MapPlace | null {
  const row = getDatabase().select({ id: mapPlaces.id }).from(mapPlaces).where(eq(mapPlaces.name, name)).get();
  return row ? getPlace(row.id) : null;
}

/** A passage between the two names stays, and so does one that the new name has already. */
export function movePassages(from: string, to: string): void {
  for (const passage of listTraversalEdgesFor('location', from)) {
    const [refA, refB] = orderedPair(to, passage.refA === from ? passage.refB : passage.refA);
    if (refA === refB || getTraversalEdge('location', refA, refB)) continue;
    deleteTraversalEdge('location', passage.refA, passage.refB);
    upsertTraversalEdge({ ...passage, refA, refB });
  }
}

/**
 * The survivor takes over its passages, the stops of vessels at it, and its points on the maps that it may join. The place
 * would return as `passedFrom`.
 */
export function passPlaceOn(place: MapPlace, survivor: Pick<MapPlace, 'id' | 'name'>, passedFrom: string): void {
  const series = getDatabase();
  const placeId = survivor.id;
  movePassages(place.name, survivor.name);
  series.update(vesselWaypoints).set({ placeId, passedFrom }).where(eq(vesselWaypoints.placeId, place.id)).run();
  for (const ref of place.frames) {
    if (membershipConflict(placeId, ref.frameId)) continue;
    series
      .insert(mapPlaceFrames)
      .values({ ...ref, placeId, passedFrom })
      .onConflictDoNothing()
      .run();
  }
}

/** Gives the places that have returned what was passed on from them, but for points that were moved since. */
export function returnPassedOn(): void {
  getRawDatabase().exec(`
    UPDATE vessel_waypoints SET place_id = passed_from, passed_from = NULL
    WHERE passed_from IN (SELECT id FROM map_places);
    DELETE FROM map_place_frames AS passed
    WHERE passed_from IN (SELECT id FROM map_places) AND EXISTS (
      SELECT 1 FROM map_place_frames AS own WHERE own.place_id = passed.passed_from AND own.frame_id = passed.frame_id
        AND own.frame_x IS passed.frame_x AND own.frame_y IS passed.frame_y)`);
}

/** The ids of pruned places that stops of vessels or points on local maps still name. */
export const listAwaitedPlaceIds = (): Set<string> =>
  new Set(
    getRawDatabase()
      .prepare<[], string>(
        `SELECT place_id FROM map_place_frames UNION SELECT place_id FROM vessel_waypoints
         EXCEPT SELECT id FROM map_places`,
      )
      .pluck()
      .all(),
  );

/** For a place that is off the map, and will look for what hangs on it under another id than it had. */
export function awaitPlaceUnder(placeId: string, from: string): void {
  if (placeId === from || getPlace(placeId)) return;
  for (const table of ['map_place_frames', 'vessel_waypoints']) {
    getRawDatabase().prepare(`UPDATE OR REPLACE ${table} SET place_id = ? WHERE place_id = ?`).run(placeId, from);
  }
}

/** Nothing happens unless there is such a place and the new name is free. */
export function renamePlace(from: string, to: string): void {
  const place = findPlaceNamed(from);
  if (!place || findPlaceNamed(to)) return;
  const relations = listRelations();
  const names = new Set(relations.filter(({ toRef }) => toRef === from).map(({ fromRef }) => fromRef)).add(from);
  inTransaction(() => {
    updatePlaceMetadata(place.id, to, place.placeKind, place.description);
    movePassages(from, to);
    setRelations(from, []);
    for (const name of names) {
      const relationsOfName = relations.filter(({ fromRef, toRef }) => fromRef === name && toRef !== to);
      setRelations(
        name === from ? to : name,
        relationsOfName.map((relation) => (relation.toRef === from ? { ...relation, toRef: to } : relation)),
      );
    }
  });
}
