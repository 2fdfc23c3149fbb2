import { setAttributes } from './surface';

/** What takes several frames to draw waits until the map has been still for this long. */
export const REST_MS = 200;
const MOST_LINES_IN_MOTION = 300;

/** A path of lines. A few follow every step; thousands are left out while the map moves, and return when it rests. */
export function linesOn(path: SVGPathElement) {
  let resting: number | undefined;
  let laterData: (() => string) | null = null;

  function draw(data: string): void {
    laterData = null;
    setAttributes(path, { d: data });
  }

  /** The map is still moving. */
  function wait(): void {
    clearTimeout(resting);
    if (laterData) resting = window.setTimeout(() => laterData && path.isConnected && draw(laterData()), REST_MS);
  }

  return {
    draw,
    wait,
    follow(count: number, dataOf: () => string): void {
      const areFew = count <= MOST_LINES_IN_MOTION;
      draw(areFew ? dataOf() : '');
      laterData = areFew ? null : dataOf;
      wait();
    },
  };
}
