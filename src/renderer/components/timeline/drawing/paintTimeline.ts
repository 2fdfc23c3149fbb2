/*
 * Paints one complete frame of the timeline from a `Picture`, on a pen whose transform already
 * carries the text scale. `paintTimeline` clears the canvas and works from back to front: axis,
 * guide, lanes, then reveal points, labels and marks, so later painters cover earlier ones. The
 * axis and the event row keep a fixed height while the lanes move with the scroll. Nothing is
 * remembered between frames; the painters share just the pen, so whichever changes alpha, dash,
 * alignment or letter spacing has to put it back.
 */
import { groupBy } from '../../../../shared/common/groupBy';
import {
  type Arrangement,
  dotsOf,
  laneKey,
  laneNameOf,
  type Mark,
  tickSpan,
} from '../../../../shared/timeline/layout/arrangement';
import {
  AXIS_Y,
  EVENT_ROW_Y,
  fannedY,
  inView,
  LANE_H,
  LANES_Y0,
  LEAST_GAP,
  labelledTicks,
  lanesInView,
  MARGIN,
  NAME_X,
  OVERHANG,
  REVEAL_Y,
  surfaceHeightOf,
  type Viewport,
  xOf,
} from '../../../../shared/timeline/layout/viewport';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import type { TimelineTrack } from '../../../../shared/types/timeline/timelineModel';
import type { CanvasPalette } from '../../../canvasPalette';
import { circle, clipped, fitted, fontOf, line, type Pen, stretch, text } from './pen';

export interface Picture {
  view: Viewport;
  arrangement: Arrangement;
  /**
   * Lights the lanes of its participants even when the arrangement holds no mark for it.
   */
  selected: StoryEvent | null;
  /** The mark that follows the pointer. */
  dragged: { id: string; x: number } | null;
  palette: CanvasPalette;
  fonts: { sans: string; serif: string };
}

const TICK_LABEL_ROOM = 120;
/** From the centre of a mark to the label of its reality. */
const LABEL_GAP = 9;
const LEAST_LABEL_ROOM = 20;
const MOST_LABELS_IN_A_FAN = 6;

/** Those in view, each with its x, less those that one of the same look just before them would cover. */
function thinned<Item extends { pos: number }>(
  view: Viewport,
  items: readonly Item[],
  lookOf: (item: Item) => unknown,
) {
  // One entry per look, so only items that look alike can hide each other. The items must come in
  // ascending order, as a step back gives a negative gap and drops the item.
  const lastX = new Map<unknown, number>();
  const shownItems: { item: Item; x: number; isCrowded: boolean }[] = [];
  for (const item of inView(view, items)) {
    const [x, look] = [xOf(view, item.pos), lookOf(item)];
    const gap = x - (lastX.get(look) ?? Number.NEGATIVE_INFINITY);
    if (gap < LEAST_GAP) continue;
    // Kept for shown items only, so a dense run is thinned instead of vanishing after its first.
    // With a least gap of g and items at 0, 0.6g and 1.2g, the second is dropped and the third,
    // measured from the first, is shown as crowded.
    lastX.set(look, x);
    shownItems.push({ item, x, isCrowded: gap < 2 * LEAST_GAP });
  }
  return shownItems;
}

function paintAxis(pen: Pen, { view, arrangement, palette, fonts }: Picture): void {
  const font = fontOf(11, fonts.sans);
  // Set before any measuring: `widthOf` and `fitted` both measure in the pen's current font.
  pen.font = font;
  line(pen, [MARGIN.left, AXIS_Y + 0.5, view.width - MARGIN.right, AXIS_Y + 0.5], palette.gridLine);
  for (const { x } of thinned(view, arrangement.ticks, () => null)) {
    if (x >= MARGIN.left && x <= view.width - MARGIN.right) line(pen, [x, AXIS_Y, x, AXIS_Y + 4], palette.gridLine);
  }
  pen.textAlign = 'center';
  // Capped like the painted label below: a text 200 wide is cut to 120, so it should claim no more
  // than that.
  const widthOf = (label: string) => Math.min(pen.measureText(label).width, TICK_LABEL_ROOM);
  for (const { x, label } of labelledTicks(view, arrangement, widthOf)) {
    line(pen, [x, AXIS_Y, x, AXIS_Y + 6], palette.labelMuted);
    text(pen, fitted(pen, label, TICK_LABEL_ROOM), x, AXIS_Y + 19, font, palette.labelMuted);
  }
  pen.textAlign = 'left';
}

