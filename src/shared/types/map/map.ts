/** What a place is. Which map it lies on and what ground it stands on are said elsewhere. */
export const PLACE_KINDS = [
  'unknown',
  'region',
  'settlement',
  'landmark',
  'feature',
  'interior',
  'exterior',
  'other',
] as const;
export type PlaceKind = (typeof PLACE_KINDS)[number];

/** Where a place's position on the globe came from. */
export const POSITION_SOURCES = ['derived', 'anchored', 'manual', 'imported', 'registered'] as const;
export type PositionSource = (typeof POSITION_SOURCES)[number];

/** The axes along which one can pass from one thing to another. */
export const TRAVERSAL_SUBJECT_KINDS = ['location', 'reality', 'time'] as const;
export type TraversalSubjectKind = (typeof TRAVERSAL_SUBJECT_KINDS)[number];

/** What a local map shows. A vessel moves with everything that is placed on it. */
export const FRAME_KINDS = ['region', 'town', 'battlemap', 'vessel', 'group', 'wardrobe'] as const;
export type FrameKind = (typeof FRAME_KINDS)[number];

/** A place's membership on a local map. Without coordinates it is known to be on it, but not where. */
export interface FrameRef {
  frameId: string;
  frameX: number | null;
  frameY: number | null;
  /** "manual" once the author has placed or moved it there. */
  framePositionSource: string | null;
}

/** A named place as the maps know it. Relations, passages, locations and events refer to it by its name. */
export interface MapPlace extends Omit<FrameRef, 'frameId'> {
  id: string;
  name: string;
  placeKind: PlaceKind;
  lat: number | null;
  lon: number | null;
  /** The position is provisional, not canon. */
  uncertain: boolean;
  positionSource: PositionSource;
  description: string;
  /** What it stands on, in any words. */
  terrain: string;
  frames: FrameRef[];
  /** With the three fields after it, the membership on the map that was asked about, or else the place's only one. */
  frameId: string | null;
}

export const PLACE_RELATION_KINDS = ['near', 'within', 'direction', 'distance'] as const;
export type PlaceRelationKind = (typeof PLACE_RELATION_KINDS)[number];

/** What the story says of one place as seen from another. Either name may have no place. */
export interface PlaceRelation {
  id: string;
  fromRef: string;
  toRef: string;
  relationKind: PlaceRelationKind;
  bearing: string | null;
  distanceLabel: string | null;
}

/** A passage, for both directions: `refA` comes first by code units. */
export interface TraversalEdge {
  id: string;
  subjectKind: TraversalSubjectKind;
  refA: string;
  refB: string;
  connectionKind: string;
  note: string;
  createdAt: string;
  updatedAt: string;
}

export interface Connection extends Pick<TraversalEdge, 'subjectKind' | 'refA' | 'refB'> {
  connectionKind?: string;
  note?: string;
}

/** On a frame x to the right and y up; on the globe longitude and latitude. */
export type Point = [x: number, y: number];

/** Carries a frame's coordinates into its parent's, or a root's onto the globe: rotate, scale, then translate. */
export interface FrameAnchor {
  anchorTx: number;
  anchorTy: number;
  anchorScale: number;
  /** Counter-clockwise. */
  anchorRotationDeg: number;
}

/** A local map. */
export interface MapFrame extends FrameAnchor {
  id: string;
  name: string;
  frameKind: FrameKind;
  parentFrameId: string | null;
  /** Set for a root that has been put on the globe. Only the anchor decides where its points fold to. */
  rootLat: number | null;
  rootLon: number | null;
}

export interface FrameReparentSummary {
  frameId: string;
  deleted: false;
  reparented: boolean;
  refusedReason: string | null;
  previousParentFrameId: string | null;
  newParentFrameId: string | null;
  /** How far its origin moved, in degrees. */
  movedOnGlobe: number;
}

export interface FrameDeleteSummary {
  frameId: string;
  frameName: string;
  deleted: boolean;
  refusedReason: string | null;
  placesReleased: number;
  placesReleasedHandPositioned: number;
  /** Those that came with an import, and that nothing used. */
  placesDeleted: number;
  terrainFeaturesDeleted: number;
  childFramesFound: number;
  vesselWaypointsDeleted: number;
}

export const FEATURE_KINDS = ['coastline', 'river', 'route', 'forest', 'landmass', 'zone', 'other'] as const;
export type FeatureKind = (typeof FEATURE_KINDS)[number];

export const GEOMETRY_TYPES = ['Point', 'LineString', 'Polygon', 'MultiPolygon'] as const;
export type GeometryType = (typeof GEOMETRY_TYPES)[number];

/** A shape drawn on a frame. */
export interface TerrainFeature {
  id: string;
  frameId: string;
  featureKind: FeatureKind;
  geometryType: GeometryType;
  /** As GeoJSON nests them for the type, in the frame's own coordinates. */
  coordinates: unknown[];
  name: string | null;
  /** "manual", "import", or the name of a basemap's data. */
  source: string;
  properties: Record<string, unknown> | null;
}

export type TerrainFeatureInput = Pick<TerrainFeature, 'featureKind' | 'geometryType' | 'coordinates'> &
  Partial<TerrainFeature>;

/** Where a vessel is at one scene, with that scene's place in the story and that place's position as they are now. */
export interface VesselWaypoint {
  id: string;
  frameId: string;
  eventId: string;
  seqIndex: number;
  placeId: string;
  placeName: string;
  lat: number | null;
  lon: number | null;
  note: string;
}

export type VesselWaypointInput = Pick<VesselWaypoint, 'frameId' | 'eventId' | 'placeId'> &
  Partial<Pick<VesselWaypoint, 'id' | 'note'>>;
