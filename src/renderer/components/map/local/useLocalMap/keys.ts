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
  let held: { id: string; drag: Drag; at: Point } | null = null;
  let rest: ReturnType<typeof setTimeout> | undefined;

  function letGo(): void {
    clearTimeout(rest);
    const ended = held;
    held = null;
    ended?.drag.end?.(ended.at);
  }

  function holdOf(id: string): typeof held {
    if (held?.id === id) return held;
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
    held = holdOf(selected.id);
    if (!held) return;
    event.preventDefault();
    held.at = [held.at[0] + step[0], held.at[1] + step[1]];
    held.drag.move(held.at);
    clearTimeout(rest);
    rest = setTimeout(letGo, REST_MS);
  });
  // The hand may move the map under the place.
  for (const name of ['blur', 'pointerdown', 'wheel']) {
    surface.addEventListener(name, letGo, { capture: true, passive: true });
  }
}
