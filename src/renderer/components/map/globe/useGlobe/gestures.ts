import { toCoordinate, turnOnto } from '../../../../../shared/map/drawing/globeGeometry';
import { wrapLon } from '../../../../../shared/map/places/coordinateSolver';
import type { Point } from '../../../../../shared/types/map/map';
import { onDrag, pointerIn } from '../../drawing/surface';
import type { Globe } from './globe';
import { namesUnder } from './markers';
import type { GlobePage, LatLon } from './options';

const ZOOM_RANGE = { least: 0.6, most: 8 };
/** Doublings of the zoom for a pixel, a line and a page of the wheel. */
const WHEEL_RATES = [0.002, 0.05, 1] as const;

/** Null beside the disc. */
function groundAt(globe: Globe, xy: Point): LatLon | null {
  if (!globe.camera().isOnDisc(xy)) return null;
  const [lon, lat] = toCoordinate(globe.camera().invert(xy));
  return { lat, lon };
}

function zoomTo(globe: Globe, scale: number): void {
  const k = Math.max(ZOOM_RANGE.least, Math.min(ZOOM_RANGE.most, scale));
  if (k !== globe.view().k) globe.changeView({ k });
}

/** Turning, zooming, and what the pointer does to markers and to open ground. */
export function listenToPointer(globe: Globe, { optionsRef, dropArmedRef, onPlaceDropRef }: GlobePage): void {
  const { surface } = globe;
  const { layer } = globe.markers;

  // Every step starts from the press, so that the point which was grabbed stays under the pointer.
  onDrag(surface, surface, (_press, at) => {
    const camera = globe.camera();
    const { rotation } = globe.view();
    return { move: (xy) => globe.changeView({ rotation: turnOnto(rotation, camera.invert(at), camera.invert(xy)) }) };
  });

  function zoom(event: WheelEvent): void {
    event.preventDefault();
    const rate = (WHEEL_RATES[event.deltaMode] ?? WHEEL_RATES[0]) * (event.ctrlKey ? 10 : 1);
    zoomTo(globe, globe.view().k * 2 ** (-event.deltaY * rate));
  }
  surface.addEventListener('wheel', zoom, { passive: false });

  surface.addEventListener('click', (event) => {
    const { placing, onPlacePick, onEmptyDrop, onSelect, onOpenGroundClick } = optionsRef.current;
    const [x, y] = pointerIn(surface, event);
    const ground = groundAt(globe, [x, y]);
    if (placing && ground) return onPlacePick?.(ground);
    if (placing || dropArmedRef.current) return onEmptyDrop?.();
    onSelect(null);
    if (ground) onOpenGroundClick?.(ground, { x, y });
  });

  layer.on('pointerover', ({ datum }) => globe.showHover(datum.site.place.id));
  // On the surface: a marker that is taken away under the pointer is never told that it was left.
  surface.addEventListener('pointerover', (event) => layer.markOf(event) ?? globe.showHover(null));
  surface.addEventListener('pointerleave', () => globe.showHover(null));

  layer.on('click', ({ datum }, event) => {
    event.stopPropagation();
    if (dropArmedRef.current) return onPlaceDropRef.current?.(namesUnder(datum));
    optionsRef.current.onSelect(datum.site.place.id);
  });

  onDrag(layer.element, surface, (press) => {
    const mark = optionsRef.current.onPlaceCommit && layer.markOf(press);
    if (!mark) return null;
    let ground: LatLon | null = null;
    return {
      move(xy) {
        ground = groundAt(globe, xy) ?? ground;
        if (ground) globe.dragSite(mark.datum.site, [ground.lon, ground.lat]);
      },
      end: () => ground && optionsRef.current.onPlaceCommit?.([{ placeId: mark.datum.site.place.id, ...ground }]),
    };
  });
}

/** How far a key turns the whole globe, east and north; less the nearer it is. */
const TURN_DEGREES = 15;
const TURNS: Partial<Record<string, Point>> = {
  ArrowLeft: [-TURN_DEGREES, 0],
  ArrowRight: [TURN_DEGREES, 0],
  ArrowUp: [0, TURN_DEGREES],
  ArrowDown: [0, -TURN_DEGREES],
};
const ZOOMS: Partial<Record<string, number>> = { '+': 1.5, '=': 1.5, '-': 1 / 1.5 };

/** The arrow keys turn the globe, + and − zoom, and Enter puts down in its middle the place that is being placed. */
export function listenToKeys(globe: Globe, { optionsRef }: GlobePage): void {
  globe.surface.addEventListener('keydown', (event) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    const { rotation, k } = globe.view();
    const [turn, zoom] = [TURNS[event.key], ZOOMS[event.key]];
    const { placing, onPlacePick } = optionsRef.current;
    if (turn) {
      const [lambda, phi, gamma] = rotation;
      const tilt = Math.max(-90, Math.min(90, phi - turn[1] / k));
      globe.changeView({ rotation: [lambda - turn[0] / k, tilt, gamma] });
    } else if (zoom) {
      zoomTo(globe, k * zoom);
      // The Enter that began the placing may still be held down.
    } else if (event.key === 'Enter' && placing && !event.repeat) {
      onPlacePick?.({ lat: -rotation[1], lon: wrapLon(-rotation[0]) });
    } else {
      return;
    }
    event.preventDefault();
  });
}

/** The window's own drag and drop, from the tray and from the box of what isn't placed yet. */
export function listenToDrops(globe: Globe, { optionsRef, dropArmedRef, onPlaceDropRef }: GlobePage): void {
  const { surface, movers } = globe;
  const { layer } = globe.markers;

  /** Without it no drop would fire, and a drop that nobody takes would load what was dragged into the window. */
  const swallowDrag = (event: DragEvent): void => event.preventDefault();

  layer.on('dragover', ({ element }, event) => {
    if (!dropArmedRef.current) return;
    event.preventDefault();
    element?.toggleAttribute('data-drop-target', true);
  });
  layer.on('dragleave', ({ element }) => element?.removeAttribute('data-drop-target'));
  layer.on('drop', ({ element, datum }, event) => {
    element?.removeAttribute('data-drop-target');
    if (!dropArmedRef.current) return;
    event.preventDefault();
    event.stopPropagation();
    onPlaceDropRef.current?.(namesUnder(datum));
  });

  // Whoever stands on a place hands a drop on to it.
  movers.element.addEventListener('drop', (event) => {
    swallowDrag(event);
    if (movers.takeArmedDrop(pointerIn(surface, event))) event.stopPropagation();
  });

  surface.addEventListener('dragenter', swallowDrag);
  surface.addEventListener('dragover', swallowDrag);
  surface.addEventListener('drop', (event) => {
    swallowDrag(event);
    const { boxDragActive, onBoxDropAt, onEmptyDrop } = optionsRef.current;
    const ground = groundAt(globe, pointerIn(surface, event));
    if (boxDragActive && ground) onBoxDropAt?.(ground);
    else if (boxDragActive || dropArmedRef.current) onEmptyDrop?.();
  });
}
