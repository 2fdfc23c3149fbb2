import type { FrameExtent } from '../../types/map/frameMovement';
import type { Point } from '../../types/map/map';
import { distanceBetween } from '../drawing/mapPointer';

const STEPS_ACROSS = 20;
const RINGS = 200;
const CLEAR_STEPS = 0.75;

/** The cells around the centre, ring by ring, and each ring row by row from the top. */
function* cellsOutwards(): Generator<Point> {
  yield [0, 0];
  for (let ring = 1; ring < RINGS; ring++) {
    for (let row = ring; row >= -ring; row--) {
      const stride = Math.abs(row) === ring ? 1 : 2 * ring;
      for (let column = -ring; column <= ring; column += stride) yield [column, row];
    }
  }
}

/** Free spots as near to the middle of a map as can be. On a crowded one there may be fewer than were asked for. */
export function placementGrid(extent: FrameExtent, occupied: readonly Point[], count: number): Point[] {
  const { minX, minY, maxX, maxY } = extent;
  const step = Math.min(maxX - minX, maxY - minY) / STEPS_ACROSS;
  const spots: Point[] = [];
  for (const [column, row] of cellsOutwards()) {
    if (spots.length >= count) break;
    const cell: Point = [(minX + maxX) / 2 + column * step, (minY + maxY) / 2 + row * step];
    // Cells are a whole step apart, so the spots found are never in each other's way.
    if (occupied.every((taken) => distanceBetween(taken, cell) >= CLEAR_STEPS * step)) spots.push(cell);
  }
  return spots;
}
