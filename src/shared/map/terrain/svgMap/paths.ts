import type { Steps } from '../../../common/steps';
import type { Point } from '../../../types/map/map';
import { NUMBER } from './attributes';

export interface Subpath {
  points: Point[];
  closed: boolean;
}

/** Twenty characters of a curve can make a thousand positions: without a limit, a file could use up all memory. */
export const MOST_POSITIONS = 5_000_000;

const MAX_SUBDIVISION_DEPTH = 10;

const middle = (p: Point, q: Point): Point => [(p[0] + q[0]) / 2, (p[1] + q[1]) / 2];

/** Appends the curve as straight pieces, without its start. */
function flattenCubic(p0: Point, p1: Point, p2: Point, p3: Point, tol: number, out: Point[], depth = 0): void {
  const [dx, dy] = [p3[0] - p0[0], p3[1] - p0[1]];
  const offChord = ([x, y]: Point): number => Math.abs((x - p3[0]) * dy - (y - p3[1]) * dx);
  if (depth >= MAX_SUBDIVISION_DEPTH || (offChord(p1) + offChord(p2)) ** 2 <= tol * tol * (dx * dx + dy * dy)) {
    out.push(p3);
    return;
  }
  const [p01, p12, p23] = [middle(p0, p1), middle(p1, p2), middle(p2, p3)];
  const [p012, p123] = [middle(p01, p12), middle(p12, p23)];
  const pm = middle(p012, p123);
  flattenCubic(p0, p01, p012, pm, tol, out, depth + 1);
  flattenCubic(pm, p123, p23, p3, tol, out, depth + 1);
}

const TOKEN = new RegExp(`([MLHVCSZmlhvcsz])|${NUMBER.source}`, 'g');
const NUMBERS_TAKEN: Record<string, number> = { M: 2, L: 2, H: 1, V: 1, C: 6, S: 4, Z: 0 };

type Segment = { command: string; isRelative: boolean; numbers: number[] };

/** Each command with its numbers, once for each time it is repeated; one that lacks numbers has too few. */
function* segmentsOf(d: string): Generator<Segment> {
  let next: Segment = { command: 'Z', isRelative: false, numbers: [] };
  for (const [token, letter] of d.matchAll(TOKEN)) {
    if (letter) {
      if (next.numbers.length > 0) yield next;
      const command = letter.toUpperCase();
      next = { command, isRelative: command !== letter, numbers: [] };
      if (command === 'Z') yield next;
    } else if (next.command !== 'Z' && next.numbers.push(Number(token)) === NUMBERS_TAKEN[next.command]) {
      yield next;
      next = { command: next.command === 'M' ? 'L' : next.command, isRelative: next.isRelative, numbers: [] };
    }
  }
  if (next.numbers.length > 0) yield next;
}

/**
 * Null for a path with arcs or quadratic curves, 'incomplete' for one in which a command lacks a number. It stops once
 * it has more than `MOST_POSITIONS`.
 */
export function* parsePathSubpaths(d: string, tol: number): Steps<Subpath[] | 'incomplete' | null> {
  if (/[AQT]/i.test(d)) return null;
  const subpaths: Subpath[] = [];
  let current: Point = [0, 0];
  let start = current;
  let lastControl: Point | null = null;
  let positions = 0;

  for (const { command, isRelative, numbers } of segmentsOf(d)) {
    if (numbers.length !== NUMBERS_TAKEN[command]) return 'incomplete';
    const [x, y] = current;
    const along = (axis: 0 | 1, at: number): number => (numbers[at] ?? 0) + (isRelative ? current[axis] : 0);
    const pointAt = (at: number): Point => [along(0, at), along(1, at + 1)];
    const mirrored: Point = lastControl ? [2 * x - lastControl[0], 2 * y - lastControl[1]] : current;
    lastControl = null;

    if (command === 'M') start = pointAt(0);
    if (command === 'M' || (command !== 'Z' && subpaths.length === 0))
      subpaths.push({ points: [start], closed: false });
    const subpath = subpaths.at(-1);
    if (!subpath) continue;
    const { points } = subpath;
    const countBefore = points.length;
    if (command === 'Z') subpath.closed = true;
    else if (command === 'L') points.push(pointAt(0));
    else if (command === 'H') points.push([along(0, 0), y]);
    else if (command === 'V') points.push([x, along(1, 0)]);
    else if (command !== 'M') {
      lastControl = pointAt(numbers.length - 4);
      const firstControl = command === 'C' ? pointAt(0) : mirrored;
      flattenCubic(current, firstControl, lastControl, pointAt(numbers.length - 2), tol, points);
    }
    current = command === 'Z' ? start : (points.at(-1) ?? start);
    positions += points.length - countBefore;
    if (positions > MOST_POSITIONS) break;
    // A coast may be one path, which takes seconds.
    yield;
  }
  return subpaths;
}
