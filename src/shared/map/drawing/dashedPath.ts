import type { Point } from '../../types/map/map';

/**
 * SVG path data for as much of a dashed line as lies in view: the browser works out every dash, also miles beyond the
 * map. It begins a whole number of patterns from the line's own start, so the dashes stay where they are when the map moves.
 */
export function dashedPath(
  [x, y]: Point,
  [toX, toY]: Point,
  patternPx: number,
  { width, height }: { width: number; height: number },
): string {
  const [dx, dy] = [toX - x, toY - y];
  const patterns = Math.hypot(dx, dy) / patternPx;
  let [first, last] = [0, 1];
  // From each edge, how far inside it the line begins, and how much nearer it comes on its way.
  for (const [inside, approach] of [
    [x, -dx],
    [width - x, dx],
    [y, -dy],
    [height - y, dy],
  ] as const) {
    if (approach > 0) last = Math.min(last, inside / approach);
    else if (approach < 0) first = Math.max(first, inside / approach);
    else if (inside < 0) return '';
  }
  if (patterns === 0 || first >= last) return '';
  const start = Math.floor(first * patterns) / patterns;
  return `M${x + start * dx},${y + start * dy}L${x + last * dx},${y + last * dy}`;
}
