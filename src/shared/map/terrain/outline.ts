import type { Point } from '../../types/map/map';

function edgeKey(a: Point, b: Point): string {
  const isInOrder = a[0] < b[0] || (a[0] === b[0] && a[1] < b[1]);
  return isInOrder ? `${a} ${b}` : `${b} ${a}`;
}

/**
 * The edges of closed rings that no two of them share, as lines. A generated world comes as thousands of cells: this
 * is its coast.
 */
export function outlineOf(rings: readonly Point[][]): Point[][] {
  const edges = rings.map((ring) => ring.slice(1).map((end, index) => edgeKey(ring[index] as Point, end)));
  const uses = new Map<string, number>();
  for (const edge of edges.flat()) uses.set(edge, (uses.get(edge) ?? 0) + 1);
  const lines: Point[][] = [];
  for (const [ringIndex, ring] of rings.entries()) {
    let line: Point[] | null = null;
    for (const [index, edge] of (edges[ringIndex] as string[]).entries()) {
      if (uses.get(edge) === 2) {
        line = null;
        continue;
      }
      if (!line) {
        line = [ring[index] as Point];
        lines.push(line);
      }
      line.push(ring[index + 1] as Point);
    }
  }
  return lines;
}
