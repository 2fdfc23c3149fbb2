/*
 * Turns the raw text of one SVG element into lists of points, each marked closed or open. Control
 * enters at outlinesOf, which either runs the path generator or looks up a plain function by tag
 * name. Both answer with outlines or with a sentence saying why the element was skipped, so a
 * caller has to tell a string from a list.
 */
import type { Steps } from '../../../common/steps';
import type { Point } from '../../../types/map/map';
import { attr, numAttr, parsePointList } from './attributes';
import { parsePathSubpaths, type Subpath } from './paths';

/** The outlines of an element in its own coordinates, or what is wrong with it. */
type Outlines = Subpath[] | string;

const ELLIPSE_SEGMENTS = 32;

function* path(raw: string, tolerance: number): Steps<Outlines> {
  const d = attr(raw, 'd');
  if (!d) return 'with no d — skipped';
  const subpaths = yield* parsePathSubpaths(d, tolerance);
  // This check must come before the fallback below: 'incomplete' is itself a string and would
  // otherwise be passed on as if it were the message.
  if (subpaths === 'incomplete') return 'has a command that lacks a number — skipped';
  return (
    subpaths ??
    'uses arc or quadratic commands (A/Q/T), which this importer does not draw — skipped rather than approximated. Re-export with curves as cubic Beziers.'
  );
}

function pointList(raw: string, closed: boolean): Outlines {
  const points = parsePointList(attr(raw, 'points') ?? '');
  return points.length > 0 ? [{ points, closed }] : 'with no points — skipped';
}

function line(raw: string): Outlines {
  const ends = [1, 2].map((end) => [numAttr(raw, `x${end}`), numAttr(raw, `y${end}`)]);
  // Past the null check each coordinate is a number, which is what makes the cast hold. Rect and
  // ellipse read a missing number as 0 instead.
  return ends.flat().includes(null) ? 'missing an endpoint — skipped' : [{ points: ends as Point[], closed: false }];
}

const orZero = (raw: string, name: string): number => numAttr(raw, name) ?? 0;

function rect(raw: string): Outlines {
  const [x, y, width, height] = [orZero(raw, 'x'), orZero(raw, 'y'), orZero(raw, 'width'), orZero(raw, 'height')];
  if (width <= 0 || height <= 0) return 'without a positive size — skipped';
  const points: Point[] = [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ];
  return [{ points, closed: true }];
}

function ellipse(raw: string, rx: number, ry: number): Outlines {
  if (rx <= 0 || ry <= 0) return 'without a positive radius — skipped';
  const [cx, cy] = [orZero(raw, 'cx'), orZero(raw, 'cy')];
  const points = Array.from({ length: ELLIPSE_SEGMENTS }, (_, step): Point => {
    // Step 0 lies at (cx + rx, cy) and step 8, a quarter turn, at (cx, cy + ry). The start isn't
    // repeated at the end, since closed already joins step 31 to it.
    const angle = (2 * Math.PI * step) / ELLIPSE_SEGMENTS;
    return [cx + rx * Math.cos(angle), cy + ry * Math.sin(angle)];
  });
  return [{ points, closed: true }];
}

/** By the name of their tag. */
const SIMPLE_SHAPES: Record<string, (raw: string) => Outlines> = {
  polyline: (raw) => pointList(raw, false),
  polygon: (raw) => pointList(raw, true),
  line,
  rect,
  ellipse: (raw) => ellipse(raw, orZero(raw, 'rx'), orZero(raw, 'ry')),
  circle: (raw) => ellipse(raw, orZero(raw, 'r'), orZero(raw, 'r')),
};

export const DRAWN_TAGS = ['path', ...Object.keys(SIMPLE_SHAPES)];

export function* outlinesOf(tag: string, raw: string, tolerance: number): Steps<Outlines> {
  // A tag without an entry gives an empty list, so it passes without a complaint.
  return tag === 'path' ? yield* path(raw, tolerance) : (SIMPLE_SHAPES[tag]?.(raw) ?? []);
}
