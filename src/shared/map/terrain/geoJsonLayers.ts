/*
 * Sorts the features of parsed GeoJSON layers into places and terrain features, with one shared
 * list of warnings. A feature must first pass the checks of its geometry type and coordinates, and
 * then gets a source id that is unique over all layers of the call. After that a Point needs a
 * name, while the other geometries take their kind from the layer's name. The profile decides how
 * much may be read from names and notes. The generator pauses after each feature.
 */
import type { Steps } from '../../common/steps';
import { asRecord, asText, isOneOf } from '../../common/unknownValues';
import { type FeatureKind, GEOMETRY_TYPES, type GeometryType, type PlaceKind, type Point } from '../../types/map/map';
import type { GeoJsonLayerInput, ImportReading } from '../../types/map/terrain';

/** Reads GeoJSON layers: named points become places, lines and areas terrain. What can't be read is a warning. */

/** The dialect of the Azgaar map generator's exports. Under any other profile nothing is inferred from names. */
export const DEFAULT_PROFILE = 'azgaar';

const LONGEST_NAME_IN_A_NOTE = 60;
const WATER_CELL_TYPES = ['ocean', 'lake'];
const MOST_PLUS_SIGNS = 8;

type Properties = Record<string, unknown>;

/**
 * Further entries, such as a height, are allowed; numbers held as text, NaN and infinities are
 * not.
 */
const isCoordPair = (value: unknown): value is Point =>
  Array.isArray(value) && Number.isFinite(value[0]) && Number.isFinite(value[1]);

const listOf =
  (least: number, isElement: (value: unknown) => boolean) =>
  (value: unknown): boolean =>
    Array.isArray(value) && value.length >= least && value.every(isElement);

/**
 * One ring or more, each of at least three positions. Whether a ring closes is not checked here.
 */
const isPolygon = listOf(1, listOf(3, isCoordPair));
const WELL_FORMED: Record<GeometryType, (value: unknown) => boolean> = {
  Point: isCoordPair,
  LineString: listOf(2, isCoordPair),
  Polygon: isPolygon,
  MultiPolygon: listOf(1, isPolygon),
};

const coordinatesLookValid = (type: GeometryType, coords: unknown): coords is unknown[] => WELL_FORMED[type](coords);

const firstString = (...values: unknown[]): string | null =>
  values.map((value) => asText(value).trim()).find((text) => text !== '') ?? null;

function extractName(profile: string, props: Properties): string | null {
  const name = firstString(props.name, props.Name);
  if (name !== null || profile !== DEFAULT_PROFILE) return name;
  // Only the note's first line can stand in for a name, and only up to 60 characters: a line of 61
  // gives no name, and a Point without one is skipped.
  const firstLine = firstString(asText(props.note).split('\n', 1)[0]);
  return firstLine !== null && firstLine.length <= LONGEST_NAME_IN_A_NOTE ? firstLine : null;
}

const markerPlaceKind = (profile: string, props: Properties): PlaceKind =>
  profile === DEFAULT_PROFILE && /city|town|village|burg|capital|settlement/i.test(asText(props.type))
    ? 'settlement'
    : 'landmark';

function linearFeatureKind(profile: string, layer: string): FeatureKind {
  if (profile !== DEFAULT_PROFILE) return 'other';
  // River is tested first, so a layer called "river routes" holds rivers.
  if (/river/i.test(layer)) return 'river';
  return /route|road/i.test(layer) ? 'route' : 'other';
}

const areaFeatureKind = (profile: string, layer: string): FeatureKind =>
  profile === DEFAULT_PROFILE && /cell/i.test(layer) ? 'landmass' : 'zone';

/** A repeated id gets a "+" more each time, and then a number: a file may give one id to all its features. */
function uniqueIds(): (id: string) => string {
  const used = new Set<string>();
  const repeats = new Map<string, number>();
  return (id) => {
    let unique = id;
    while (used.has(unique)) {
      // The count is kept per id between calls, so a late repeat doesn't try all the earlier forms
      // again. Id "a" gives a, a+, a++ and so on, and from the ninth repeat a+9. The loop goes on
      // while a form is taken, as when the file itself holds "a+".
      const count = (repeats.get(id) ?? 0) + 1;
      repeats.set(id, count);
      unique = id + (count > MOST_PLUS_SIGNS ? `+${count}` : '+'.repeat(count));
    }
    used.add(unique);
    return unique;
  };
}

/**
 * A numeric 0 becomes "0", which is not falsy, so it holds as an id and the index doesn't replace
 * it.
 */
const ownId = ({ id }: Properties): string => (typeof id === 'number' ? String(id) : asText(id).trim());

export function* normalizeGeoJsonLayers(
  layers: readonly GeoJsonLayerInput[],
  profile = DEFAULT_PROFILE,
): Steps<ImportReading> {
  const { places, features, warnings }: ImportReading = { places: [], features: [], warnings: [] };
  const unique = uniqueIds();

  // Returns 'water' for an ocean or lake cell, so that the caller can count them for a single
  // warning per layer. `warn` returns undefined, so a rejected feature can leave by returning its
  // call.
  function readFeature(layer: string, index: number, feature: Properties): 'water' | undefined {
    const warn = (problem: string) => void warnings.push(`layer "${layer}" feature ${index}: ${problem}`);
    const { type, coordinates } = asRecord(feature.geometry);
    if (typeof type !== 'string') return warn('missing geometry — skipped');
    if (!isOneOf(GEOMETRY_TYPES, type)) return warn(`unsupported geometry "${type}" — skipped`);
    if (!coordinatesLookValid(type, coordinates)) return warn('empty/malformed coordinates — skipped');

    const props = asRecord(feature.properties);
    // Claimed before the checks on name and water, so a feature skipped there still uses up its
    // id.
    const sourceId = unique(`${layer}:${ownId(props) || index}`);
    const name = extractName(profile, props);
    const properties = Object.keys(props).length > 0 ? props : null;
    if (type === 'Point') {
      if (name === null) return warn('unnamed Point — skipped (a place needs a name)');
      const [importX, importY] = coordinates as Point;
      places.push({ name, placeKind: markerPlaceKind(profile, props), importX, importY, sourceId, properties });
      return;
    }
    // Points have left by now, so whatever is not a LineString here is an area.
    const featureKind = (type === 'LineString' ? linearFeatureKind : areaFeatureKind)(profile, layer);
    // The generator's cells cover the whole world, its seas too.
    if (featureKind === 'landmass' && WATER_CELL_TYPES.includes(asText(props.type))) return 'water';
    features.push({ featureKind, geometryType: type, coordinates, name, sourceId, properties });
  }

  for (const { layer, collection } of layers) {
    const featureList = asRecord(collection).features;
    if (!Array.isArray(featureList)) {
      warnings.push(`layer "${layer}": not a FeatureCollection (no features array) — skipped`);
      continue;
    }
    let waterCells = 0;
    for (const [index, feature] of featureList.entries()) {
      if (readFeature(layer, index, asRecord(feature)) === 'water') waterCells += 1;
      yield;
    }
    if (waterCells > 0) warnings.push(`layer "${layer}": ${waterCells} ocean or lake cell(s) are not land — skipped`);
  }
  return { places, features, warnings };
}
