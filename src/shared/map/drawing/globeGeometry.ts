import type { Point } from '../../types/map/map';

/**
 * The globe as seen from far away, worked out on unit vectors: a point is turned into one once, and each frame then
 * costs it nine multiplications. Coordinates are longitude and latitude in degrees.
 */

export type Vector = [x: number, y: number, z: number];
export type Rotation = [longitude: number, latitude: number, roll: number];
type Quaternion = [number, number, number, number];

/** Segments of the longest arc there is, from a point to its antipode. Shorter arcs get fewer. */
const ARC_SAMPLES = 36;
const RADIANS = Math.PI / 180;

const dot = (a: Vector, b: Vector): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
const clampToOne = (value: number): number => Math.max(-1, Math.min(1, value));
const angleBetween = (a: Vector, b: Vector): number => Math.acos(clampToOne(dot(a, b)));
const sinCos = (degrees: number): Point => [Math.sin(degrees * RADIANS), Math.cos(degrees * RADIANS)];
const cross = (a: Vector, b: Vector): Vector => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];
const mix = (a: Vector, ofA: number, b: Vector, ofB: number): Vector => [
  a[0] * ofA + b[0] * ofB,
  a[1] * ofA + b[1] * ofB,
  a[2] * ofA + b[2] * ofB,
];

export function toVector([lon, lat]: Readonly<Point>): Vector {
  const across = Math.cos(lat * RADIANS);
  return [across * Math.cos(lon * RADIANS), across * Math.sin(lon * RADIANS), Math.sin(lat * RADIANS)];
}

export const toCoordinate = ([x, y, z]: Vector): Point => [
  Math.atan2(y, x) / RADIANS,
  Math.asin(clampToOne(z)) / RADIANS,
];

/** The point at the fraction `t` of the shortest way. Between antipodes every way is that; one of them is taken. */
export function alongGreatCircle(from: Vector, to: Vector, t: number): Vector {
  let onward = mix(to, 1, from, -dot(from, to));
  if (dot(onward, onward) < 1e-24) onward = cross(from, Math.abs(from[2]) < 0.5 ? [0, 0, 1] : [1, 0, 0]);
  const angle = angleBetween(from, to) * t;
  return mix(from, Math.cos(angle), onward, Math.sin(angle) / Math.sqrt(dot(onward, onward)));
}

export function greatCircleArc(from: Vector, to: Vector): Vector[] {
  const segments = Math.max(1, Math.ceil((angleBetween(from, to) / Math.PI) * ARC_SAMPLES));
  return Array.from({ length: segments + 1 }, (_, step) => alongGreatCircle(from, to, step / segments));
}

/** For SVG path data, in tenths of a pixel: whole numbers are much quicker to write than fractions. */
export const pathPoint = (xy: Point): string => `${Math.round(xy[0] * 10)}e-1,${Math.round(xy[1] * 10)}e-1`;

export interface Camera {
  /** Null behind the horizon. */
  project(point: Vector): Point | null;
  /** Beside the disc, the point of the horizon in that direction. */
  invert(xy: Point): Vector;
  isOnDisc(xy: Point): boolean;
  /** SVG path data of lines on the globe, cut off at the horizon and thinned outside the drawing. */
  path(lines: Iterable<readonly Vector[]>): string;
}

export interface Disc {
  cx: number;
  cy: number;
  r: number;
}

export function cameraOf(rotation: Rotation, { cx, cy, r }: Disc, size: { width: number; height: number }): Camera {
  const [sinLon, cosLon] = sinCos(rotation[0]);
  const [sinLat, cosLat] = sinCos(rotation[1]);
  const [sinRoll, cosRoll] = sinCos(rotation[2]);
  const toViewer: Vector = [cosLon * cosLat, -sinLon * cosLat, -sinLat];
  const east: Vector = [sinLon, cosLon, 0];
  const north: Vector = [cosLon * sinLat, -sinLon * sinLat, cosLat];
  const right = mix(east, cosRoll, north, -sinRoll);
  const up = mix(north, cosRoll, east, sinRoll);

  const onScreen = (point: Vector): Point => [cx + r * dot(right, point), cy - r * dot(up, point)];
  const isOutside = (a: Point, b: Point): boolean =>
    Math.max(a[0], b[0]) < 0 ||
    Math.max(a[1], b[1]) < 0 ||
    Math.min(a[0], b[0]) > size.width ||
    Math.min(a[1], b[1]) > size.height;

  function linePath(line: readonly Vector[]): string {
    let path = '';
    let isPenDown = false;
    for (let index = 1; index < line.length; index++) {
      const from = line[index - 1] as Vector;
      const to = line[index] as Vector;
      const fromDepth = dot(toViewer, from);
      const toDepth = dot(toViewer, to);
      if (fromDepth < 0 && toDepth < 0) continue;
      const share = fromDepth / (fromDepth - toDepth);
      const a = onScreen(fromDepth < 0 ? mix(from, 1 - share, to, share) : from);
      const b = onScreen(toDepth < 0 ? mix(from, 1 - share, to, share) : to);
      const isSeen = !isOutside(a, b);
      if (isSeen) path += isPenDown ? `L${pathPoint(b)}` : `M${pathPoint(a)}L${pathPoint(b)}`;
      isPenDown = isSeen && toDepth >= 0;
    }
    return path;
  }

  return {
    project: (point) => (dot(toViewer, point) < -1e-9 ? null : onScreen(point)),
    invert([x, y]) {
      const reach = Math.max(r, Math.hypot(x - cx, y - cy));
      const flat = mix(right, (x - cx) / reach, up, (cy - y) / reach);
      return mix(flat, 1, toViewer, Math.sqrt(Math.max(0, 1 - dot(flat, flat))));
    },
    isOnDisc: ([x, y]) => Math.hypot(x - cx, y - cy) <= r,
    path: (lines) => Array.from(lines, linePath).join(''),
  };
}

function toQuaternion([longitude, latitude, roll]: Rotation): Quaternion {
  const [sl, cl] = sinCos(longitude / 2);
  const [sp, cp] = sinCos(latitude / 2);
  const [sg, cg] = sinCos(roll / 2);
  return [
    cl * cp * cg + sl * sp * sg,
    sl * cp * cg - cl * sp * sg,
    cl * sp * cg + sl * cp * sg,
    cl * cp * sg - sl * sp * cg,
  ];
}

const toRotation = ([w, x, y, z]: Quaternion): Rotation => [
  Math.atan2(2 * (w * x + y * z), 1 - 2 * (x * x + y * y)) / RADIANS,
  Math.asin(clampToOne(2 * (w * y - z * x))) / RADIANS,
  Math.atan2(2 * (w * z + x * y), 1 - 2 * (y * y + z * z)) / RADIANS,
];

const multiply = ([a, b, c, d]: Quaternion, [e, f, g, h]: Quaternion): Quaternion => [
  a * e - b * f - c * g - d * h,
  a * f + b * e + c * h - d * g,
  a * g - b * h + c * e + d * f,
  a * h + b * g - c * f + d * e,
];

/** The rotation that shows `grabbed` where `rotation` shows `target`. */
export function turnOnto(rotation: Rotation, grabbed: Vector, target: Vector): Rotation {
  const axis = cross(grabbed, target);
  const length = Math.sqrt(dot(axis, axis));
  if (length === 0) return rotation;
  const half = angleBetween(grabbed, target) / 2;
  const scale = Math.sin(half) / length;
  const turn: Quaternion = [Math.cos(half), axis[2] * scale, -axis[1] * scale, axis[0] * scale];
  return toRotation(multiply(toQuaternion(rotation), turn));
}
