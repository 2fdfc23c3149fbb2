import type { RefObject } from 'react';
import { zoomed } from '../../../../../shared/map/drawing/mapPointer';
import type { Point } from '../../../../../shared/types/map/map';
import type { Drag } from '../../drawing/surface';
import type { LocalMap } from './localMap';
import type { LocalMapOptions } from './options';

const STEP_PX = 10;
const STEPS: Partial<Record<string, Point>> = {
  ArrowLeft: [-STEP_PX, 0],
  ArrowRight: [STEP_PX, 0],
  ArrowUp: [0, -STEP_PX],
  ArrowDown: [0, STEP_PX],
};

/** A row of presses is one move, and is stored when it has ended. */
const REST_MS = 400;

/** On the map itself the arrow keys drag the selected place, and Enter puts down the one that is being placed. */
export function listenToKeys(
  { surface, markers, toScreen, pickAt }: LocalMap,
  takeHold: (placeId: string, at: Point) => Drag | null,
  optionsRef: RefObject<LocalMapOptions>,
): void {
  let hold: { id: string; drag: Drag; at: Point } | null = null;
  let restTimer: ReturnType<typeof setTimeout> | undefined;

  function letGo(): void {
    clearTimeout(restTimer);
    const lastHold = hold;
    hold = null;
    lastHold?.drag.end?.(lastHold.at);
  }

  function holdOf(id: string): typeof hold {
    if (hold?.id === id) return hold;
    letGo();
    const mark = markers.places.marks.get(id);
    const at = mark && zoomed(mark.datum.at, toScreen());
    const drag = at && takeHold(id, at);
    return drag ? { id, drag, at } : null;
  }

  function putDown(placeId: string): void {
    const pick = pickAt([surface.clientWidth / 2, surface.clientHeight / 2]);
    if (pick) optionsRef.current.onMovePlace?.(placeId, pick.frameX, pick.frameY);
  }

  surface.addEventListener('keydown', (event) => {
    const { placingPlaceId, selected } = optionsRef.current;
    // The Enter that began the placing may still be held down.
    if (event.key === 'Enter' && placingPlaceId && !event.repeat) return putDown(placingPlaceId);
    const step = STEPS[event.key];
    if (!step || selected?.kind !== 'place') return;
    hold = holdOf(selected.id);
    if (!hold) return;
    event.preventDefault();
    hold.at = [hold.at[0] + step[0], hold.at[1] + step[1]];
    hold.drag.move(hold.at);
    clearTimeout(restTimer);
    restTimer = setTimeout(letGo, REST_MS);
  });
  // The hand may move the map under the place.
  for (const name of ['blur', 'pointerdown', 'wheel']) {
    surface.addEventListener(name, letGo, { capture: true, passive: true });
  }
}
