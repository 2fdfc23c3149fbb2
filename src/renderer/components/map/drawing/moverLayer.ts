import { dropTargetLabel } from '../../../../shared/map/drawing/mapPointer';
import { type DrawnMover, type MoverStack, moverStacks } from '../../../../shared/map/movement/moverStops';
import type { Point } from '../../../../shared/types/map/map';
import { NO_ROOM, type Room } from './fit';
import { createLabelSpace, type LabelSpace } from './labelSpace';
import { linesOn } from './lines';
import {
  addDiamond,
  addHitCircle,
  addMarkLayer,
  inView,
  type LabelSpot,
  type Mark,
  type MarkKind,
  MOST_ELEMENTS,
} from './marks';
import type { MoverOptions } from './options';
import { addSheet, addSvg, lineOpacity, onDrag, pointerIn, setAttributes } from './surface';

const RING_RADIUS_PX = 11;
const LARGEST_TOTAL = 999;
/** Up to here the movers choose where their names stand. Beyond it they take what the carriers leave them. */
const MOST_CHOOSING = 30;

const MOVER_MARK: MarkKind = {
  className: 'map-mover',
  draw(group) {
    addHitCircle(group, RING_RADIUS_PX);
    return addDiamond(group, 8);
  },
  labelSpot: { x: -8, y: -6, 'text-anchor': 'end' },
  crowd: { shape: 'm-5.7,0l5.7,-5.7 5.7,5.7 -5.7,5.7z', looks: ['', 'off-map'] },
};

const CARRIER_MARK: MarkKind = {
  className: 'map-carrier',
  draw(group) {
    addSvg(group, 'polygon', { class: 'map-shape', points: '0,-9 7.8,-4.5 7.8,4.5 0,9 -7.8,4.5 -7.8,-4.5' });
    return addSvg(group, 'text', { class: 'map-total', y: 3 });
  },
  setDetail(text, total) {
    text.textContent = total;
  },
  labelSpot: { x: 11, y: -8, 'text-anchor': 'start' },
};

/** In the order in which they are tried. A place on the same spot is named to the right, between the last two. */
const AROUND_A_MOVER: readonly LabelSpot[] = [
  MOVER_MARK.labelSpot,
  { x: -8, y: 14, 'text-anchor': 'end' },
  { x: 8, y: -8, 'text-anchor': 'start' },
  { x: 8, y: 16, 'text-anchor': 'start' },
];

/** In the order in which they are tried. The far ones clear the name of a place or a mover on the same spot. */
const AROUND_A_CARRIER: readonly LabelSpot[] = [
  CARRIER_MARK.labelSpot,
  ...[-16, 22, -26, 32].flatMap((y) =>
    (['start', 'middle', 'end'] as const).map((anchor) => ({ x: 0, y, 'text-anchor': anchor })),
  ),
];

type Leg = readonly [from: Readonly<Point>, to: Readonly<Point>];

/** Points are in the map's own coordinates. */
export interface PlacedMover extends DrawnMover {
  leg: Leg | null;
  isOffMap?: boolean;
}

export interface PlacedGlyph {
  key: string;
  label: string;
  total: number;
  point: Readonly<Point>;
}

/** What the movers need of the map they stand on. */
export interface MoverGround<Mover> {
  options(): MoverOptions<unknown, unknown>;
  toScreen(point: Readonly<Point>): Point | null;
  /** The room that the places and their names have taken. */
  placeLabels(): LabelSpace;
  legsPath(legs: readonly Leg[], room: Room): string;
  /** The tooltip of a stack, without the words on what can be done with it. */
  describe(members: readonly [Mover, ...Mover[]]): string;
  landingAt(xy: Point): { names: string[]; xy: Point } | null;
  /** While a drop is armed, hands it the places at that point and answers yes. */
  takeArmedDrop(xy: Point): boolean;
  /** Answers whether there was a place to select. */
  selectPlaceAt(xy: Point): boolean;
}

export interface MoverLayer<Mover> {
  element: SVGElement;
  show(movers: readonly Mover[], glyphs: readonly PlacedGlyph[]): void;
  /** After the map has moved under them. */
  follow(room: Room): void;
}

