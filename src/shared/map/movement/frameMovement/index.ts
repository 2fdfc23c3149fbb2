import type { Steps } from '../../../common/steps';
import type { FrameExtent, FrameMovement, FrameWaypoint } from '../../../types/map/frameMovement';
import type { FrameAssembly } from '../../../types/map/frames';
import type { MapPlace } from '../../../types/map/map';
import type {
  AssembledMovement,
  CarriedJoin,
  CarrierRoster,
  MovementWaypoint,
  VesselLens,
} from '../../../types/map/movement';
import { isIdentityAnchor, isLaidOnGlobe, longitudeNear, resolveToGlobe } from '../../frames/frameAnchors';
import { berthAt, berthsOf, rosterAshore } from '../vesselPositions';
import { computeExtent } from './extent';
import { type ProjectedPlace, projectPlaces, type StoryPlaces, type TargetMap } from './placeFold';

/** The movement of the story as one local map shows it. A stop that the map can't place is kept, without a point. */

/** What movement needs to know of a map, without the weight of its terrain. */
export interface FramePlane extends TargetMap {
  extent: FrameExtent | null;
  /** Its x is the longitude and its y the latitude. */
  isOnIdentity: boolean;
  /** Of something that anybody can walk through, and not of a country. */
  isPlan: boolean;
}

const widthOf = (extent: FrameExtent | null): number => (extent ? extent.maxX - extent.minX : 0);

export function planeOf(
  { frame, parentChain, terrainFeatures, places, coordinateSpace }: FrameAssembly,
  tree: { liesAcrossDateLine: boolean; rootIsBasemap: boolean },
): FramePlane {
  const isRoot = frame.parentFrameId === null;
  const isOnIdentity = isRoot && isIdentityAnchor(frame) && coordinateSpace === 'geographic';
  const root = parentChain[0] ?? frame;
  const plane: FramePlane = {
    frameId: frame.id,
    isTreeOnGlobe: isLaidOnGlobe(root, tree.rootIsBasemap),
    liesAcrossDateLine: tree.liesAcrossDateLine,
    meridian: tree.rootIsBasemap && !isRoot ? resolveToGlobe(parentChain, [0, 0])[0] : null,
    extent: computeExtent(terrainFeatures, places),
    isOnIdentity,
    isPlan: frame.frameKind !== 'region',
  };
  if (!isOnIdentity || widthOf(plane.extent) <= 180) return plane;
  // A country across the date line would otherwise be as wide as the world.
  const extent = computeExtent(terrainFeatures, places, (lon) => longitudeNear(lon, 180));
  return widthOf(extent) < widthOf(plane.extent) ? { ...plane, extent, meridian: 180 } : plane;
}

/** What is the same for every map. */
export interface StoryMovement extends StoryPlaces {
  movement: AssembledMovement;
  /** Where the scenes have them, be it aboard another vessel. */
  carriers: CarrierRoster | undefined;
}

/**
 * Each once: those where anybody stands, in story order, and then those where only a carrier does. With a place aboard
 * come those at which its vessel lies.
 */
export function visitedPlaces(
  { presences, carrierRoster }: CarriedJoin,
  places: readonly MapPlace[],
  lens: VesselLens,
): MapPlace[] {
  const placeWithId = new Map(places.map((place) => [place.id, place]));
  const ids = new Set<string>();
  function visit(placeId: string, seqIndex: number): void {
    ids.add(placeId);
    const vessel = lens.membership.get(placeId);
    if (vessel) for (const berth of berthsOf(lens, vessel.frameId, seqIndex)) ids.add(berth.placeId);
  }
  for (const { place, seqIndex } of presences) visit(place.id, seqIndex);
  for (const { placeId, seqIndex } of carrierRoster?.places ?? []) visit(placeId, seqIndex);
  return [...ids].flatMap((id) => placeWithId.get(id) ?? []);
}

const NOWHERE: ProjectedPlace = { point: null, origin: 'unresolved', sourceFrameId: null };

function isInside({ point }: ProjectedPlace, extent: FrameExtent | null): boolean {
  if (!point || !extent) return point !== null;
  const [x, y] = point;
  return extent.minX <= x && x <= extent.maxX && extent.minY <= y && y <= extent.maxY;
}

// Field by field: spreading the stop is many times slower, and a long series has tens of thousands.
function waypointOf(
  stop: MovementWaypoint,
  berthId: string | undefined,
  folded: ProjectedPlace,
  extent: FrameExtent | null,
): FrameWaypoint {
  const waypoint: FrameWaypoint = {
    eventId: stop.eventId,
    seqIndex: stop.seqIndex,
    placeName: stop.placeName,
    placeId: stop.placeId,
    frameX: folded.point?.[0] ?? null,
    frameY: folded.point?.[1] ?? null,
    origin: folded.origin,
    sourceFrameId: folded.sourceFrameId,
    inExtent: isInside(folded, extent),
    uncertain: stop.uncertain,
    timeAnchor: stop.timeAnchor,
    anchorKind: stop.anchorKind,
    positionInheritedFrom: stop.positionInheritedFrom,
  };
  if (berthId !== undefined) waypoint.berthId = berthId;
  if (stop.carriedBy) waypoint.carriedBy = stop.carriedBy;
  if (stop.aside) waypoint.aside = stop.aside;
  return waypoint;
}

/** Every place is folded at once, a stop only when it is asked for: an audit needs few of them. */
export function foldIntoFrame({ extent, ...plane }: FramePlane, story: StoryMovement) {
  const folds = projectPlaces(plane, story);
  const berthIdOf = ({ placeId, seqIndex }: MovementWaypoint) =>
    berthAt(story.lens, placeId, seqIndex, folds.vesselsAround)?.placeId;
  const foldOf = (stop: MovementWaypoint, berthId = berthIdOf(stop)): ProjectedPlace =>
    folds.byPlaceId.get(berthId ?? stop.placeId) ?? NOWHERE;
  function waypointAt(stop: MovementWaypoint): FrameWaypoint {
    const berthId = berthIdOf(stop);
    return waypointOf(stop, berthId, foldOf(stop, berthId), extent);
  }
  return { ...folds, berthIdOf, foldOf, waypointAt };
}

export function* frameMovementOf(plane: FramePlane, story: StoryMovement): Steps<FrameMovement> {
  const { byPlaceId, vesselsAround, unplaceableInFrame, warnings, waypointAt } = foldIntoFrame(plane, story);
  const { seqRange, audit } = story.movement;
  const carriers = story.carriers && rosterAshore(story.carriers, story.lens, vesselsAround);
  const movements: FrameMovement['movements'] = [];
  for (const mover of story.movement.movements) {
    yield;
    movements.push({ ...mover, waypoints: mover.waypoints.map(waypointAt) });
  }
  const placeCoords = [...new Set(carriers?.places.map(({ placeId }) => placeId))].flatMap((placeId) => {
    const point = byPlaceId.get(placeId)?.point;
    return point ? { placeId, frameX: point[0], frameY: point[1] } : [];
  });
  const { unpositionedPlaces, ...ofPresences } = audit;
  return {
    frameId: plane.frameId,
    movements,
    seqRange,
    extent: plane.extent,
    audit: { ...ofPresences, unplaceableInFrame, warnings },
    ...(carriers && { carriers: { ...carriers, placeCoords } }),
  };
}
