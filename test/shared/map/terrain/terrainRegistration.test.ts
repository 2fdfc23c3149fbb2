import { expect, test } from 'vitest';
import { solveRegistration, solveSimilarityLeastSquares } from '../../../../src/shared/map/terrain/terrainRegistration';

const pair = (importX: number, importY: number, frameX = importX, frameY = importY) => ({
  importX,
  importY,
  frameX,
  frameY,
});

const TURNED = [pair(10, 20, -5, 2), pair(30, 20, -5, 12), pair(10, 50, -20, 2), pair(20, 30, -10, 7)];
const MIRRORED = [pair(0, 0), pair(4, 0, -4, 0), pair(0, 2), pair(2, 2, -2, 2)];

test.each([
  { kind: 'identity', points: [], to: [40, 60] },
  { kind: 'translation', points: TURNED.slice(0, 1), to: [25, 42] },
  { kind: 'similarity', points: TURNED.slice(0, 2), to: [-25, 17] },
  { kind: 'affine', points: MIRRORED.slice(0, 3), to: [-40, 60] },
  { kind: 'least-squares', points: TURNED, to: [-25, 17] },
])('$points.length points give $kind', ({ kind, points, to }) => {
  const fit = solveRegistration(points);
  expect([fit.kind, fit.apply([40, 60])]).toEqual([kind, to.map((value) => expect.closeTo(value, 9))]);
  expect(fit.residuals).toEqual(points.map((point) => ({ point, dx: expect.closeTo(0), dy: expect.closeTo(0) })));
});

test.each([
  { why: 'are coincident', points: [pair(1, 1), pair(1, 1, 2, 2)] },
  { why: 'are degenerate', points: [pair(0, 0), pair(1, 1), pair(2, 2)] },
  // Rounding keeps these from lying on their line exactly.
  { why: 'are degenerate', points: [100.1, 700.7, 1300.3, 1900.9].map((x) => pair(x, x * 0.7 + 33.3)) },
])('$points.length points that $why are refused', ({ why, points }) => {
  expect(() => solveRegistration(points)).toThrow(why);
});

test('a similarity never mirrors, and its residuals show that', () => {
  const { scale, residuals } = solveSimilarityLeastSquares(MIRRORED);
  expect(scale).toBeGreaterThan(0);
  expect(residuals.some(({ dx, dy }) => Math.hypot(dx, dy) > 1)).toBe(true);
});
