import { type GeoGeometryObjects, geoArea, geoBounds, geoIdentity, geoMercator, geoPath, geoStream } from 'd3-geo';
import type { MapPlace, Point, TerrainFeature } from '../../../../shared/types/map/map';

/** From a frame's coordinates onto a plane with y downwards, before it is fitted and zoomed. */
export interface FrameProjection {
  project(point: Readonly<Point>): Point | null;
  invert(point: Point): Point | null;
  /** The lines of a shape. A ring ends where it began. */
  linesOf(geometry: GeoGeometryObjects): Point[][];
  centroid(geometry: GeoGeometryObjects): Point | null;
}

/** Mercator has no room for the poles. */
const LAST_LATITUDE = 85.05;
/** What is wider goes round the world, and is cut where every atlas cuts it. */
const NEARLY_A_TURN = 350;

export const isGeographic = (coordinateSpace?: string | null): boolean => coordinateSpace === 'geographic';

export const isFramePlaced = <Place extends Pick<MapPlace, 'frameX' | 'frameY'>>(
  place: Place,
): place is Place & { frameX: number; frameY: number } => place.frameX !== null && place.frameY !== null;

function isClockwise(ring: Point[]): boolean {
  let twiceArea = 0;
  for (const [index, [x, y]] of ring.entries()) {
    const [nextX, nextY] = ring[index + 1] ?? [x, y];
    twiceArea += x * nextY - nextX * y;
  }
  return twiceArea <= 0;
}

function closed(ring: Point[]): Point[] {
  const [first] = ring;
  return first && String(first) !== String(ring.at(-1)) ? [...ring, first] : ring;
}

/** Wound the other way, a shape on a sphere is the whole world but itself. Judged whole: one around a pole has two rims. */
const woundOnSphere = (rings: Point[][]): Point[][] =>
  geoArea({ type: 'Polygon', coordinates: rings }) > 2 * Math.PI ? rings.map((ring) => ring.toReversed()) : rings;

/** Wound the other way, a shape would cut a hole into those that it is painted with. */
const woundOnPlane = (rings: Point[][]): Point[][] =>
  rings.map((ring, index) => (isClockwise(ring) === (index === 0) ? ring : ring.toReversed()));

/** Outer rings run clockwise and holes the other way, however the file had them. */
export function toGeometry(
  { geometryType: type, coordinates }: Pick<TerrainFeature, 'geometryType' | 'coordinates'>,
  geographic: boolean,
): GeoGeometryObjects {
  const wound = (rings: Point[][]) => (geographic ? woundOnSphere : woundOnPlane)(rings.map(closed));
  if (type === 'Polygon') return { type, coordinates: wound(coordinates as Point[][]) };
  if (type === 'MultiPolygon') return { type, coordinates: (coordinates as Point[][][]).map(wound) };
  return type === 'Point' ? { type, coordinates: coordinates as Point } : { type, coordinates: coordinates as Point[] };
}

/** The narrowest box around it all. Across the 180th meridian its east edge is counted on past 180. */
export function geographicBox(geometries: GeoGeometryObjects[]) {
  // Of the corners alone: an island with an edge from -180 to 180, as Fiji has one, would count as going round the world.
  const coordinates: Point[] = [];
  const ignored = () => {};
  const corners = { lineStart: ignored, lineEnd: ignored, polygonStart: ignored, polygonEnd: ignored };
  geoStream({ type: 'GeometryCollection', geometries }, { ...corners, point: (x, y) => void coordinates.push([x, y]) });
  const [[minX, minY], [east, maxY]] = geoBounds({ type: 'MultiPoint', coordinates });
  if (!Number.isFinite(minX)) return null;
  const maxX = east < minX ? east + 360 : east;
  return maxX - minX > NEARLY_A_TURN ? { minX: -180, minY, maxX: 180, maxY } : { minX, minY, maxX, maxY };
}

const finite = (point: Point | null | undefined): Point | null =>
  point && Number.isFinite(point[0]) && Number.isFinite(point[1]) ? point : null;

/** A geographic frame is turned to the middle of `content`, so that the world is cut on its far side. */
export function frameProjection(geographic: boolean, content: GeoGeometryObjects[]): FrameProjection {
  const box = geographic ? geographicBox(content) : null;
  const projection = geographic
    ? geoMercator()
        .rotate([box ? -(box.minX + box.maxX) / 2 : 0, 0])
        .scale(180 / Math.PI)
        .translate([0, 0])
        .precision(0)
    : geoIdentity().reflectY(true);
  return {
    project: ([x, y]) => finite(projection([x, geographic ? Math.max(-LAST_LATITUDE, Math.min(LAST_LATITUDE, y)) : y])),
    invert: (point) => finite(projection.invert?.(point)),
    centroid: (geometry) => finite(geoPath(projection).centroid(geometry)),
    linesOf(geometry) {
      const lines: Point[][] = [];
      geoPath(projection, {
        beginPath() {},
        arc() {},
        moveTo: (x, y) => lines.push([[x, y]]),
        lineTo: (x, y) => lines.at(-1)?.push([x, y]),
        closePath: () => lines.at(-1)?.push(lines.at(-1)?.[0] as Point),
      })(geometry);
      return lines;
    },
  };
}