const shownName = ({ members, shownKey }: MoverStack<PlacedMover>): string =>
  members.find(({ key }) => key === shownKey)?.name ?? shownKey;

function invitation(stack: MoverStack<PlacedMover>, canDrag: boolean): string {
  const shown = shownName(stack);
  if (stack.members.length === 1) return canDrag ? `. Drag onto a place to move ${shown}.` : '';
  return `. Click the name to pick ${shown}${canDrag ? `, drag moves ${shown}` : ''}, double-click lists them all.`;
}

const legKey = ([from, to]: Leg): string => `${from} ${to}`;
const isSamePoint = (a: Readonly<Point>, b: Readonly<Point>): boolean => a[0] === b[0] && a[1] === b[1];
const areSameLegs = (legs: readonly Leg[], others: readonly Leg[]): boolean =>
  legs.length === others.length &&
  legs.every(([from, to], index) => {
    const other = others[index] as Leg;
    return isSamePoint(from, other[0]) && isSamePoint(to, other[1]);
  });

/** What follows the pointer while a mover is dragged, and the ring around the place it would land on. */
function addGhost(sheet: SVGElement) {
  const ring = addSvg(sheet, 'circle', { class: 'map-drop-ring', r: RING_RADIUS_PX, display: 'none' });
  const ghost = addSvg(sheet, 'g', { class: 'map-ghost', display: 'none' });
  addSvg(ghost, 'rect', { x: 10, y: 10, width: 7, height: 7 });
  const label = addSvg(ghost, 'text', { class: 'map-label', 'data-shown': '', x: 21, y: 17 });
  return {
    draw(xy: Point, text: string, target?: Point): void {
      setAttributes(ghost, { display: 'inline', transform: `translate(${xy})` });
      label.textContent = text;
      setAttributes(ring, target ? { display: 'inline', cx: target[0], cy: target[1] } : { display: 'none' });
    },
    hide(): void {
      for (const element of [ring, ghost]) element.setAttribute('display', 'none');
    },
  };
}

