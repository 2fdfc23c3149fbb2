import { counted } from '../../common/counted';
import type { Point } from '../../types/map/map';

/** What the pointer does on a map, the same on the globe and on a local map. All distances are pixels on screen. */

export const MARKER_HIT_RADIUS_PX = 10;
export const CLICK_SLOP_PX = 3;
export const DROP_REACH_PX = 12;
const SAME_POINT_PX = 0.5;

/** A point of the map lies on screen at (its x × k + x, its y × k + y). */
export interface ZoomTransform {
  k: number;
  x: number;
  y: number;
}

export interface NamedAnchor {
  name: string;
  at: Point;
}

export const NO_ZOOM: ZoomTransform = { k: 1, x: 0, y: 0 };

export const zoomed = (at: Point, { k, x, y }: ZoomTransform): Point => [at[0] * k + x, at[1] * k + y];
export const unzoomed = (at: Point, { k, x, y }: ZoomTransform): Point => [(at[0] - x) / k, (at[1] - y) / k];

export const distanceBetween = (one: Point, other: Point): number => Math.hypot(one[0] - other[0], one[1] - other[1]);

/** The nearest within reach; of two that are equally near the later, which is drawn on top. */
export function nearestWithin<Thing>(
  pointer: Point,
  things: Iterable<Thing>,
  pointOf: (thing: Thing) => Point | null,
  reach: number,
): { thing: Thing; xy: Point } | null {
  let nearest: { thing: Thing; xy: Point } | null = null;
  let least = reach;
  for (const thing of things) {
    const xy = pointOf(thing);
    if (!xy || !(distanceBetween(pointer, xy) <= least)) continue;
    least = distanceBetween(pointer, xy);
    nearest = { thing, xy };
  }
  return nearest;
}

/** Where a drop would land, with the name of everything that stands at that point. */
export function placePointUnder(
  pointer: Point,
  anchors: readonly NamedAnchor[],
  transform = NO_ZOOM,
  reach = DROP_REACH_PX,
): { names: string[]; xy: Point } | null {
  const onScreen = ({ at }: NamedAnchor) => zoomed(at, transform);
  const xy = nearestWithin(pointer, anchors, onScreen, reach)?.xy;
  if (!xy) return null;
  const anchorsThere = anchors.filter((anchor) => distanceBetween(onScreen(anchor), xy) <= SAME_POINT_PX);
  return { names: anchorsThere.map(({ name }) => name), xy };
}

export const placesUnder = (...drop: Parameters<typeof placePointUnder>): string[] =>
  placePointUnder(...drop)?.names ?? [];

export const pastSlop = (pressAt: Point, event: { clientX: number; clientY: number }): boolean =>
  distanceBetween(pressAt, [event.clientX, event.clientY]) > CLICK_SLOP_PX;

export function dropTargetLabel(moverName: string, namesUnder: readonly string[]): string {
  const [first, ...otherNames] = namesUnder;
  if (first === undefined) return moverName;
  return `${moverName} → ${first}${otherNames.length > 0 ? ` or ${counted(otherNames.length, 'other place')}` : ''}`;
}
