import { clamp } from './clamp';

interface Point {
  x: number;
  y: number;
}

export function distanceToSegment(point: Point, start: Point, end: Point): number {
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const share = clamp(((point.x - start.x) * dx + (point.y - start.y) * dy) / (dx * dx + dy * dy || 1), 0, 1);
  return Math.hypot(start.x + dx * share - point.x, start.y + dy * share - point.y);
}
