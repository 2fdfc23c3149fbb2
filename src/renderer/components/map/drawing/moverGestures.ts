import { dropTargetLabel } from '../../../../shared/map/drawing/mapPointer';
import type { DrawnMover, MoverStack } from '../../../../shared/map/movement/moverStops';
import type { Point } from '../../../../shared/types/map/map';
import type { MarkLayer } from './marks';
import type { MoverOptions } from './options';
import { addSvg, onDrag, pointerIn, setAttributes } from './surface';

const shownName = ({ members, shownKey }: MoverStack<DrawnMover>): string =>
  members.find(({ key }) => key === shownKey)?.name ?? shownKey;

/** For the tooltip of a stack: what can be done with it. */
export function invitation(stack: MoverStack<DrawnMover>, canDrag: boolean): string {
  const name = shownName(stack);
  if (stack.members.length === 1) return canDrag ? `. Drag onto a place to move ${name}.` : '';
  return `. Click the name to pick ${name}${canDrag ? `, drag moves ${name}` : ''}, double-click lists them all.`;
}

/** What follows the pointer while a mover is dragged, and the ring around the place it would land on. */
function addGhost(sheet: SVGElement) {
  const ring = addSvg(sheet, 'circle', { class: 'map-drop-ring', r: 11, display: 'none' });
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

export interface GestureGround {
  options(): MoverOptions<unknown, unknown>;
  landingAt(xy: Point): { names: string[]; xy: Point } | null;
  /** While a drop is armed, hands it the places at that point and answers yes. */
  takeArmedDrop(xy: Point): boolean;
  /** Answers whether there was a place to select. */
  selectPlaceAt(xy: Point): boolean;
}

/** Clicks on movers and carriers, and the drag that moves a mover to another place. */
export function addMoverGestures(
  sheet: SVGElement,
  stacks: MarkLayer<MoverStack<DrawnMover>>,
  carriers: MarkLayer<{ key: string }>,
  ground: GestureGround,
): void {
  const surface = sheet.parentElement as HTMLElement;
  const ghost = addGhost(sheet);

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
}
