import { countLeading } from '../../common/binarySearch';
import type { TimelineTrack } from '../../types/timeline/timelineModel';
import {
  type Arrangement,
  dotsOf,
  laneKey,
  laneNameOf,
  type Mark,
  type Span,
  type Tick,
  tickSpan,
} from './arrangement';

/** The part of the timeline that is in view, and what lies under the pointer. Lengths are pixels at text scale 1. */

export const MARGIN = { left: 164, right: 24, bottom: 16 };
export const AXIS_Y = 8;
export const REVEAL_Y = 46;
export const EVENT_ROW_Y = 70;
/** What lies above stays in place while the lanes scroll. */
export const LANES_Y0 = 94;
/** Holds the caption of a kind above the first of its names. */
export const LANE_H = 30;
export const FAN_STEP = 13;
export const NAME_X = 16;
export const NAME_TRUNCATE = 24;
/** How far beside the plotting range marks are still drawn, so that one at its edge is whole. */
export const OVERHANG = 8;
/** Marks that stand closer together than this merge into a band. */
export const LEAST_GAP = 2.5;
const CLEAR_GAP = 12;
const HIT_RADIUS = 8;
const LABEL_ROOM = 44;
const DATE_ROOM = 80;
const LABEL_GAP = 14;
const STRIDES = [1, 10, 100, 1_000, 10_000].flatMap((power) => [power, 2 * power, 5 * power]);

export interface Viewport {
  /** The positions at the two ends of the plotting range. */
  span: Span;
  width: number;
  height: number;
  scrollTop: number;
}

export interface Hit {
  part: 'mark' | 'reveal' | 'dot';
  mark: Mark;
  tooltip: string;
}

const plotWidthOf = (width: number): number => Math.max(1, width - MARGIN.left - MARGIN.right);

export const xOf = ({ span: [from, to], width }: Viewport, pos: number): number =>
  MARGIN.left + ((pos - from) / (to - from)) * plotWidthOf(width);

export const positionAt = ({ span: [from, to], width }: Viewport, x: number): number =>
  from + ((x - MARGIN.left) / plotWidthOf(width)) * (to - from);

export const fannedY = (rowY: number, { fan }: Mark): number => rowY + fan * FAN_STEP;

export const surfaceHeightOf = ({ lanes }: Arrangement): number => LANES_Y0 + lanes.length * LANE_H + MARGIN.bottom;

/** 25 times, and further on a long series: at the limit a screen holds some twenty events. */
export const zoomLimitsOf = ({ ticks }: Arrangement): [number, number] => [0.4, Math.max(25, ticks.length / 20)];

/** With `pos` in the middle. The zoom stays, unless it merges the events into a band in which none can be made out. */
export function spanAround({ span: [from, to], width }: Viewport, arrangement: Arrangement, pos: number): Span {
  const [first, last] = tickSpan(arrangement);
  const { length } = arrangement.ticks;
  const gap = (((last - first) / (length - 1)) * plotWidthOf(width)) / (to - from);
  const half = ((to - from) / 2) * (gap < LEAST_GAP ? gap / CLEAR_GAP : 1);
  return [pos - half, pos + half];
}

/** The present span if `pos` lies in it, and else one around it. */
export const spanShowing = (view: Viewport, arrangement: Arrangement, pos: number): Span =>
  pos >= view.span[0] && pos <= view.span[1] ? view.span : spanAround(view, arrangement, pos);

/** The span itself, or as near to it as still has the first or the last event at its edge. */
export function spanWithEvents([from, to]: Span, arrangement: Arrangement): Span {
  const [first, last] = tickSpan(arrangement);
  const shift = Math.min(0, last - from) + Math.max(0, first - to);
  return shift === 0 ? [from, to] : [from + shift, to + shift];
}

/** The scroll offset that shows one of these lanes: the present one if it does. */
export function scrollTopShowing(view: Viewport, arrangement: Arrangement, keys: readonly string[]): number {
  const isWanted = (track: TimelineTrack) => keys.includes(laneKey(track));
  const first = arrangement.lanes.findIndex(isWanted);
  const isShown = lanesInView(view, arrangement).some(
    ({ track, y }) => isWanted(track) && y > LANES_Y0 && y < view.height,
  );
  return isShown || first < 0 ? view.scrollTop : Math.max(0, first - 1) * LANE_H;
}

/** Of items that rise by position. */
export function inView<Item extends { pos: number }>(view: Viewport, items: readonly Item[]): Item[] {
  const countBefore = (x: number) => {
    const pos = positionAt(view, x);
    return countLeading(items.length, (index) => (items[index] as Item).pos < pos);
  };
  return items.slice(countBefore(MARGIN.left - OVERHANG), countBefore(view.width - MARGIN.right + OVERHANG));
}

