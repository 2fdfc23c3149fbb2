import { geoArea, geoBounds, geoCentroid, geoContains } from 'd3-geo';
import type { MultiPolygon, Polygon } from 'geojson';
import { inNameOrder } from '../../../../../shared/common/collator';
import { distanceToSegment } from '../../../../../shared/common/distanceToSegment';
import { longitudeNear } from '../../../../../shared/map/frames/frameAnchors';
import type { Point } from '../../../../../shared/types/map/map';

/** A real country or body of water, in longitude and latitude. Its outer rings run clockwise. */
export interface Outline {
  id: string;
  properties: { name: string; featurecla?: string };
  geometry: Polygon | MultiPolygon;
}

/** Decodes its outlines once, when they are first asked for. */
export function makeCatalogue(decode: () => Outline[]) {
  let outlines: Outline[] | undefined;
  function list(): Outline[] {
    outlines ??= decode().sort((one, other) => inNameOrder(one.properties.name, other.properties.name));
    return outlines;
  }
  return { list, find: (id: string): Outline | null => list().find((outline) => outline.id === id) ?? null };
}

export const polygonsOf = ({ geometry }: Outline): Polygon[] =>
  geometry.type === 'Polygon'
    ? [geometry]
    : geometry.coordinates.map((coordinates) => ({ type: 'Polygon', coordinates }));

export function measure(outline: Outline) {
  const polygons = polygonsOf(outline);
  const vertexCount = polygons.flatMap(({ coordinates }) => coordinates).reduce((sum, ring) => sum + ring.length, 0);
  return { vertexCount, polygonCount: polygons.length, bbox: geoBounds(outline.geometry) };
}

/** That of the largest polygon: with its islands, the middle of France lies in the sea. */
export function mainlandCentroid(outline: Outline): Point {
  const sized = polygonsOf(outline).map((polygon) => ({ polygon, area: geoArea(polygon) }));
  return geoCentroid(sized.reduce((largest, next) => (next.area > largest.area ? next : largest)).polygon);
}

/** Walking a long coast takes a millisecond, so only the polygons whose bounds hold the point are walked. */
export function insideTestOf(outline: Outline): (point: Point) => boolean {
  const bounded = polygonsOf(outline).map((polygon) => ({ polygon, bounds: geoBounds(polygon) }));
  const degreesEast = (from: number, to: number): number => (((to - from) % 360) + 360) % 360;
  return ([lon, lat]) =>
    bounded.some(({ polygon, bounds: [[west, south], [east, north]] }) => {
      const width = west <= east ? east - west : degreesEast(west, east);
      return lat >= south && lat <= north && degreesEast(west, lon) <= width && geoContains(polygon, [lon, lat]);
    });
}

const KM_A_DEGREE = 111.2;

/** Whether a point is no further than that from the outline. So near, the earth is flat. */
export function nearTestOf(outline: Outline, km: number): (point: Point) => boolean {
  const reach = km / KM_A_DEGREE;
  const rings = polygonsOf(outline).flatMap(({ coordinates }) => coordinates);
  return ([lon, lat]) => {
    const width = Math.cos((lat * Math.PI) / 180);
    const fromPoint = ([x = 0, y = 0]: number[]) => ({ x: (longitudeNear(x, lon) - lon) * width, y: y - lat });
    return rings.some((ring) =>
      ring.some((end, at) => {
        const start = ring[at - 1] ?? end;
        // Most of a long coast is nowhere near, which is quickly seen by the latitudes alone.
        const [startLat = 0, endLat = 0] = [start[1], end[1]];
        if (Math.min(startLat, endLat) > lat + reach || Math.max(startLat, endLat) < lat - reach) return false;
        return distanceToSegment({ x: 0, y: 0 }, fromPoint(start), fromPoint(end)) <= reach;
      }),
    );
  };
}
