import { countLeading } from '../../common/binarySearch';
import type { MapFrame, VesselWaypoint } from '../../types/map/map';
import type { CarrierRoster, VesselLens, VesselPosition, VesselPositionState } from '../../types/map/movement';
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

const NO_VESSEL: ReadonlySet<string> = new Set();

/** Where a vessel lies at that scene and, if that is on the deck of another, where the other lies, and so on outward. */
export function berthsOf(
  { membership, carriers, voyages }: VesselLens,
  vesselId: string,
  seqIndex: number,
  within: ReadonlySet<string> = NO_VESSEL,
): VesselWaypoint[] {
  const berths: VesselWaypoint[] = [];
  const passed = new Set(within);
  let at: string | undefined = vesselId;
  while (at !== undefined && !passed.has(at)) {
    passed.add(at);
    const stop = waypointAt(voyages.get(at) ?? [], seqIndex);
    if (stop) berths.push(stop);
    at = stop ? membership.get(stop.placeId)?.frameId : carriers.get(at);
  }
  return berths;
}

/**
 * Where whoever stands at a place is to be seen from outside its vessels: at the place where those lie. Null ashore, and
 * while no stop says it. To those who are `within` a vessel, it doesn't move.
 */
export const berthAt = (
  lens: VesselLens,
  placeId: string,
  seqIndex: number,
  within?: ReadonlySet<string>,
): VesselWaypoint | null => {
  const vesselId = lens.membership.get(placeId)?.frameId;
  return vesselId === undefined ? null : (berthsOf(lens, vesselId, seqIndex, within).at(-1) ?? null);
};

/** Whether a place is aboard a vessel that has a voyage. The position that it has itself is only where that ended. */
export const isAfloat = ({ membership, voyages }: VesselLens, placeId: string): boolean =>
  (voyages.get(membership.get(placeId)?.frameId ?? '')?.length ?? 0) > 0;

/** The carriers aboard a vessel with the place at which that lies, as its passengers have it. */
export const rosterAshore = (roster: CarrierRoster, lens: VesselLens, within?: ReadonlySet<string>): CarrierRoster => ({
  ...roster,
  places: roster.places.map((stop) => {
    const berth = berthAt(lens, stop.placeId, stop.seqIndex, within);
    return berth ? { ...stop, placeId: berth.placeId } : stop;
  }),
});

const coordOf = (waypoint: VesselWaypoint | null) =>
  waypoint && isOnGlobe(waypoint) ? { lat: waypoint.lat, lon: waypoint.lon } : null;

export function resolveVesselPosition(
  frame: Pick<MapFrame, 'id' | 'name'>,
  lens: VesselLens,
  seqIndex: number,
): VesselPosition {
  const voyage = lens.voyages.get(frame.id) ?? [];
  const appliedWaypoint = waypointAt(voyage, seqIndex);
  const berth = appliedWaypoint && (berthsOf(lens, frame.id, seqIndex).at(-1) ?? null);
  const state = stateOf(voyage, berth);
  const { lat = null, lon = null } = coordOf(berth) ?? {};
  const sentence = sentenceFor(state, frame.name, (appliedWaypoint ?? voyage[0])?.placeName);
  return { frameId: frame.id, frameName: frame.name, state, lat, lon, appliedWaypoint, sentence };
}

/** Null unless the place is aboard a vessel that is on the globe then. */
export const vesselCoordFor = (lens: VesselLens, placeId: string, seqIndex: number) =>
  coordOf(berthAt(lens, placeId, seqIndex));
