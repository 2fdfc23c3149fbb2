import { clamp } from '../../common/clamp';
import { distanceToSegment } from '../../common/distanceToSegment';
import { boundsOf, type Point } from './graphArrangements';
import type { GraphScene, SceneEdge, SceneNode } from './graphScene';

/** Where the graph's marks are on the screen, and which of them lies under the pointer. */

/** Only a drawing that wouldn't fit at this zoom can be made smaller. */
export const GRAPH_MIN_ZOOM = 0.15;
export const GRAPH_MAX_ZOOM = 4;
const NODE_MIN_SCREEN_PX = 3;
/** With more nodes than this in view, their names are left out. */
const LABEL_CROWD_LIMIT = 40;
const CAST_CROWD_LIMIT = 120;
const BOW_STEP_PX = 16;
const LOOP_PX = 26;
/** How far beside a mark a click still means it. */
const REACH_PX = 5;

export interface GraphView {
  zoom: number;
  pan: Point;
}

export interface Viewport extends GraphView {
  width: number;
  height: number;
  textScale: number;
}

const distance = (one: Point, other: Point): number => Math.sqrt((one.x - other.x) ** 2 + (one.y - other.y) ** 2);

export const toScreen = ({ x, y }: Point, { zoom, pan }: GraphView): Point => ({
  x: x * zoom + pan.x,
  y: y * zoom + pan.y,
});

export const fromScreen = ({ x, y }: Point, { zoom, pan }: GraphView): Point => ({
  x: (x - pan.x) / zoom,
  y: (y - pan.y) / zoom,
});

export function isInView(at: Point, viewport: Viewport, marginPx = 0): boolean {
  const { x, y } = toScreen(at, viewport);
  return x >= -marginPx && y >= -marginPx && x <= viewport.width + marginPx && y <= viewport.height + marginPx;
}

/**
 * The nodes in view that are `named`, and those that a name has to keep clear of. A `crowded` view names only what is in
 * focus, and its characters while they are few: one novel with its places and props is a crowd already. While the rest is
 * faded, whatever isn't is named first.
 */
export function nodesToName({ nodes }: GraphScene, viewport: Viewport) {
  const inView = nodes.filter(({ at }) => isInView(at, viewport));
  if (inView.length <= LABEL_CROWD_LIMIT) return { crowded: false, named: inView, inTheWay: inView };
  const lit = inView.some(({ faded }) => faded) ? inView.filter(({ faded }) => !faded) : [];
  const withCast = new Set([...lit, ...inView.filter(({ node }) => node.type === 'Character')]);
  const isNovel = inView.length <= CAST_CROWD_LIMIT;
  const focus = isNovel && withCast.size <= LABEL_CROWD_LIMIT ? withCast : new Set(lit);
  const hasRoom = focus.size > 0 && focus.size <= LABEL_CROWD_LIMIT;
  const named = inView.filter((node) => node.highlighted || node.picked || (hasRoom && focus.has(node)));
  return { crowded: true, named, inTheWay: isNovel && hasRoom ? inView : named };
}

/** A node grows with the zoom only so far: beyond that, zooming in buys room between the nodes. */
export const nodeRadius = ({ sizePx, maxPx }: SceneNode, { zoom, textScale }: Viewport): number =>
  (clamp(sizePx * zoom, NODE_MIN_SCREEN_PX, maxPx) * textScale) / 2;

export const centredOn = (at: Point, zoom: number, { width, height }: Viewport): GraphView => ({
  zoom,
  pan: { x: width / 2 - at.x * zoom, y: height / 2 - at.y * zoom },
});

/** The view that shows all of these points, of which there is at least one. */
export function fittedView(points: readonly Point[], viewport: Viewport, paddingPx: number): GraphView {
  const { left, top, right, bottom } = boundsOf(points);
  const room = (side: number, extent: number): number => Math.max(side - 2 * paddingPx, side / 2) / Math.max(extent, 1);
  const zoom = Math.min(room(viewport.width, right - left), room(viewport.height, bottom - top));
  const middle = { x: (left + right) / 2, y: (top + bottom) / 2 };
  return centredOn(middle, Math.min(zoom, GRAPH_MAX_ZOOM), viewport);
}

/** A quadratic curve on the screen, from rim to rim. */
export interface EdgeCurve {
  start: Point;
  control: Point;
  end: Point;
}

function towards(from: Point, to: Point, lengthPx: number): Point {
  const share = Math.min(1, lengthPx / (distance(from, to) || 1));
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}

export function edgeCurve({ from, to, bow }: SceneEdge, viewport: Viewport): EdgeCurve {
  const [start, end] = [toScreen(from.at, viewport), toScreen(to.at, viewport)];
  const radius = nodeRadius(from, viewport);
  if (from === to) {
    const control = { x: start.x, y: start.y - radius - 2 * (LOOP_PX + bow * BOW_STEP_PX) };
    return { start: { x: start.x - radius, y: start.y }, control, end: { x: start.x + radius, y: start.y } };
  }
  const aside = bow * Math.min(0.4, (2 * BOW_STEP_PX) / distance(start, end));
  const control = {
    x: (start.x + end.x) / 2 - (end.y - start.y) * aside,
    y: (start.y + end.y) / 2 + (end.x - start.x) * aside,
  };
  return { start: towards(start, control, radius), control, end: towards(end, control, nodeRadius(to, viewport) + 2) };
}

export function pointOnCurve({ start, control, end }: EdgeCurve, share: number): Point {
  const [a, b, c] = [(1 - share) ** 2, 2 * share * (1 - share), share ** 2];
  return { x: a * start.x + b * control.x + c * end.x, y: a * start.y + b * control.y + c * end.y };
}

function distanceToEdge(point: Point, edge: SceneEdge, viewport: Viewport): number {
  const curve = edgeCurve(edge, viewport);
  const pieces = edge.bow === 0 && edge.from !== edge.to ? 1 : 8;
  let least = Infinity;
  for (let piece = 0; piece < pieces; piece += 1) {
    const [start, end] = [pointOnCurve(curve, piece / pieces), pointOnCurve(curve, (piece + 1) / pieces)];
    least = Math.min(least, distanceToSegment(point, start, end));
  }
  return least;
}

function nearest<Mark>(marks: readonly Mark[], distanceTo: (mark: Mark) => number): Mark | null {
  let [closest, least] = [null as Mark | null, REACH_PX];
  for (const mark of marks) {
    const away = distanceTo(mark);
    if (away <= least) [closest, least] = [mark, away];
  }
  return closest;
}

export const nodeAt = ({ nodes }: GraphScene, point: Point, viewport: Viewport): SceneNode | null =>
  nearest(nodes, (node) => distance(point, toScreen(node.at, viewport)) - nodeRadius(node, viewport));

/** One that is lit comes before the faded ones that cross it. */
export function edgeAt({ edges }: GraphScene, point: Point, viewport: Viewport): SceneEdge | null {
  const among = (faded: boolean) =>
    nearest(edges, (edge) => (edge.faded === faded ? distanceToEdge(point, edge, viewport) : Infinity));
  return among(false) ?? among(true);
}
