import type { DrawnMover, MoverStack } from '../../../../shared/map/movement/moverStops';
import type { Point } from '../../../../shared/types/map/map';
import { NO_ROOM, type Room } from './fit';
import { createLabelSpace, type LabelSpace } from './labelSpace';
import {
  addDiamond,
  addHitCircle,
  inView,
  type LabelSpot,
  type Mark,
  type MarkKind,
  type MarkLayer,
  MOST_ELEMENTS,
} from './marks';
import { addSvg } from './surface';

/** Where movers and carriers stand on screen, and which of their names find room. */

const HIT_RADIUS_PX = 11;
/** Up to here the movers choose where their names stand. Beyond it they take what the carriers leave them. */
const MOST_CHOOSING = 30;

export const MOVER_MARK: MarkKind = {
  className: 'map-mover',
  draw(group) {
    addHitCircle(group, HIT_RADIUS_PX);
    return addDiamond(group, 8);
  },
  labelSpot: { x: -8, y: -6, 'text-anchor': 'end' },
  crowd: { shape: 'm-5.7,0l5.7,-5.7 5.7,5.7 -5.7,5.7z', looks: ['', 'off-map'] },
};

export const CARRIER_MARK: MarkKind = {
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

export interface PlacingGround {
  toScreen(point: Readonly<Point>): Point | null;
  /** The room that the places and their names have taken. */
  placeLabels(): LabelSpace;
}

/** Answers what puts all of them where the map now has them. */
export function moverPlacing(
  stacks: MarkLayer<MoverStack<DrawnMover>>,
  carriers: MarkLayer<{ point: Readonly<Point> }>,
  ground: PlacingGround,
): (room: Room) => void {
  let measured = NO_ROOM;
  let labels = createLabelSpace(measured);
  const usualSpots = new WeakMap<Mark<MoverStack<DrawnMover>>, LabelSpot>();

  /** First those that cover neither a place nor its name. */
  const placesSpared = (mark: Mark<unknown>, spots: readonly LabelSpot[]): LabelSpot[] => [
    ...spots.filter((spot) => ground.placeLabels().hasRoom(mark, spot)),
    ...spots,
  ];

  /**
   * A name makes way for another, and then stays where it went: it would flicker between two movers side by side. Where
   * it has no room at all it waits, and comes back to that spot. Only the selected mover is named whatever that covers.
   */
  function nameMover(mark: Mark<MoverStack<DrawnMover>>): void {
    const spots = [usualSpots.get(mark) ?? MOVER_MARK.labelSpot, ...AROUND_A_MOVER];
    labels.place(mark, placesSpared(mark, spots));
    if (mark.labelSpot) usualSpots.set(mark, mark.labelSpot);
    else if (mark.datum.selected) labels.insist(mark, spots[0]);
  }

  return (room) => {
    if (room !== measured) labels = createLabelSpace(room);
    measured = room;
    for (const mark of carriers.marks.values()) mark.xy = inView(ground.toScreen(mark.datum.point), room);
    const marks = [...stacks.marks.values()];
    for (const mark of marks) mark.xy = inView(ground.toScreen((mark.datum.members[0] as DrawnMover).point), room);
    const shownMarks = marks.filter(({ xy }) => xy);
    const isChoosing = ({ datum }: (typeof shownMarks)[number]) => shownMarks.length <= MOST_CHOOSING || datum.selected;
    labels.clear();
    labels.keepClearOf(shownMarks);
    const choosing = shownMarks.filter(isChoosing);
    for (const mark of choosing) if (mark.datum.selected) nameMover(mark);
    for (const mark of choosing) if (!mark.datum.selected) nameMover(mark);
    for (const mark of carriers.marks.values()) {
      labels.place(mark, placesSpared(mark, AROUND_A_CARRIER));
    }
    const otherMarks = shownMarks.filter((mark) => !isChoosing(mark));
    if (shownMarks.length > MOST_ELEMENTS) {
      // In a crowd, other names would find room in every frame: they would flicker, and each is set anew.
      for (const mark of otherMarks) mark.labelSpot = null;
    } else {
      for (const mark of otherMarks) labels.place(mark);
    }
    stacks.draw();
    carriers.draw();
  };
}
