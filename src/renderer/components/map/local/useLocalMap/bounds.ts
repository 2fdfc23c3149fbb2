/*
 * Works out which part of a projected map is shown, and at what scale. Boxes are gathered from
 * points, narrowed to a mainland if need be, and turned by `fitInto` into a transform that
 * `chained` joins with the author's zoom.
 */
import type { ZoomTransform } from '../../../../../shared/map/drawing/mapPointer';
import { computeExtent } from '../../../../../shared/map/movement/frameMovement/extent';
import type { FrameExtent } from '../../../../../shared/types/map/frameMovement';
import type { Point } from '../../../../../shared/types/map/map';
import { FIT_GAP, MARGIN, type Room, SMALLEST_BAND } from '../../drawing/fit';

/** How much is shown around content that is a single point: of a plain map, and in degrees. */
const SPAN_AROUND_A_POINT = { plain: 100, geographic: 10 };

export function fitInto(box: FrameExtent | null, room: Room, geographic: boolean): ZoomTransform {
  const { width, height } = room;
  if (!box) return { k: 1, x: width / 2, y: height / 2 };
  const upper = room.top > 0 ? room.top + FIT_GAP : MARGIN;
  const lower = height - (room.bottom > 0 ? room.bottom + FIT_GAP : MARGIN);
  const [top, bottom] = lower - upper > SMALLEST_BAND ? [upper, lower] : [MARGIN, height - MARGIN];
  // At least one pixel each way, so that a container without a size still gets a scale above zero.
  const [across, down] = [Math.max(1, width - 2 * MARGIN), Math.max(1, bottom - top)];
  // A box without width divides to Infinity, so its height alone decides, and the other way round.
  const filling = Math.min(across / (box.maxX - box.minX), down / (box.maxY - box.minY));
  // A single point leaves no finite scale: in a free area of 400 by 300, a plain map gets 300 /
  // 100 = 3.
  const k = Number.isFinite(filling)
    ? filling
    : Math.min(across, down) / SPAN_AROUND_A_POINT[geographic ? 'geographic' : 'plain'];
  return { k, x: (width - k * (box.minX + box.maxX)) / 2, y: (top + bottom - k * (box.minY + box.maxY)) / 2 };
}

export const cornersOf = (box: FrameExtent | null): Point[] =>
  box
    ? [
        [box.minX, box.minY],
        [box.maxX, box.maxY],
      ]
    : [];

/** First `inner`, then `outer`. */
export const chained = (inner: ZoomTransform, outer: ZoomTransform): ZoomTransform => ({
  k: inner.k * outer.k,
  x: inner.x * outer.k + outer.x,
  y: inner.y * outer.k + outer.y,
});

/** Of points, in lists as deep as they come. */
export const boxAround = (coordinates: unknown[]): FrameExtent | null => computeExtent([{ coordinates }], []);

const lengthOf = ({ minX, minY, maxX, maxY }: FrameExtent): number => Math.hypot(maxX - minX, maxY - minY);
/**
 * Boxes that overlap on an axis have no gap there. Gaps of 3 across and 4 down make a distance of
 * 5.
 */
const gapBetween = (box: FrameExtent, otherBox: FrameExtent): number =>
  Math.hypot(
    Math.max(0, box.minX - otherBox.maxX, otherBox.minX - box.maxX),
    Math.max(0, box.minY - otherBox.maxY, otherBox.minY - box.maxY),
  );

/** The largest, with all that lies no farther off than it is long: among its islands overseas, France is a speck. */
export function mainlandBox(boxes: readonly FrameExtent[]): FrameExtent | null {
  let [mainland = null, ...otherBoxes] = boxes.toSorted((one, other) => lengthOf(other) - lengthOf(one));
  for (;;) {
    const main = mainland;
    const isNear = (box: FrameExtent) => main !== null && gapBetween(main, box) <= lengthOf(main);
    const near = otherBoxes.filter(isNear);
    if (!main || near.length === 0) return main;
    // The joined box is longer, so it may reach boxes that were too far off before. Each round
    // takes at least one box off the list, which ends the loop.
    mainland = boxAround([main, ...near].map(cornersOf));
    otherBoxes = otherBoxes.filter((box) => !isNear(box));
  }
}