function paintLaneName(pen: Pen, { selected, palette, fonts }: Picture, track: TimelineTrack, y: number, lit: boolean) {
  pen.font = fontOf(13, fonts.serif);
  // Ends 4 short of where the clip of the lanes begins, so a name never runs into a dot.
  const name = fitted(pen, laneNameOf(track), MARGIN.left - OVERHANG - NAME_X - 4);
  const unlit = selected ? palette.labelMuted : palette.label;
  text(pen, name, NAME_X, y + 5, fontOf(13, fonts.serif), lit ? palette.labelStrong : unlit);
}

/** Above the first name of its kind in view. */
function paintKind(pen: Pen, { palette, fonts }: Picture, { entityKind }: TimelineTrack, y: number): void {
  pen.letterSpacing = '0.06em';
  text(pen, entityKind.toUpperCase(), NAME_X, y - 10, fontOf(9, fonts.sans), palette.labelMuted);
  pen.letterSpacing = '0em';
}

function paintLane(pen: Pen, picture: Picture, track: TimelineTrack, y: number, lit: boolean): void {
  const { view, arrangement, selected, palette } = picture;
  const dots = dotsOf(arrangement, track);
  pen.globalAlpha = 0.55;
  const base = lit ? palette.gridLineLit : palette.gridLine;
  line(pen, [MARGIN.left, y, view.width - MARGIN.right, y], base, lit ? 1.25 : 1);
  pen.globalAlpha = 1;

  const [firstDot, lastDot] = [dots[0], dots.at(-1)];
  // With a single dot both ends are the same object, and there is no path to draw.
  if (firstDot && lastDot && firstDot !== lastDot) {
    pen.globalAlpha = lit ? 1 : 0.45;
    stretch(pen, view, [firstDot.pos, lastDot.pos], y, lit ? palette.nodeSelected : palette.nodeDefault, 1.5);
    pen.globalAlpha = 1;
  }
  const plain = lit ? palette.nodeLit : palette.nodeDefault;
  // Carried dots are thinned apart from the others, so neither kind can hide the other.
  for (const { item, x, isCrowded } of thinned(view, dots, ({ carrier }) => carrier === null)) {
    if (item.carrier !== null) circle(pen, x, y, 3, palette.surface, [palette.nodeCarried, 2]);
    else circle(pen, x, y, isCrowded ? 3.5 : 4, plain, isCrowded ? undefined : [palette.surface, 1]);
  }
  // Painted again on top, since thinning may have dropped it in favour of a neighbour.
  const selectedDot = dots.find(({ mark }) => mark.event.id === selected?.id);
  if (selectedDot) circle(pen, xOf(view, selectedDot.pos), y, 5.5, palette.nodeSelected, [palette.selectionRing, 2]);
}

