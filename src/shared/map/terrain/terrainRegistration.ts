import { sumOf } from '../../common/sums';
import type { Point } from '../../types/map/map';
import { applyAnchor } from '../frames/frameAnchors';

/** Finds the plane transform that carries a few points, known in two systems, from the one into the other. */

export interface ControlPoint {
  importX: number;
  importY: number;
  frameX: number;
  frameY: number;
}

/** Row by row: (x, y) goes to (a·x + b·y + c, d·x + e·y + f). */
type AffineTransform = Record<'a' | 'b' | 'c' | 'd' | 'e' | 'f', number>;

type PointTransform = (point: Readonly<Point>) => Point;

/** Where the transform puts a control point, less where it should be. */
export interface RegistrationResidual {
  point: ControlPoint;
  dx: number;
  dy: number;
}

type RegistrationKind = 'identity' | 'translation' | 'similarity' | 'affine' | 'least-squares';

export interface Registration {
  kind: RegistrationKind;
  apply: PointTransform;
  residuals: RegistrationResidual[];
}

export interface SimilarityFit extends Omit<Registration, 'kind'> {
  tx: number;
  ty: number;
  scale: number;
  rotationDeg: number;
}

/** The points don't determine a transform. */
export class RegistrationError extends Error {
  override name = 'RegistrationError';
}

export const PIVOT_EPS = 1e-12;

const DEGENERATE = 'control points are degenerate (coincident or collinear) — they cannot determine a transform';
const COINCIDENT = 'control points are coincident — they cannot determine a similarity';

type Triple = [number, number, number];
type Equation = [number, number, number, number];
type Points = readonly ControlPoint[];

const affineApply =
  ({ a, b, c, d, e, f }: AffineTransform): PointTransform =>
  ([x, y]) => [a * x + b * y + c, d * x + e * y + f];

/** Takes the equation with the largest entry in the column out of the list, and clears that column in the others. */
function eliminate(equations: Equation[], column: 0 | 1 | 2): Equation {
  const pivot = equations.reduce((best, next) => (Math.abs(next[column]) > Math.abs(best[column]) ? next : best));
  if (!(Math.abs(pivot[column]) >= PIVOT_EPS)) throw new RegistrationError(DEGENERATE);
  equations.splice(equations.indexOf(pivot), 1);
  for (const equation of equations) {
    const factor = equation[column] / pivot[column];
    for (const at of [0, 1, 2, 3] as const) equation[at] -= factor * pivot[at];
  }
  return pivot;
}

function solve3x3(A: readonly [Triple, Triple, Triple], b: Triple): Triple {
  const equations = ([0, 1, 2] as const).map((row): Equation => [...A[row], b[row]]);
  const [first, second, third] = [eliminate(equations, 0), eliminate(equations, 1), eliminate(equations, 2)];
  const z = third[3] / third[2];
  const y = (second[3] - second[2] * z) / second[1];
  return [(first[3] - first[1] * y - first[2] * z) / first[0], y, z];
}

/** How the import points lie around their middle. */
function spreadOf(points: Points) {
  const x = sumOf(points, ({ importX }) => importX) / points.length;
  const y = sumOf(points, ({ importY }) => importY) / points.length;
  const xx = sumOf(points, ({ importX }) => (importX - x) ** 2);
  const yy = sumOf(points, ({ importY }) => (importY - y) ** 2);
  return { x, y, xx, yy, xy: sumOf(points, ({ importX, importY }) => (importX - x) * (importY - y)) };
}

/** Also the exact fit of three points. */
function solveAffineLeastSquares(points: Points): AffineTransform {
  const { x, y, xx, yy, xy } = spreadOf(points);
  // Among pixel coordinates, rounding alone lifts the pivot of points on one line above any fixed bound.
  if (xx * yy - xy ** 2 <= PIVOT_EPS * (xx + yy) ** 2) throw new RegistrationError(DEGENERATE);
  const rowFor = (target: 'frameX' | 'frameY'): Triple => {
    const [ofX, ofY, atMiddle] = solve3x3(
      [
        [xx, xy, 0],
        [xy, yy, 0],
        [0, 0, points.length],
      ],
      [
        sumOf(points, (point) => (point.importX - x) * point[target]),
        sumOf(points, (point) => (point.importY - y) * point[target]),
        sumOf(points, (point) => point[target]),
      ],
    );
    return [ofX, ofY, atMiddle - ofX * x - ofY * y];
  };
  const [[a, b, c], [d, e, f]] = [rowFor('frameX'), rowFor('frameY')];
  return { a, b, c, d, e, f };
}

