import type { CarrierRoster, Movement, MovementWaypoint, PresenceJoin } from './movement';

/** Where everybody stands on one local map, scene by scene. */

export interface FrameWaypoint extends Omit<MovementWaypoint, 'lat' | 'lon'> {
  /** Both null when "unresolved". */
  frameX: number | null;
  frameY: number | null;
  /** The point is this map's own, another's of the same tree, or the globe's. */
  origin: 'in-frame' | 'nested' | 'globe' | 'unresolved';
  /** The map that gave the point; where none did, the first that the place is on. */
  sourceFrameId: string | null;
  inExtent: boolean;
}

type Mover = Omit<Movement, 'waypoints'>;

/** The box around a map's terrain and places. */
export interface FrameExtent {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

export interface UnplaceablePlace {
  placeName: string;
  placeId: string;
  reason: string;
}

export interface FrameMovement {
  frameId: string;
  movements: (Mover & { waypoints: FrameWaypoint[] })[];
  seqRange: { min: number; max: number } | null;
  extent: FrameExtent | null;
  audit: Pick<PresenceJoin, 'unlocatedPresence' | 'ambiguousLocation' | 'unresolvedPlaces' | 'inheritedPositions'> & {
    unplaceableInFrame: UnplaceablePlace[];
    warnings: string[];
  };
  /** Absent without memberships. */
  carriers?: CarrierRoster & { placeCoords: { placeId: string; frameX: number; frameY: number }[] };
}

/** A place that the map can't show, and who is lost from sight there. */
export interface AttentionPlace extends UnplaceablePlace {
  movers: (Mover & { scenes: { eventId: string; seqIndex: number; title: string }[] })[];
  firstSeq: number | null;
  /** Of the first scene. */
  chapter: { id: string; title: string } | null;
  sceneCount: number;
}

export interface AttentionList {
  places: AttentionPlace[];
  warnings: string[];
}