function paintLanes(pen: Pen, picture: Picture): void {
  const { view, arrangement, selected, palette } = picture;
  const litKeys = new Set(selected?.participants.map(laneKey));
  const lanes = lanesInView(view, arrangement).map(({ track, y }) => ({
    track,
    y: Math.round(y) + 0.5,
    lit: litKeys.has(laneKey(track)),
  }));
  clipped(pen, 0, LANES_Y0, view, () => {
    for (const { track, y, lit } of lanes) paintLaneName(pen, picture, track, y, lit);
  });
  // Kind headings are painted unclipped, so a lane half scrolled under the upper edge gets none.
  // The next lane of its kind then carries the heading, being the first in this list.
  const whole = lanes.filter(({ y }) => y > LANES_Y0 + LANE_H / 2);
  for (const [at, { track, y }] of whole.entries()) {
    if (track.entityKind !== whole[at - 1]?.track.entityKind) paintKind(pen, picture, track, y);
  }
  // The overhang leaves room for dots at either end of the plotting range, which would otherwise
  // be cut through.
  clipped(pen, MARGIN.left - OVERHANG, LANES_Y0, view, () => {
    for (const { track, y, lit } of lanes) paintLane(pen, picture, track, y, lit);
  });
  if (view.scrollTop > 0) line(pen, [0, LANES_Y0 - 0.5, view.width, LANES_Y0 - 0.5], palette.gridLine);
}

function paintReveals(pen: Pen, { view, arrangement, palette }: Picture): void {
  const revealed = arrangement.marks.filter(({ revealChapter }) => revealChapter !== null);
  pen.fillStyle = palette.nodeVariant;
  for (const { item, x } of thinned(view, revealed, ({ fan }) => fan)) {
    const y = fannedY(REVEAL_Y, item);
    pen.beginPath();
    pen.moveTo(x - 5, y - 7);
    pen.lineTo(x + 5, y - 7);
    pen.lineTo(x, y + 1);
    pen.fill();
  }
}

/**
 * Selection outranks variant, and variant outranks uncertainty. An uncertain mark stays
 * recognisable under any of these rings, because `paintMark` dashes them.
 */
function ringOf({ event, variant }: Mark, isSelected: boolean, palette: CanvasPalette): [string, number] {
  if (isSelected) return [palette.selectionRing, 2];
  if (variant) return [palette.nodeVariant, 2];
  return event.uncertain ? [palette.nodeDefault, 1.5] : [palette.surface, 1];
}

function paintMark(pen: Pen, { selected, palette }: Picture, mark: Mark, x: number, isCrowded = false): void {
  const { event, variant } = mark;
  const [y, isSelected] = [fannedY(EVENT_ROW_Y, mark), event.id === selected?.id];
  const fill = isSelected ? palette.nodeSelected : palette.nodeDefault;
  // Crowded plain marks go without the ring in the surface colour, which would eat into their
  // neighbours. Variants and uncertain marks keep theirs, as it carries meaning.
  const ring = isCrowded && !variant && !event.uncertain ? undefined : ringOf(mark, isSelected, palette);
  pen.setLineDash(event.uncertain ? [3, 2] : []);
  // The two colours of a variant are too much alike to touch.
  const hasGap = variant !== null && !isSelected;
  circle(pen, x, y, ring ? 5 : 4.5, event.uncertain || hasGap ? palette.surface : fill, ring);
  pen.setLineDash([]);
  // The ring of radius 5 and width 2 reaches inwards to 4, so a disc of 2.75 leaves 1.25 of
  // surface colour between them. An uncertain variant stays hollow.
  if (hasGap && !event.uncertain) circle(pen, x, y, 2.75, fill);
}

