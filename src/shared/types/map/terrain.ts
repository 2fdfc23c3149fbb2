import type { RegistrationResidual } from '../../map/terrain/terrainRegistration';
import type { AlignmentProposal } from '../ai/lanes';
import type { FeatureKind, GeometryType, PlaceKind } from './map';

/** A place that an imported map offers, in that map's own coordinates. */
export interface ImportPlaceCandidate {
  name: string;
  placeKind: PlaceKind;
  importX: number;
  importY: number;
  sourceId: string;
  properties: Record<string, unknown> | null;
  description?: string;
}

/** A shape that an imported map offers, in that map's own coordinates. */
export interface ImportFeature {
  featureKind: FeatureKind;
  geometryType: Exclude<GeometryType, 'Point'>;
  coordinates: unknown[];
  name: string | null;
  sourceId: string;
  properties: Record<string, unknown> | null;
}

export interface ImportReading {
  places: ImportPlaceCandidate[];
  features: ImportFeature[];
  warnings: string[];
}

export interface GeoJsonLayerInput {
  layer: string;
  collection: unknown;
}

export interface SvgSource {
  sourceKey: string;
  text: string;
}

/** One top-level group of a drawing. */
export interface SvgLayerReport {
  layer: string;
  /** Null for a skipped layer. */
  featureKind: FeatureKind | null;
  features: number;
  vertices: number;
  skipped: boolean;
  reason: 'decoration' | 'excluded' | null;
}

export interface LoadedSourceFile {
  fileName: string;
  layer: string;
  kind: 'geojson' | 'svg' | 'burgs-csv';
  svgLayers?: SvgLayerReport[];
}

export interface LoadedSources {
  files: LoadedSourceFile[];
  warnings: string[];
}

export type Bbox = Record<'minX' | 'minY' | 'maxX' | 'maxY', number>;

export interface TerrainImportPreview {
  featureCounts: Record<FeatureKind, number>;
  placeCandidates: { name: string; placeKind: PlaceKind; matchesExisting: boolean }[];
  /** In the frame's coordinates; null when nothing was registered. */
  bbox: Bbox | null;
  residuals: RegistrationResidual[];
  /** What a commit takes off the frame of what earlier imports brought: so many shapes, and the places by name. */
  removes: { features: number; places: string[] };
  warnings: string[];
}

export interface TerrainImportSummary {
  featuresReplaced: number;
  placesCreated: number;
  placesLinked: number;
  placesPruned: number;
  /** Those that stay where the author put them. */
  placesPreserved: number;
  warnings: string[];
}

/** What an import that is taken back leaves and takes along. */
export interface TerrainTakenBack {
  features: number;
  places: number;
  /** The names of its places that stay, since the author has placed them or the story uses them. */
  kept: string[];
}

export interface ContainmentSeedSummary {
  assigned: number;
  positioned: number;
  unpositioned: number;
}

/** The proposals that did come, when the model left some of its requests unanswered. */
export interface PartialAlignments {
  proposals: AlignmentProposal[];
  warning: string;
}
