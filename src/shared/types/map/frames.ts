import type { MapFrame, MapPlace, Point, TerrainFeature } from './map';

/** Everything that one local map shows. */
export interface FrameAssembly {
  frame: MapFrame;
  /** From the root down to the frame itself. */
  parentChain: MapFrame[];
  places: MapPlace[];
  terrainFeatures: TerrainFeature[];
  children: MapFrame[];
  audit: {
    /** Places that are on the frame, but at no point of it. */
    framelessPlacesInFrame: number;
    degenerateFeatures: number;
    parentUnresolved: boolean;
  };
  coordinateSpace: 'geographic' | 'local';
}

export interface FrameMove {
  id: string;
  frameX: number;
  frameY: number;
  /** A frame that the place may not be on yet. */
  joinFrameId?: string | null;
  /** Which of the place's frames a plain move is on. */
  frameId?: string | null;
}

export interface BibleOnlyLocation {
  name: string;
  locationType: string;
}

/** A map place by its id, or else a location of the bible by its name. */
export interface PlacingItem {
  name: string;
  placeId?: string | null;
  frameX: number;
  frameY: number;
}

export interface PlacingResult {
  frameId: string;
  /** `minted`: this request made the map place. */
  placed: { name: string; placeId: string; minted: boolean }[];
  skipped: { name: string; reason: string }[];
}

export type GlobePlacingResult = { place: MapPlace; refused?: undefined } | { place: null; refused: string };

interface BasemapEntry {
  name: string;
  vertexCount: number;
  polygonCount: number;
  /** Across the date line the west is the greater longitude. */
  bbox: [southWest: Point, northEast: Point];
}

export interface CountryBasemapEntry extends BasemapEntry {
  code: string;
  /** Of the mainland. */
  centroid: Point;
}

export interface MarineBasemapEntry extends BasemapEntry {
  id: string;
  waterKind: string;
}

export interface BasemapSummary {
  frameId: string;
  name: string;
  polygons: number;
  vertices: number;
  adopted: number;
  /** Places with a position outside the outline. */
  notAdopted: number;
  alsoOnAnotherFrame: number;
  refusedAboard: number;
  /** The frame was there already, and has been refreshed. */
  reused: boolean;
}

export type CountryBasemapSummary = BasemapSummary & Pick<CountryBasemapEntry, 'code'>;
export type MarineBasemapSummary = BasemapSummary & Pick<MarineBasemapEntry, 'id' | 'waterKind'>;

export interface SolvedAnchor {
  tx: number;
  ty: number;
  scale: number;
  rotationDeg: number;
}

/** From one place, from two, from more. */
export type AnchorFitKind = 'translation' | 'similarity' | 'least-squares';

/** A place that stands on a frame and that the author has put on the globe too. */
export type ControlPlace = Pick<MapPlace, 'name' | 'positionSource'> & { placeId: string };

/** What registering a tree of frames would do to the globe positions of its places. */
export interface RegistrationForecast {
  willPlace: number;
  willRefresh: number;
  lockedCount: number;
}

interface AnchorPreview extends RegistrationForecast {
  registrable: boolean;
  pairs: ControlPlace[];
  kind: AnchorFitKind | null;
  warnings: string[];
}

export interface GlobeRegistrationPreview extends AnchorPreview {
  rootFrameId: string;
  rootFrameName: string;
  maxResidualDeg: number;
}

export interface GlobeRegistrationSummary {
  placed: number;
  refreshed: number;
  lockedSkipped: number;
  anchor: SolvedAnchor;
  warnings: string[];
}

export interface ChildAnchorPreview extends AnchorPreview {
  childFrameId: string;
  childFrameName: string;
  /** These four are null unless the frame hangs in a tree that is on the globe. */
  parentFrameId: string | null;
  parentFrameName: string | null;
  rootFrameId: string | null;
  rootFrameName: string | null;
  /** In the parent's units. */
  maxResidualLocal: number;
  currentAnchor: SolvedAnchor;
  /** It still has the scale and rotation that it was made with. */
  unsolved: boolean;
}

export interface ChildAnchorSummary extends GlobeRegistrationSummary {
  kind: AnchorFitKind | 'manual';
}
