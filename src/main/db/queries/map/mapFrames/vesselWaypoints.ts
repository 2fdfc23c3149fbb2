import { randomUUID } from 'node:crypto';
import { eq, type SQL } from 'drizzle-orm';
import { inNameOrder } from '../../../../../shared/common/collator';
import { groupBy } from '../../../../../shared/common/groupBy';
import type { VesselWaypoint, VesselWaypointInput } from '../../../../../shared/types/map/map';
import { getDatabase, schema } from '../../../database';
import { countRows } from '../../common/countRows';
import { insertedRow } from '../../common/returnedRows';
import { getPlace } from '../mapPlaces';
import { getFrame, listFrames, noSuchFrame } from './frames';

/** A vessel's voyage. A waypoint whose scene or place is gone stays in the table, and no reader gets it. */

const { mapPlaces, storyEvents, vesselWaypoints: waypoints } = schema;

function inStoryOrder(where?: SQL): VesselWaypoint[] {
  const { id, frameId, eventId, placeId, note } = waypoints;
  const { name: placeName, lat, lon } = mapPlaces;
  return getDatabase()
    .select({ id, frameId, eventId, seqIndex: storyEvents.seqIndex, placeId, placeName, lat, lon, note })
    .from(waypoints)
    .innerJoin(storyEvents, eq(storyEvents.id, eventId))
    .innerJoin(mapPlaces, eq(mapPlaces.id, placeId))
    .where(where)
    .all()
    .sort((one, other) => one.seqIndex - other.seqIndex || inNameOrder(one.id, other.id));
}

export const listVesselWaypoints = (frameId: string): VesselWaypoint[] => inStoryOrder(eq(waypoints.frameId, frameId));

/** By the id of each vessel, also of one without a voyage. */
export function listAllVesselWaypoints(): Map<string, VesselWaypoint[]> {
  const voyages = groupBy(inStoryOrder(), ({ frameId }) => frameId);
  const vessels = listFrames().filter(({ frameKind }) => frameKind === 'vessel');
  return new Map(vessels.map(({ id }) => [id, voyages.get(id) ?? []]));
}

export const countOrphanVesselWaypoints = (): number => countRows(waypoints) - inStoryOrder().length;

function refusalOf({ frameId, eventId, placeId }: VesselWaypointInput): string | null {
  const frame = getFrame(frameId);
  if (!frame) return noSuchFrame(frameId);
  if (frame.frameKind !== 'vessel') {
    return `"${frame.name}" is a ${frame.frameKind}, not a vessel, so it has no voyage to record. Set its Kind to "vessel" first if it is a thing that carries its inside around.`;
  }
  if (countRows(storyEvents, eq(storyEvents.id, eventId)) === 0) return `There is no scene with id "${eventId}".`;
  return getPlace(placeId) ? null : `There is no place with id "${placeId}".`;
}

/** A vessel has one waypoint at a scene: a second takes the first one's place and id. */
export function upsertVesselWaypoint(
  input: VesselWaypointInput,
): { ok: true; waypoint: VesselWaypoint } | { ok: false; reason: string } {
  const reason = refusalOf(input);
  if (reason) return { ok: false, reason };
  const { id = randomUUID(), frameId, eventId, placeId, note = '' } = input;
  const values = { placeId, passedFrom: null, note, updatedAt: new Date().toISOString() };
  const row = insertedRow(
    getDatabase()
      .insert(waypoints)
      .values({ id, frameId, eventId, ...values })
      .onConflictDoUpdate({ target: [waypoints.frameId, waypoints.eventId], set: values })
      .returning(),
  );
  const [waypoint] = inStoryOrder(eq(waypoints.id, row.id));
  return waypoint
    ? { ok: true, waypoint }
    : { ok: false, reason: 'The waypoint was written but could not be read back.' };
}

export const deleteVesselWaypoint = (id: string): boolean =>
  getDatabase().delete(waypoints).where(eq(waypoints.id, id)).run().changes > 0;
