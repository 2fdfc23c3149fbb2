/*
 * Finds the box around a map's terrain and places by running both through the same visitor, which
 * widens the box point by point.
 */
import type { FrameExtent } from '../../../types/map/frameMovement';
import type { MapPlace, TerrainFeature } from '../../../types/map/map';

/** Walks the points of a shape, however deep its lists are nested. */
function eachPoint(coordinates: unknown, visit: (x: number, y: number) => void): void {
  if (!Array.isArray(coordinates)) return;
  const [x, y] = coordinates;
  if (typeof x !== 'number') for (const inner of coordinates) eachPoint(inner, visit);
  else if (typeof y === 'number') visit(x, y);
}

/** Null for a map that has nothing on it. */
export function computeExtent(
  features: readonly Pick<TerrainFeature, 'coordinates'>[],
  places: readonly Pick<MapPlace, 'frameX' | 'frameY'>[],
  countX = (x: number): number => x,
): FrameExtent | null {
  // Starts inside out, so the first point sets all four sides; if none comes, minX stays above
  // maxX and the result is null.
  const box = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };
  function include(givenX: number, y: number): void {
    // Longitudes 170 and -170 are 340 apart, but counted as 170 and 190 only 20.
    const x = countX(givenX);
    if (!Number.isFinite(x) || !Number.isFinite(y)) return;
    box.minX = Math.min(box.minX, x);
    box.minY = Math.min(box.minY, y);
    box.maxX = Math.max(box.maxX, x);
    box.maxY = Math.max(box.maxY, y);
  }
  for (const { coordinates } of features) eachPoint(coordinates, include);
  // A place with a null coordinate adds nothing, since eachPoint visits only pairs of numbers.
  for (const { frameX, frameY } of places) eachPoint([frameX, frameY], include);
  return box.minX <= box.maxX ? box : null;
}
