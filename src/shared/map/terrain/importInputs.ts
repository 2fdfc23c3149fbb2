/*
 * Runs the readers for GeoJSON layers, the settlement CSV and SVG drawings one after the other,
 * and merges their results. Each reader is a generator: its pauses pass through to the caller, and
 * its return value is the reading. Places come from the CSV and the GeoJSON layers and are reduced
 * to one per name, while features are simply joined, GeoJSON first.
 */
import type { Steps } from '../../common/steps';
import type {
  GeoJsonLayerInput,
  ImportFeature,
  ImportPlaceCandidate,
  SvgLayerReport,
  SvgSource,
} from '../../types/map/terrain';
import { parseBurgsCsv } from './burgsCsv';
import { normalizeGeoJsonLayers } from './geoJsonLayers';
import { normalizeSvgMap, type SvgReading } from './svgMap';

export interface ImportOptions {
  burgsCsv?: string | null;
  svgSources?: readonly SvgSource[];
  excludeLayers?: readonly string[];
}

export interface ImportInputs {
  features: ImportFeature[];
  places: ImportPlaceCandidate[];
  warnings: string[];
  svgLayers: SvgLayerReport[];
}

/**
 * Holds for each source separately, so several sources together may pass it. Of 1,003 warnings the
 * first 1,000 stay, and one line counts the other 3.
 */
const MOST_WARNINGS = 1_000;

/** A large file of the wrong kind has a warning for each of its million items. */
export const firstWarnings = (warnings: string[]): string[] =>
  warnings.length > MOST_WARNINGS
    ? [...warnings.slice(0, MOST_WARNINGS), `… and ${warnings.length - MOST_WARNINGS} more warning(s)`]
    : warnings;

function dedupeCandidates(places: readonly ImportPlaceCandidate[], warnings: string[]): ImportPlaceCandidate[] {
  const firstByName = new Map<string, ImportPlaceCandidate>();
  for (const place of places) {
    if (firstByName.has(place.name))
      warnings.push(`duplicate imported place name "${place.name}" — first occurrence wins`);
    else firstByName.set(place.name, place);
  }
  return [...firstByName.values()];
}

/** All that the loaded files offer. A settlement wins over a marker of its name. */
export function* collectImportInputs(
  layers: readonly GeoJsonLayerInput[],
  profile: string,
  { burgsCsv, svgSources = [], excludeLayers }: ImportOptions,
): Steps<ImportInputs> {
  const geoJson = yield* normalizeGeoJsonLayers(layers, profile);
  const burgs = typeof burgsCsv === 'string' ? yield* parseBurgsCsv(burgsCsv) : { places: [], warnings: [] };
  const duplicates: string[] = [];
  // The order decides who wins: burgs stand first, and the first of a name is kept.
  const places = dedupeCandidates([...burgs.places, ...geoJson.places], duplicates);

  const drawings: SvgReading[] = [];
  for (const { sourceKey, text } of svgSources) {
    const drawing = yield* normalizeSvgMap(text, { excludeLayers });
    // Each drawing numbers its elements from 0, so two drawings with a layer of the same name
    // would share ids without the source key.
    for (const feature of drawing.features) feature.sourceId = `${sourceKey}:${feature.sourceId}`;
    drawings.push({
      ...drawing,
      warnings: firstWarnings(drawing.warnings).map((warning) => `"${sourceKey}": ${warning}`),
    });
  }
  return {
    features: [geoJson, ...drawings].flatMap(({ features }) => features),
    places,
    warnings: [
      ...[burgs.warnings, geoJson.warnings, duplicates].flatMap(firstWarnings),
      ...drawings.flatMap(({ warnings }) => warnings),
    ],
    svgLayers: drawings.flatMap((drawing) => drawing.layers),
  };
}
