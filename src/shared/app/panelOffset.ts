import { clamp } from '../common/clamp';

/** How far a floating panel is from where it rests, in pixels. */
export interface PanelOffset {
  dx: number;
  dy: number;
}

interface Size {
  width: number;
  height: number;
}

const finite = (value: number): number => (Number.isFinite(value) ? value : 0);

/**
 * Keeps a dragged panel inside its container; one that is wider keeps the container covered. It may hang out below, as
 * long as the handle that it is dragged by stays in reach.
 */
export function clampPanelOffset(
  offset: PanelOffset,
  home: Size & { left: number; top: number },
  container: Size,
  handle: number,
): PanelOffset {
  const [left, top] = [finite(home.left), finite(home.top)];
  const room = finite(container.width) - finite(home.width);
  const lowest = Math.max(0, finite(container.height) - Math.max(0, finite(handle)));
  return {
    dx: clamp(left + finite(offset.dx), Math.min(0, room), Math.max(0, room)) - left,
    dy: clamp(top + finite(offset.dy), 0, lowest) - top,
  };
}