export function addMoverLayer<Mover extends PlacedMover>(
  surface: HTMLElement,
  ground: MoverGround<Mover>,
): MoverLayer<Mover> {
  const legsPath = addSvg(addSheet(surface, 'legs'), 'path', { class: 'map-legs' });
  const sheet = addSheet(surface, 'movers');
  const stacks = addMarkLayer<MoverStack<Mover>>(sheet, MOVER_MARK);
  const carriers = addMarkLayer<PlacedGlyph>(sheet, CARRIER_MARK);
  const ghost = addGhost(sheet);
  let room = NO_ROOM;
  let labels = createLabelSpace(room);
  let legs: Leg[] = [];

  const legLines = linesOn(legsPath);
  function distinctLegsPath(): string {
    const distinct = [...new Map(legs.map((leg) => [legKey(leg), leg])).values()];
    setAttributes(legsPath, { 'stroke-opacity': lineOpacity(0.85, distinct.length) });
    return ground.legsPath(distinct, room);
  }
  const drawLegs = () => legLines.follow(legs.length, distinctLegsPath);

  const usualSpots = new WeakMap<Mark<MoverStack<Mover>>, LabelSpot>();

  /**
   * A name makes way for another, and then stays where it went: it would flicker between two movers side by side. Where
   * it has no room at all it waits, and comes back to that spot. Only the selected mover is named whatever that covers.
   */
  function nameMover(mark: Mark<MoverStack<Mover>>): void {
    const spots = [usualSpots.get(mark) ?? MOVER_MARK.labelSpot, ...AROUND_A_MOVER];
    labels.place(mark, spots);
    if (mark.labelSpot) usualSpots.set(mark, mark.labelSpot);
    else if (mark.datum.selected) labels.insist(mark, spots[0]);
  }

  function placeMarks(): void {
    for (const mark of carriers.marks.values()) mark.xy = inView(ground.toScreen(mark.datum.point), room);
    const marks = [...stacks.marks.values()];
    for (const mark of marks) mark.xy = inView(ground.toScreen((mark.datum.members[0] as Mover).point), room);
    const seen = marks.filter(({ xy }) => xy);
    const isChoosing = ({ datum }: (typeof seen)[number]) => seen.length <= MOST_CHOOSING || datum.selected;
    labels.clear();
    labels.keepClearOf(seen);
    const choosing = seen.filter(isChoosing);
    for (const mark of choosing) if (mark.datum.selected) nameMover(mark);
    for (const mark of choosing) if (!mark.datum.selected) nameMover(mark);
    for (const mark of carriers.marks.values()) {
      const clearOfPlaces = AROUND_A_CARRIER.filter((spot) => ground.placeLabels().hasRoom(mark, spot));
      labels.place(mark, [...clearOfPlaces, ...AROUND_A_CARRIER]);
    }
    const others = seen.filter((mark) => !isChoosing(mark));
    if (seen.length > MOST_ELEMENTS) {
      // In a crowd, other names would find room in every frame: they would flicker, and each is set anew.
      for (const mark of others) mark.labelSpot = null;
    } else {
      for (const mark of others) labels.place(mark);
    }
    stacks.draw();
    carriers.draw();
  }

  stacks.on('click', ({ datum }, event) => {
    event.stopPropagation();
    const xy = pointerIn(surface, event);
    if (ground.takeArmedDrop(xy)) return;
    // A mover who stands on a place doesn't keep it from being clicked; the name is how to pick the mover.
    const isOnLabel = event.target instanceof SVGTextElement;
    if (isOnLabel || !ground.selectPlaceAt(xy)) ground.options().onMoverStackClick?.([datum.shownKey]);
  });
  stacks.on('dblclick', ({ datum }, event) => {
    event.stopPropagation();
    ground.options().onMoverStackClick?.(datum.members.map(({ key }) => key));
  });
  carriers.on('click', ({ datum }, event) => {
    event.stopPropagation();
    ground.options().onGlyphClick?.(datum.key);
  });
  onDrag(stacks.element, surface, (press) => {
    const stack = stacks.markOf(press)?.datum;
    if (!stack || !ground.options().onMoverDrop) return null;
    return {
      move(xy) {
        const landing = ground.landingAt(xy);
        ghost.draw(xy, dropTargetLabel(shownName(stack), landing?.names ?? []), landing?.xy);
      },
      end(xy) {
        ghost.hide();
        const landing = ground.landingAt(xy);
        if (landing) ground.options().onMoverDrop?.(stack.shownKey, landing.names);
      },
    };
  });

  return {
    element: sheet,
    show(movers, glyphs) {
      const { selectedMoverKey, onMoverDrop } = ground.options();
      // By the first member, not by the point: a mover on its way keeps its element.
      stacks.join(
        moverStacks(movers, selectedMoverKey, (mover) => mover),
        ({ members }) => (members[0] as Mover).key,
      );
      for (const mark of stacks.marks.values()) {
        const { label, selected } = mark.datum;
        const members = mark.datum.members as [Mover, ...Mover[]];
        const tooltip = () => ground.describe(members) + invitation(mark.datum, onMoverDrop !== undefined);
        mark.describe(label, tooltip, `${selected ? 'selected' : ''} ${members[0].isOffMap ? 'off-map' : ''}`);
      }

      carriers.join(glyphs, ({ key }) => key);
      for (const mark of carriers.marks.values()) {
        const { label, total } = mark.datum;
        mark.detail = total > LARGEST_TOTAL ? `${LARGEST_TOTAL}+` : String(total);
        mark.describe(`${label} · ${total}`, `${label} — ${total} travelling together. Click to list them all.`);
      }
      placeMarks();

      const travelled = movers.map(({ leg }) => leg).filter((leg) => leg !== null);
      // Also legs that stay the same are told of the step, or they would return between two frames.
      if (areSameLegs(travelled, legs)) return legLines.wait();
      legs = travelled;
      drawLegs();
    },
    follow(current) {
      if (current !== room) labels = createLabelSpace(current);
      room = current;
      placeMarks();
      drawLegs();
    },
  };
}
