import { type DrawnMover, type MoverStack, moverStacks } from '../../../../shared/map/movement/moverStops';
import type { Point } from '../../../../shared/types/map/map';
import { NO_ROOM, type Room } from './fit';
import { linesOn } from './lines';
import { addMarkLayer } from './marks';
import { addMoverGestures, type GestureGround, invitation } from './moverGestures';
import { CARRIER_MARK, MOVER_MARK, moverPlacing, type PlacingGround } from './moverPlacing';
import { addSheet, addSvg, lineOpacity, setAttributes } from './surface';

const LARGEST_TOTAL = 999;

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
export interface MoverGround<Mover> extends PlacingGround, GestureGround {
  legsPath(legs: readonly Leg[], room: Room): string;
  /** The tooltip of a stack, without the words on what can be done with it. */
  describe(members: readonly [Mover, ...Mover[]]): string;
}

export interface MoverLayer<Mover> {
  element: SVGElement;
  show(movers: readonly Mover[], glyphs: readonly PlacedGlyph[]): void;
  /** After the map has moved under them. */
  follow(room: Room): void;
}

const legKey = ([from, to]: Leg): string => `${from} ${to}`;
const isSamePoint = (a: Readonly<Point>, b: Readonly<Point>): boolean => a[0] === b[0] && a[1] === b[1];
const areSameLegs = (legs: readonly Leg[], otherLegs: readonly Leg[]): boolean =>
  legs.length === otherLegs.length &&
  legs.every(([from, to], index) => {
    const otherLeg = otherLegs[index] as Leg;
    return isSamePoint(from, otherLeg[0]) && isSamePoint(to, otherLeg[1]);
  });

export function addMoverLayer<Mover extends PlacedMover>(
  surface: HTMLElement,
  ground: MoverGround<Mover>,
): MoverLayer<Mover> {
  const legsPath = addSvg(addSheet(surface, 'legs'), 'path', { class: 'map-legs' });
  const sheet = addSheet(surface, 'movers');
  const stacks = addMarkLayer<MoverStack<Mover>>(sheet, MOVER_MARK);
  const carriers = addMarkLayer<PlacedGlyph>(sheet, CARRIER_MARK);
  const place = moverPlacing(stacks, carriers, ground);
  addMoverGestures(sheet, stacks, carriers, ground);
  let room = NO_ROOM;
  let legs: Leg[] = [];

  const legLines = linesOn(legsPath);
  function distinctLegsPath(): string {
    const distinct = [...new Map(legs.map((leg) => [legKey(leg), leg])).values()];
    setAttributes(legsPath, { 'stroke-opacity': lineOpacity(0.85, distinct.length) });
    return ground.legsPath(distinct, room);
  }
  const drawLegs = () => legLines.follow(legs.length, distinctLegsPath);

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
      place(room);

      const travelled = movers.map(({ leg }) => leg).filter((leg) => leg !== null);
      // Also legs that stay the same are told of the step, or they would return between two frames.
      if (areSameLegs(travelled, legs)) return legLines.wait();
      legs = travelled;
      drawLegs();
    },
    follow(current) {
      room = current;
      place(room);
      drawLegs();
    },
  };
}
