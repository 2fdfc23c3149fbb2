import { index, primaryKey, real, text, unique } from 'drizzle-orm/sqlite-core';
import {
  FEATURE_KINDS,
  FRAME_KINDS,
  GEOMETRY_TYPES,
  PLACE_KINDS,
  PLACE_RELATION_KINDS,
  POSITION_SOURCES,
  TRAVERSAL_SUBJECT_KINDS,
} from '../../../shared/types/map/map';
import { flag, id, list, oneOf, prose, quoted, stamp, table, times } from './table';

export const mapPlaces = table(
  'map_places',
  {
    id: id(),
    name: text().notNull().unique(),
    placeKind: text({ enum: PLACE_KINDS }).notNull(),
    lat: real(),
    lon: real(),
    /** The opposite of canon. */
    uncertain: flag().notNull().default(false),
    positionSource: text({ enum: POSITION_SOURCES }).notNull(),
    description: prose(),
    ...times(),
    terrain: prose(),
    /** The local maps that the author took it off. An import leaves it off them. */
    offFrames: list(),
    /** The author has chosen its kind. */
    isOwnKind: flag().notNull().default(false),
  },
  (self) => [oneOf(self.placeKind, quoted(PLACE_KINDS)), oneOf(self.positionSource, quoted(POSITION_SOURCES))],
);

/** The merged place that left this to another, and takes it back when it returns to the map. */
const passedFrom = () => text();

/** A place on a local map; without coordinates it is known to be on it, but not where. */
export const mapPlaceFrames = table(
  'map_place_frames',
  {
    frameId: text().notNull(),
    placeId: text().notNull(),
    frameX: real(),
    frameY: real(),
    framePositionSource: text(),
    passedFrom: passedFrom(),
    ...times(),
  },
  (self) => [
    primaryKey({ columns: [self.frameId, self.placeId] }),
    index('idx_map_place_frames_place').on(self.placeId),
  ],
);

export const placeRelations = table(
  'place_relations',
  {
    id: id(),
    fromRef: text().notNull(),
    toRef: text().notNull(),
    relationKind: text({ enum: PLACE_RELATION_KINDS }).notNull(),
    bearing: text(),
    distanceLabel: text(),
    createdAt: stamp(),
  },
  (self) => [
    oneOf(self.relationKind, quoted(PLACE_RELATION_KINDS)),
    unique().on(self.fromRef, self.toRef, self.relationKind),
    index('idx_place_relations_from').on(self.fromRef),
    index('idx_place_relations_to').on(self.toRef),
  ],
);

/** A passage between two subjects. The smaller name comes first, so both directions are one row. */
export const traversalEdges = table(
  'traversal_edges',
  {
    id: id(),
    subjectKind: text({ enum: TRAVERSAL_SUBJECT_KINDS }).notNull(),
    refA: text().notNull(),
    refB: text().notNull(),
    connectionKind: prose(),
    note: prose(),
    ...times(),
  },
  (self) => [
    oneOf(self.subjectKind, quoted(TRAVERSAL_SUBJECT_KINDS)),
    unique().on(self.subjectKind, self.refA, self.refB),
    index('idx_traversal_edges_a').on(self.subjectKind, self.refA),
    index('idx_traversal_edges_b').on(self.subjectKind, self.refB),
  ],
);

/** Where a vessel is at an event of the story. */
export const vesselWaypoints = table(
  'vessel_waypoints',
  {
    id: id(),
    frameId: text().notNull(),
    eventId: text().notNull(),
    placeId: text().notNull(),
    passedFrom: passedFrom(),
    note: prose(),
    ...times(),
  },
  (self) => [
    unique().on(self.frameId, self.eventId),
    index('idx_vessel_waypoints_frame').on(self.frameId),
    index('idx_vessel_waypoints_place').on(self.placeId),
  ],
);

/** A local map, and how its space lies in that of its parent or on the globe. */
export const mapFrames = table(
  'map_frames',
  {
    id: id(),
    name: text().notNull(),
    frameKind: text({ enum: FRAME_KINDS }).notNull(),
    parentFrameId: text(),
    anchorTx: real().notNull().default(0),
    anchorTy: real().notNull().default(0),
    anchorScale: real().notNull().default(1),
    anchorRotationDeg: real().notNull().default(0),
    rootLat: real(),
    rootLon: real(),
    ...times(),
  },
  (self) => [index('idx_map_frames_parent').on(self.parentFrameId)],
);

export const frameTerrainFeatures = table(
  'frame_terrain_features',
  {
    id: id(),
    frameId: text().notNull(),
    featureKind: text({ enum: FEATURE_KINDS }).notNull(),
    geometryType: text({ enum: GEOMETRY_TYPES }).notNull(),
    coordinates: text().notNull(),
    name: text(),
    source: text().notNull().default('manual'),
    properties: text(),
    ...times(),
  },
  (self) => [
    oneOf(self.featureKind, quoted(FEATURE_KINDS)),
    oneOf(self.geometryType, quoted(GEOMETRY_TYPES)),
    index('idx_frame_terrain_features_frame').on(self.frameId),
  ],
);