function solveSimilarity(p1: ControlPoint, p2: ControlPoint): AffineTransform {
  const [dx, dy] = [p2.importX - p1.importX, p2.importY - p1.importY];
  const [DX, DY] = [p2.frameX - p1.frameX, p2.frameY - p1.frameY];
  const squared = dx ** 2 + dy ** 2;
  if (squared < PIVOT_EPS) throw new RegistrationError(COINCIDENT);
  const [a, d] = [(DX * dx + DY * dy) / squared, (DY * dx - DX * dy) / squared];
  const c = p1.frameX - (a * p1.importX - d * p1.importY);
  return { a, b: -d, c, d, e: a, f: p1.frameY - (d * p1.importX + a * p1.importY) };
}

const residualsOf = (points: Points, apply: PointTransform): RegistrationResidual[] =>
  points.map((point) => {
    const [x, y] = apply([point.importX, point.importY]);
    return { point, dx: x - point.frameX, dy: y - point.frameY };
  });

function chooseModel(points: Points): [RegistrationKind, AffineTransform] {
  const [first, second] = points;
  const unmoved = { a: 1, b: 0, c: 0, d: 0, e: 1, f: 0 };
  if (!first) return ['identity', unmoved];
  if (!second) return ['translation', { ...unmoved, c: first.frameX - first.importX, f: first.frameY - first.importY }];
  if (points.length === 2) return ['similarity', solveSimilarity(first, second)];
  return [points.length === 3 ? 'affine' : 'least-squares', solveAffineLeastSquares(points)];
}

/** Such a fit can be exact, and the map is upside down all the same. */
export function isMirroring({ apply }: Pick<Registration, 'apply'>): boolean {
  const [[x, y], [rightX, rightY], [upX, upY]] = [apply([0, 0]), apply([1, 0]), apply([0, 1])];
  return (rightX - x) * (upY - y) < (rightY - y) * (upX - x);
}

/** The more points, the freer the transform: from three on it may shear. */
export function solveRegistration(points: Points): Registration {
  const [kind, transform] = chooseModel(points);
  const apply = affineApply(transform);
  return { kind, apply, residuals: residualsOf(points, apply) };
}

/** Rotation, one scale and translation, as a frame's anchor has them. It never mirrors. */
export function solveSimilarityLeastSquares(points: Points): SimilarityFit {
  if (points.length < 2) throw new RegistrationError('a similarity needs at least 2 control points');
  const { x, y, xx, yy } = spreadOf(points);
  if (xx + yy < PIVOT_EPS) throw new RegistrationError(COINCIDENT);
  const X = sumOf(points, ({ frameX }) => frameX) / points.length;
  const Y = sumOf(points, ({ frameY }) => frameY) / points.length;
  const along = sumOf(points, (p) => (p.importX - x) * (p.frameX - X) + (p.importY - y) * (p.frameY - Y));
  const across = sumOf(points, (p) => (p.importX - x) * (p.frameY - Y) - (p.importY - y) * (p.frameX - X));
  const scale = Math.hypot(along, across) / (xx + yy);
  const rotationDeg = (Math.atan2(across, along) * 180) / Math.PI;
  const turn = { anchorScale: scale, anchorRotationDeg: rotationDeg };
  const [tx, ty] = applyAnchor({ ...turn, anchorTx: X, anchorTy: Y }, [-x, -y]);
  const apply: PointTransform = (point) => applyAnchor({ ...turn, anchorTx: tx, anchorTy: ty }, point);
  return { tx, ty, scale, rotationDeg, apply, residuals: residualsOf(points, apply) };
}