/** Each with the height of its centre line. */
export function lanesInView(view: Viewport, { lanes }: Arrangement): { track: TimelineTrack; y: number }[] {
  const first = Math.max(0, Math.floor(view.scrollTop / LANE_H));
  const end = Math.max(0, Math.ceil((view.scrollTop + view.height - LANES_Y0) / LANE_H));
  return lanes
    .slice(first, end)
    .map((track, place) => ({ track, y: LANES_Y0 + (first + place + 0.5) * LANE_H - view.scrollTop }));
}

/**
 * Those of the ticks in view that may have room for a label. Every second, fifth, tenth … is tried, counted from the first
 * of all, so that the same ones stay while the author pans.
 */
function sparseTicks(view: Viewport, ticks: readonly Tick[], roomPx: number): Tick[] {
  const first = countLeading(ticks.length, (index) => (ticks[index]?.pos ?? 0) < view.span[0]);
  const visible = inView(view, ticks.slice(first));
  const spread = Math.max(roomPx, xOf(view, visible.at(-1)?.pos ?? 0) - xOf(view, visible[0]?.pos ?? 0));
  // A few are all tried: they may stand far apart but for two or three.
  const least = visible.length > plotWidthOf(view.width) / roomPx ? (visible.length * roomPx) / spread : 1;
  const stride = STRIDES.find((step) => step >= least) ?? 1;
  return visible.filter((_, place) => (first + place + 1) % stride === 0);
}

/** The ticks that have room for their label. A date goes before the numbers, which any story has. */
export function labelledTicks(view: Viewport, { ticks }: Arrangement, widthOf: (label: string) => number) {
  const dated = ticks.filter(({ isDated }) => isDated);
  const labelled: { x: number; label: string; half: number }[] = [];
  for (const { pos, label } of [...sparseTicks(view, dated, DATE_ROOM), ...sparseTicks(view, ticks, LABEL_ROOM)]) {
    const [x, half] = [xOf(view, pos), widthOf(label) / 2];
    const isTaken = labelled.some((other) => Math.abs(other.x - x) < other.half + half + LABEL_GAP);
    if (!isTaken && x + half <= view.width && pos <= view.span[1]) labelled.push({ x, label, half });
  }
  return labelled;
}

function nearest<Item>(items: readonly Item[], distanceOf: (item: Item) => number): Item | undefined {
  return items
    .filter((item) => distanceOf(item) <= HIT_RADIUS)
    .sort((a, b) => distanceOf(a) - distanceOf(b))
    .at(0);
}

/** The whole of a name that is drawn cut short. */
export function laneNameAt(view: Viewport, arrangement: Arrangement, x: number, y: number): string | undefined {
  if (x >= MARGIN.left - OVERHANG || y < LANES_Y0) return undefined;
  const lane = arrangement.lanes[Math.floor((y + view.scrollTop - LANES_Y0) / LANE_H)];
  return lane && laneNameOf(lane);
}

export function hitTest(view: Viewport, arrangement: Arrangement, x: number, y: number): Hit | null {
  if (x < MARGIN.left - OVERHANG) return null;
  const distanceTo = (pos: number, atY: number) => Math.hypot(xOf(view, pos) - x, atY - y);
  const marks = inView(view, arrangement.marks);

  const mark = nearest(marks, (each) => distanceTo(each.pos, fannedY(EVENT_ROW_Y, each)));
  if (mark) {
    const { event, variant } = mark;
    const realities = variant ? `\n◆ one scene in ${variant.total} realities (this is ${variant.index + 1})` : '';
    return { part: 'mark', mark, tooltip: event.title + realities };
  }
  const revealed = nearest(
    marks.filter(({ revealChapter }) => revealChapter !== null),
    (each) => distanceTo(each.pos, fannedY(REVEAL_Y, each) - 3),
  );
  if (revealed) return { part: 'reveal', mark: revealed, tooltip: `Revealed in chapter ${revealed.revealChapter}` };

  const lane = y > LANES_Y0 && nearest(lanesInView(view, arrangement), (each) => Math.abs(each.y - y));
  const dot = lane && nearest(dotsOf(arrangement, lane.track), ({ pos }) => distanceTo(pos, lane.y));
  if (!lane || !dot) return null;
  const carried = dot.carrier === null ? '' : `\nNot named in this event — carried by ${dot.carrier}`;
  return { part: 'dot', mark: dot.mark, tooltip: `${laneNameOf(lane.track)} — ${dot.mark.event.title}${carried}` };
}
