import type { AnchorKind, ParticipantKind } from '../timeline/timeline';
import type { FrameKind, MapPlace, VesselWaypoint } from './map';

/** Who is where in the course of the story. */

export type MoverKind = Exclude<ParticipantKind, 'location'>;

/** A character or an item at one event. */
export interface MoverAtEvent {
  eventId: string;
  seqIndex: number;
  entityKind: MoverKind;
  entityRef: string;
}

export interface CarriedBy {
  /** The frame that the mover is directly inside. */
  frameId: string;
  frameName: string;
  /** The names of the frames from that one outward to the one that gave the place. */
  chain: string[];
}

/**
 * Why a stop doesn't say where its mover is at that moment: it only might have happened, or another stop knows better,
 * as the author's own does for the manuscript's.
 */
export type StopAside = 'what-if' | 'overruled';

export interface EventPresence extends MoverAtEvent {
  /** The place whose position is used. */
  place: MapPlace;
  /** What the stop is shown as; never the name of a variant that only lends its position. */
  stampedName: string;
  inheritedFrom: string | null;
  uncertain: boolean;
  /** Only where no scene says so, and a carrier brought the mover there. */
  carriedBy?: CarriedBy;
  aside?: StopAside;
}

/** Every list is in the order of the events, and within one in that of its participants. */
export interface PresenceJoin {
  presences: EventPresence[];
  /** At an event that names no location. */
  unlocatedPresence: MoverAtEvent[];
  ambiguousLocation: { eventId: string; chosen: string; candidates: string[] }[];
  /** Location names that no place answers to, each spelling once. */
  unresolvedPlaces: string[];
  unresolvedPresence: (MoverAtEvent & { settingRef: string })[];
  inheritedPositions: { placeName: string; inheritedFrom: string }[];
  /** Only mentioned, and so not there. */
  namedOnly: MoverAtEvent[];
}

/** The presences with those that carriers add. */
export interface CarriedJoin extends PresenceJoin {
  carrierFindings: CarrierFinding[];
  /** Absent without memberships. */
  carrierRoster?: CarrierRoster;
}

/** A scene and a carrier disagree about a member ("split"), or carriers nest without end ("depth"). */
export interface CarrierFinding {
  id: string;
  kind: 'split' | 'depth';
  frameId: string;
  frameName: string;
  /** Empty, and the two places null, for a depth finding. */
  memberRef: string;
  memberPlace: string | null;
  carrierPlace: string | null;
  eventId: string;
  seqIndex: number;
  /** From 1. */
  sceneNumber: number;
  sceneTitle: string;
  sentence: string;
}

/** The carriers as the maps draw them. */
export interface CarrierRoster {
  frames: { id: string; name: string; kind: FrameKind }[];
  /** An end is null where it is open, or its scene is gone. */
  members: {
    frameId: string;
    subjectKind: MemberKind;
    subjectRef: string;
    fromSeq: number | null;
    toSeq: number | null;
  }[];
  places: { frameId: string; seqIndex: number; placeId: string }[];
  /** The seq indexes at which anything is carried. */
  scenes: number[];
}

/** One stop of a mover. */
export interface MovementWaypoint {
  eventId: string;
  seqIndex: number;
  placeName: string;
  placeId: string;
  /** Aboard a vessel, where that is at this scene. */
  lat: number | null;
  lon: number | null;
  /** Only aboard a vessel: the place at which that lies then. */
  berthId?: string;
  uncertain: boolean;
  timeAnchor: string | null;
  anchorKind: AnchorKind | null;
  positionInheritedFrom: string | null;
  carriedBy?: CarriedBy;
  aside?: StopAside;
}

export interface Movement {
  entityKind: MoverKind;
  entityRef: string;
  waypoints: MovementWaypoint[];
}

/** A mover that the globe can't draw at a scene. */
export interface UnplacedMover extends MoverAtEvent {
  /** The location as the scene states it; empty where it states none. */
  settingRef: string;
  reason: 'no-location' | 'no-place-row' | 'row-unpositioned';
}

export interface AssembledMovement {
  movements: Movement[];
  seqRange: { min: number; max: number } | null;
  audit: Pick<PresenceJoin, 'unlocatedPresence' | 'ambiguousLocation' | 'unresolvedPlaces' | 'inheritedPositions'> & {
    unpositionedPlaces: string[];
  };
  unplaced: UnplacedMover[];
  placement: { scenesWithMovers: number; scenesPlaced: number };
  /** Absent when there are none. */
  carrierFindings?: CarrierFinding[];
  /** Absent without memberships. */
  carriers?: CarrierRoster;
}

