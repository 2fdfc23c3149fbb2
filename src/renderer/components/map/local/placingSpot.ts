/*
 * Picks one point, in the frame's own coordinates, for places that are put down together. A box
 * around the terrain and the placed points is given a size if it lacks one, and the first spot of
 * a grid over it is taken.
 */
import { longitudeNear } from '../../../../shared/map/frames/frameAnchors';
import { placementGrid } from '../../../../shared/map/frames/placementGrid';
import { computeExtent } from '../../../../shared/map/movement/frameMovement/extent';
import type { FrameExtent } from '../../../../shared/types/map/frameMovement';
import type { MapPlace, Point, TerrainFeature } from '../../../../shared/types/map/map';
import { geographicBox, isFramePlaced, isGeographic, toGeometry } from './frameProjection';

const BLANK_SIDE = 100;

/** A map with nothing on it, or with everything on one line, is given a size. */
function withSize(box: FrameExtent | null): FrameExtent {
  if (box && box.maxX > box.minX && box.maxY > box.minY) return box;
  const { minX = 0, minY = 0 } = box ?? {};
  // Without a box the result runs from -50 to 50 on both axes. A flat box is replaced around its
  // minimum corner: 20 to 20 by 0 to 40 becomes -30 to 70 by -50 to 50.
  const half = BLANK_SIDE / 2;
  return { minX: minX - half, minY: minY - half, maxX: minX + half, maxY: minY + half };
}

/** Where places go that are put down together: a free spot near the middle of the map. */
export function placingSpot(frame: {
  places: readonly Pick<MapPlace, 'frameX' | 'frameY'>[];
  terrainFeatures: readonly Pick<TerrainFeature, 'geometryType' | 'coordinates'>[];
  coordinateSpace?: string | null;
}): Point {
  const { places, terrainFeatures } = frame;
  const geographic = isGeographic(frame.coordinateSpace);
  const points = places.filter(isFramePlaced).map(({ frameX, frameY }): Point => [frameX, frameY]);
  const box = withSize(
    geographic
      ? geographicBox([
          ...terrainFeatures.map((feature) => toGeometry(feature, true)),
          { type: 'MultiPoint', coordinates: points },
        ])
      : computeExtent(terrainFeatures, places),
  );
  const middle: Point = [(box.minX + box.maxX) / 2, (box.minY + box.maxY) / 2];
  const near = ([x, y]: Point, meridian: number): Point => [geographic ? longitudeNear(x, meridian) : x, y];
  // A geographic box may count past 180, say from 170 to 190, while a place in it is stored at
  // -175. Both must be on the same turn to be compared.
  const occupied = points.map((point) => near(point, middle[0]));
  // A grid without a spot falls back on the middle. The longitude is then brought back around 0.
  return near(placementGrid(box, occupied, 1)[0] ?? middle, 0);
}
