import type { FitAround } from './options';

/** Pixels between a fitted map and the edges of its drawing, and between it and a panel that lies over it. */
export const MARGIN = 32;
export const FIT_GAP = 16;
/** Panels that leave less room than this between them can't be kept clear of. */
export const SMALLEST_BAND = 80;
const DEFAULT_SIDE = 600;

/** The room a map has, and how far panels cover it from the top and from the bottom. */
export interface Room {
  width: number;
  height: number;
  top: number;
  bottom: number;
}

export const NO_ROOM: Room = { width: DEFAULT_SIDE, height: DEFAULT_SIDE, top: 0, bottom: 0 };

function overlayInsets(container: Element, { top, bottom }: FitAround = {}): Pick<Room, 'top' | 'bottom'> {
  const box = container.getBoundingClientRect();
  // A hidden panel says it stands at the window's top edge.
  const [above, below] = [top, bottom].map((panel) => panel?.checkVisibility() && panel.getBoundingClientRect());
  return {
    top: above ? Math.max(0, Math.round(above.bottom - box.top)) : 0,
    bottom: below ? Math.max(0, Math.round(box.bottom - below.top)) : 0,
  };
}

export const measureRoom = (container: Element, around?: FitAround): Room => ({
  width: container.clientWidth || DEFAULT_SIDE,
  height: container.clientHeight || DEFAULT_SIDE,
  ...overlayInsets(container, around),
});

export const roomKey = ({ width, height, top, bottom }: Room): string => `${width}:${height}:${top}:${bottom}`;