/** What is inside what. */

export const MEMBER_KINDS = ['character', 'prop', 'frame'] as const;
export type MemberKind = (typeof MEMBER_KINDS)[number];
export type ContainedKind = MemberKind | 'location';

/** The relation of the character from whom a vessel or a wardrobe takes its place. */
export const DRIVES_RELATION = 'drives';

/** The stores that say what is inside what, strongest first. */
export const CONTAINMENT_PRECEDENCE = [
  'containment_edges',
  'location_containments',
  'frame_membership',
  'place_relations',
] as const;
export type ContainmentOrigin = (typeof CONTAINMENT_PRECEDENCE)[number];

/** A ref is a bare name, or the id of a frame. */
export interface ContainmentPair {
  childKind: ContainedKind;
  childRef: string;
  parentKind: ContainedKind;
  parentRef: string;
}

/** Two events, both included; the empty text leaves an end open. */
export interface EventRange {
  fromEventId: string;
  toEventId: string;
}

export interface ContainmentEdge extends ContainmentPair, EventRange {
  id: string;
  /** In any words. */
  relation: string;
  /** Who said so: "human", or "proposal:" and the id of an approved proposal. */
  source: string;
  createdAt: string;
}

export interface FrameMembership extends EventRange, Pick<ContainmentEdge, 'id' | 'relation' | 'source'> {
  subjectKind: MemberKind;
  subjectRef: string;
  frameId: string;
  frameName: string;
  frameKind: FrameKind;
}

export interface MembershipRequest extends Pick<FrameMembership, 'subjectKind' | 'subjectRef' | 'frameId'> {
  fromEventId?: string | null;
  toEventId?: string | null;
  relation?: string | null;
}

export type MembershipResult = { ok: true; id: string } | { ok: false; reason: string };

/** Frames stand here by their names. */
export interface ShownContainment extends ContainmentPair, Partial<EventRange> {
  relation: string;
  origin: ContainmentOrigin;
  source: string;
}

export interface ContainmentView {
  edges: ShownContainment[];
  byOrigin: Record<ContainmentOrigin, number>;
  /** How many containments more than one row states. */
  overlap: number;
}

/** Vessels. */

export const VESSEL_POSITION_STATES = [
  'positioned',
  'before-first-waypoint',
  'no-waypoints',
  'no-globe-position',
] as const;
export type VesselPositionState = (typeof VESSEL_POSITION_STATES)[number];

export interface VesselRef {
  frameId: string;
  frameName: string;
}

export interface VesselPosition extends VesselRef {
  state: VesselPositionState;
  /** Set only when "positioned". */
  lat: number | null;
  lon: number | null;
  appliedWaypoint: VesselWaypoint | null;
  sentence: string;
}

/** What it takes to tell where a place aboard is at any scene. */
export interface VesselLens {
  /** There is a vessel at all. */
  active: boolean;
  /** By the id of the place aboard, also on a plan that lies inside the vessel. */
  membership: Map<string, VesselRef>;
  /** By the id of a vessel that is drawn on another: the id of that one. */
  carriers: Map<string, string>;
  /** By the id of the vessel, in story order. A stop on the deck of another that sails has no position of its own. */
  voyages: Map<string, VesselWaypoint[]>;
}

export interface VesselPositionsApplied extends VesselRef {
  lastKnown: VesselWaypoint | null;
  membersWritten: number;
  membersSkipped: number;
  sentence: string;
}

export interface FrameJoinResult {
  ok: boolean;
  /** As seen on the frame; null unless a point was given. */
  place: MapPlace | null;
  applied: VesselPositionsApplied | null;
  reason: string | null;
}

export interface FrameAssignment {
  placeId: string;
  /** None takes the place off every frame. */
  frameId?: string | null;
  frameX?: number | null;
  frameY?: number | null;
}

export interface FrameAssignmentResult extends FrameJoinResult {
  detachedFrom: VesselRef | null;
}

/** A voyage after a change, and what that did to the places aboard. */
export interface VoyageAfterChange {
  waypoints: VesselWaypoint[];
  applied: VesselPositionsApplied | null;
}

export type WaypointResult = VoyageAfterChange &
  ({ ok: true; waypoint: VesselWaypoint } | { ok: false; reason: string });
