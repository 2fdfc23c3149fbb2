import { type RefObject, useLayoutEffect, useState } from 'react';
import { useDrawing, useLatest, useViewRequest } from '../../drawing/useDrawing';
import { isGeographic } from '../frameProjection';
import { listenToGestures } from './gestures';
import { createLocalMap } from './localMap';
import type { LocalMapOptions } from './options';

/** Draws one frame into a container that has a size of its own, and reports what the author does. It stores nothing. */
export function useLocalMap(containerRef: RefObject<HTMLElement | null>, options: LocalMapOptions): void {
  const { places, terrainFeatures, childFrames, frameKey, selected, group, fitNonce, onSelect } = options;
  const geographic = isGeographic(options.coordinateSpace);
  const mode = options.placingPlaceId ? 'placing' : options.editing ? 'editing' : '';
  const optionsRef = useLatest(options);

  const map = useDrawing(containerRef, options, (container) => {
    const newMap = createLocalMap(container, optionsRef);
    listenToGestures(newMap, optionsRef);
    return newMap;
  });

  useLayoutEffect(
    () => map?.show({ places, terrainFeatures, childFrames, geographic }),
    [map, places, terrainFeatures, childFrames, geographic],
  );
  useLayoutEffect(() => map?.recallView(frameKey), [map, frameKey]);
  useLayoutEffect(() => map?.restyle(selected, group ?? []), [map, selected, group]);
  useLayoutEffect(() => map?.surface.setAttribute('data-mode', mode), [map, mode]);
  // Where Enter puts the place down, and the arrow keys then move it.
  useLayoutEffect(() => {
    if (options.placingPlaceId) map?.surface.focus({ preventScroll: true });
  }, [map, options.placingPlaceId]);

  useViewRequest(map, options.focus, ({ kind, id }) => {
    const isFound = map?.centreOnSelection({ kind, id });
    if (isFound) onSelect({ kind, id });
    return isFound;
  });
  useViewRequest(map, options.focusPoint, ({ x, y, minZoom }) => map?.centreOnFramePoint([x, y], minZoom));

  // The value that the page starts with asks for nothing: the map opens as it was left.
  const [firstFitNonce] = useState(fitNonce);
  useLayoutEffect(() => {
    if (fitNonce !== firstFitNonce) map?.resetView();
  }, [map, fitNonce, firstFitNonce]);
}