/** After the mark, or before the last one, and only as far as no other mark is covered. */
function paintVariantLabels(pen: Pen, { view, arrangement, dragged, palette, fonts }: Picture): void {
  pen.font = fontOf(9, fonts.sans);
  // A stroke 3 wide under the filled letters leaves a halo of about 1.5 around them, which keeps
  // labels legible over lines.
  [pen.strokeStyle, pen.lineWidth, pen.lineJoin] = [palette.surface, 3, 'round'];
  const columns = [...groupBy(inView(view, arrangement.marks), ({ pos }) => xOf(view, pos))];
  for (const [place, [x, marks]] of columns.entries()) {
    if (marks.length > MOST_LABELS_IN_A_FAN) continue;
    // One gap parts the label from its own mark, the other from the next column: a neighbour 100
    // away leaves 100 - 18 = 82.
    const roomAfter = (columns[place + 1]?.[0] ?? view.width - OVERHANG) - x - 2 * LABEL_GAP;
    const roomBefore = x - (columns[place - 1]?.[0] ?? MARGIN.left - 2 * OVERHANG) - 2 * LABEL_GAP;
    // Only the last column may turn its labels round, and only when the space after it is tight.
    // With 30 after and 80 before they go before; with 45 after they stay, as 45 is not below 40.
    const goesBefore = place === columns.length - 1 && roomBefore > roomAfter && roomAfter < 2 * LEAST_LABEL_ROOM;
    const room = goesBefore ? roomBefore : roomAfter;
    for (const mark of marks) {
      if (!mark.variant || room < LEAST_LABEL_ROOM) continue;
      const label = fitted(pen, mark.variant.label, room);
      // The label follows a dragged mark, but its room is still that of the place the mark came
      // from.
      const markX = mark.event.id === dragged?.id ? dragged.x : x;
      const labelX = goesBefore ? markX - LABEL_GAP - pen.measureText(label).width : markX + LABEL_GAP;
      const y = fannedY(EVENT_ROW_Y, mark) + 3;
      pen.strokeText(label, labelX, y);
      text(pen, label, labelX, y, pen.font, palette.nodeVariant);
    }
  }
}

function paintEvents(pen: Pen, picture: Picture): void {
  const { view, arrangement, selected, dragged, palette } = picture;
  stretch(pen, view, tickSpan(arrangement), EVENT_ROW_Y, palette.gridLine);
  paintReveals(pen, picture);
  paintVariantLabels(pen, picture);

  const lookOf = ({ fan, event, variant }: Mark) => `${fan} ${event.uncertain} ${variant === null}`;
  // Kept out of the thinning, so these two can neither be dropped nor hide others. They are
  // painted last, the dragged one uppermost, and the set paints an event that is both just once.
  const onTop = [selected?.id, dragged?.id];
  const resting = arrangement.marks.filter(({ event }) => !onTop.includes(event.id));
  for (const { item, x, isCrowded } of thinned(view, resting, lookOf)) paintMark(pen, picture, item, x, isCrowded);
  for (const id of new Set(onTop)) {
    const mark = id && arrangement.markOf.get(id);
    if (mark) paintMark(pen, picture, mark, id === dragged?.id ? dragged.x : xOf(view, mark.pos));
  }
}

/** Leads the eye from the selected event down to its dots. */
function paintGuide(pen: Pen, { view, arrangement, selected, palette }: Picture): void {
  const mark = selected && arrangement.markOf.get(selected.id);
  if (!mark) return;
  const x = xOf(view, mark.pos);
  pen.globalAlpha = 0.35;
  // The lower end is a place on the scrolling sheet, hence less `scrollTop`; the upper end stays
  // at the event row.
  line(pen, [x, EVENT_ROW_Y, x, surfaceHeightOf(arrangement) - MARGIN.bottom - view.scrollTop], palette.nodeSelected);
  pen.globalAlpha = 1;
}

export function paintTimeline(pen: Pen, picture: Picture): void {
  const { view, fonts, palette } = picture;
  // The canvas size is rounded to whole device pixels and can exceed the view by a fraction, which
  // the extra 1 clears as well.
  pen.clearRect(0, 0, view.width + 1, view.height + 1);
  paintAxis(pen, picture);
  text(pen, 'Scenes', NAME_X, EVENT_ROW_Y + 4, fontOf(12, fonts.sans, 600), palette.label);
  clipped(pen, MARGIN.left - OVERHANG, 0, view, () => paintGuide(pen, picture));
  paintLanes(pen, picture);
  clipped(pen, MARGIN.left - OVERHANG, 0, view, () => paintEvents(pen, picture));
}
