/*
 * Turns clicks and drags on a local map into calls of the page's handlers. The listeners are
 * attached once and read the options from the ref at each event, so they see the latest render. A
 * drag changes only the positions that the marks hold, and the handlers get frame coordinates when
 * it ends. Pointer and arrow keys share `takeHold`, which decides whether a place may move and
 * whether its group goes along.
 */
import type { RefObject } from 'react';
import { placesUnder, unzoomed, zoomed } from '../../../../../shared/map/drawing/mapPointer';
import { findNestingPlace } from '../../../../../shared/map/frames/nestingPlace';
import type { Point } from '../../../../../shared/types/map/map';
import { type Drag, onDrag, pointerIn } from '../../drawing/surface';
import { listenToKeys } from './keys';
import type { LocalMap } from './localMap';
import type { LocalMapOptions } from './options';

/** Clicks on everything but the movers, and the moving of places. */
export function listenToGestures(map: LocalMap, optionsRef: RefObject<LocalMapOptions>): void {
  const { surface, markers } = map;

  markers.places.on('click', ({ datum }, event) => {
    // Otherwise the click would go on to the surface, whose listener would select the ground under
    // the place instead.
    event.stopPropagation();
    const { placingPlaceId, moverMoveArmed, onArmedPlaceClick, onSelect } = optionsRef.current;
    if (placingPlaceId || !moverMoveArmed) return onSelect({ kind: 'place', id: datum.id });
    // Asked at the dot's own centre and not at the pointer, so the answer does not depend on where
    // the dot was hit.
    onArmedPlaceClick?.(placesUnder(zoomed(datum.at, map.toScreen()), markers.placeAnchors(), map.toScreen()));
  });

  surface.addEventListener('click', (event) => {
    const { placingPlaceId, onMovePlace, onEnterFrame, onSelect, onOpenGroundClick } = optionsRef.current;
    const [x, y] = pointerIn(surface, event);
    const pick = map.pickAt([x, y]);
    // While a place is being placed, the click is used up here: it neither selects anything nor
    // enters a nested map.
    if (placingPlaceId) return pick && onMovePlace?.(placingPlaceId, pick.frameX, pick.frameY);

    const child = markers.children.markOf(event);
    if (child) return onEnterFrame?.(child.datum.id);
    const point = markers.points.markOf(event);
    if (point) return onSelect({ kind: 'feature', id: point.datum.id });

    const featureId = map.terrain.featureIdOf(event);
    // Ground without a feature clears the selection. The ground click below is reported in either
    // case.
    onSelect(featureId === undefined ? null : { kind: 'feature', id: featureId });
    if (pick) onOpenGroundClick?.(pick, { x, y });
  });

  /** Until the page hands over new places. By id, since it may do so in the middle of a drag. */
  function putAt(id: string, xy: Point): void {
    const mark = markers.places.marks.get(id);
    // `at` is kept before fit and zoom, so the screen point is converted back. The next
    // `drawMarkers` then puts the mark at `xy` again.
    if (mark) mark.datum.at = unzoomed(xy, map.toScreen());
  }

  function dragPlace(id: string): Drag {
    return {
      move(xy) {
        putAt(id, xy);
        map.drawMarkers();
      },
      end(xy) {
        const pick = map.pickAt(xy);
        if (pick) optionsRef.current.onMovePlace?.(id, pick.frameX, pick.frameY);
      },
    };
  }

  function dragGroup(ids: readonly string[], pressAt: Point): Drag {
    const members = markers.placeAnchors().filter(({ id }) => ids.includes(id));
    // Taken once, in screen pixels. Each move adds the whole way from the press to these starts,
    // so no error adds up: pressed at (100, 100) and now at (130, 90), a member from (40, 60)
    // stands at (70, 50).
    const starts = members.map(({ id, at }) => ({ id, start: zoomed(at, map.toScreen()) }));
    const shifted = ([x, y]: Point, to: Point): Point => [x + to[0] - pressAt[0], y + to[1] - pressAt[1]];
    return {
      move(xy) {
        for (const { id, start } of starts) putAt(id, shifted(start, xy));
        map.drawMarkers();
      },
      end(xy) {
        const moves = starts.flatMap(({ id, start }) => {
          const pick = map.pickAt(shifted(start, xy));
          return pick ? [{ id, ...pick }] : [];
        });
        optionsRef.current.onMoveGroup?.(moves);
      },
    };
  }

  // Null refuses the drag. A place outside the group, or in a group of one, moves alone.
  function takeHold(id: string, at: Point): Drag | null {
    const { editing, placingPlaceId, group } = optionsRef.current;
    if (!editing || placingPlaceId) return null;
    return group && group.length > 1 && group.includes(id) ? dragGroup(group, at) : dragPlace(id);
  }

  onDrag(markers.places.element, surface, (press, at) => {
    const id = markers.places.markOf(press)?.datum.id;
    return id === undefined ? null : takeHold(id, at);
  });
  // The sign of a nested map covers the place in which it lies. A click enters the map, and a drag moves the place.
  onDrag(markers.children.element, surface, (press, at) => {
    const child = markers.children.markOf(press)?.datum;
    const place = child && findNestingPlace(child, markers.placeAnchors());
    return place ? takeHold(place.id, at) : null;
  });
  listenToKeys(map, takeHold, optionsRef);
}
