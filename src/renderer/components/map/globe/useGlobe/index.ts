import { type RefObject, useLayoutEffect } from 'react';
import { useDrawing, useLatest, useViewRequest } from '../../drawing/useDrawing';
import { listenToDrops, listenToKeys, listenToPointer } from './gestures';
import { createGlobe } from './globe';
import type { GlobeOptions } from './options';

/** Draws the globe into a container that has a size of its own, and reports what the author does. It stores nothing. */
export function useGlobe(containerRef: RefObject<HTMLElement | null>, options: GlobeOptions): void {
  const { places, relations, selectedId, showBasemap = true, placing, focus, onSelect } = options;
  const optionsRef = useLatest(options);
  const dropArmedRef = useLatest(options.dropArmed);
  const onPlaceDropRef = useLatest(options.onPlaceDrop);

  const globe = useDrawing(containerRef, options, (container) => {
    const page = { optionsRef, dropArmedRef, onPlaceDropRef };
    const newGlobe = createGlobe(container, page);
    listenToPointer(newGlobe, page);
    listenToDrops(newGlobe, page);
    listenToKeys(newGlobe, page);
    return newGlobe;
  });

  useLayoutEffect(() => globe?.showPlaces(places, relations), [globe, places, relations]);
  useLayoutEffect(() => globe?.showSelection(selectedId), [globe, selectedId]);
  useLayoutEffect(() => globe?.showLand(showBasemap), [globe, showBasemap]);
  useLayoutEffect(() => globe?.surface.setAttribute('data-mode', placing ? 'placing' : ''), [globe, placing]);

  useViewRequest(globe, focus, ({ id }) => {
    const isFound = globe?.turnTo(id);
    if (isFound) onSelect(id);
    return isFound;
  });
}
