import { countLeading } from '../../common/binarySearch';
import type { MapFrame, VesselWaypoint } from '../../types/map/map';
import type { VesselLens, VesselPosition, VesselPositionState } from '../../types/map/movement';
import { isOnGlobe } from './presenceLadder';

/** Where a vessel is at a point of the story. Every voyage here is in story order. */

type Voyage = readonly VesselWaypoint[];

/** The last waypoint at or before that point. */
export const waypointAt = (voyage: Voyage, seqIndex: number): VesselWaypoint | null =>
  voyage[countLeading(voyage.length, (at) => (voyage[at]?.seqIndex ?? Infinity) <= seqIndex) - 1] ?? null;

function stateOf(voyage: Voyage, applied: VesselWaypoint | null): VesselPositionState {
  if (voyage.length === 0) return 'no-waypoints';
  if (!applied) return 'before-first-waypoint';
  return isOnGlobe(applied) ? 'positioned' : 'no-globe-position';
}

function sentenceFor(state: VesselPositionState, vessel: string, placeName: string | undefined): string {
  switch (state) {
    case 'positioned':
      return `${vessel} is at ${placeName || 'an unnamed place'} at this point in the story.`;
    case 'before-first-waypoint':
      return `${vessel} has not reached its first recorded position yet — the voyage starts at ${placeName || 'its first stop'}. Nothing is drawn for it before then.`;
    case 'no-waypoints':
      return `Nobody has said where ${vessel} ever is. Add a stop to its voyage and everything aboard it will take that position.`;
    case 'no-globe-position':
      return `${vessel} is at ${placeName || 'a place'}, which carries no position on the globe. That is a real answer, not a gap — a starship between worlds is not at a latitude. Place ${placeName || 'it'} on the map if it belongs there.`;
  }
}

const coordOf = (waypoint: VesselWaypoint | null) =>
  waypoint && isOnGlobe(waypoint) ? { lat: waypoint.lat, lon: waypoint.lon } : null;

export function resolveVesselPosition(
  frame: Pick<MapFrame, 'id' | 'name'>,
  voyage: Voyage,
  seqIndex: number,
): VesselPosition {
  const appliedWaypoint = waypointAt(voyage, seqIndex);
  const state = stateOf(voyage, appliedWaypoint);
  const { lat = null, lon = null } = coordOf(appliedWaypoint) ?? {};
  const sentence = sentenceFor(state, frame.name, (appliedWaypoint ?? voyage[0])?.placeName);
  return { frameId: frame.id, frameName: frame.name, state, lat, lon, appliedWaypoint, sentence };
}

/** Null unless the place is aboard a vessel that is on the globe then. */
export function vesselCoordFor(
  lens: VesselLens,
  placeId: string,
  seqIndex: number,
): { lat: number; lon: number } | null {
  const vessel = lens.membership.get(placeId);
  return vessel ? coordOf(waypointAt(lens.voyages.get(vessel.frameId) ?? [], seqIndex)) : null;
}
