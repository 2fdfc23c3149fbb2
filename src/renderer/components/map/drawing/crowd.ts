import { pathPoint } from '../../../../shared/map/drawing/globeGeometry';
import type { Point } from '../../../../shared/types/map/map';
import { addSvg, setAttributes } from './surface';

/** The browser paints in tiles, and would work through one path of the whole map once for each of them. */
const PATCH_PX = 256;
const PATCHES_IN_A_ROW = 64;

export interface CrowdStyle {
  /** Path data, relative to the centre of a mark. */
  shape: string;
  /** Marks of any other look stand out, and keep their elements. */
  looks: readonly string[];
}

/** Paints thousands of marks as a few paths: moving as many elements would take several frames. */
export function addCrowd(sheet: SVGElement, className: string, { shape, looks }: CrowdStyle) {
  const layer = addSvg(sheet, 'g', { class: 'map-crowd' });
  const paths = new Map<number, SVGPathElement>();
  const addPath = (look: string) =>
    addSvg(addSvg(layer, 'g', { class: `${className} ${look}` }), 'path', { class: 'map-shape' });
  return {
    paint(marks: readonly { xy: Point | null; look: string }[]): void {
      const patches = new Map<number, string>();
      for (const { xy, look } of marks) {
        if (!xy) continue;
        const patch = Math.trunc(xy[1] / PATCH_PX) * PATCHES_IN_A_ROW + Math.trunc(xy[0] / PATCH_PX);
        const key = patch * looks.length + looks.indexOf(look);
        patches.set(key, `${patches.get(key) ?? ''}M${pathPoint(xy)}${shape}`);
        if (!paths.has(key)) paths.set(key, addPath(look));
      }
      for (const [key, path] of paths) setAttributes(path, { d: patches.get(key) ?? '' });
    },
  };
}
