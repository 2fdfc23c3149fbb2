import { toCoordinate, turnOnto } from '../../../../../shared/map/drawing/globeGeometry';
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
    const k = Math.max(ZOOM_RANGE.least, Math.min(ZOOM_RANGE.most, globe.view().k * 2 ** (-event.deltaY * rate)));
    if (k !== globe.view().k) globe.changeView({ k });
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
    let last: LatLon | null = null;
    return {
      move(xy) {
        last = groundAt(globe, xy) ?? last;
        if (last) globe.dragSite(mark.datum.site, [last.lon, last.lat]);
      },
      end: () => last && optionsRef.current.onPlaceCommit?.([{ placeId: mark.datum.site.place.id, ...last }]),
    };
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
    element.toggleAttribute('data-drop-target', true);
  });
  layer.on('dragleave', ({ element }) => element.removeAttribute('data-drop-target'));
  layer.on('drop', ({ element, datum }, event) => {
    element.removeAttribute('data-drop-target');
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
