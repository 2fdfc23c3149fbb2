/*
 * Paints terrain as one fill and one outline per kind, with a separate sheet of paths that answer
 * the pointer. Features are first projected into shapes; `show` then measures them, fixes the path
 * units and rebuilds both sheets. After that, moving the map changes transforms and leaves the
 * path data alone. Because `show` may change the units, `follow`, `settle` and `select` have to
 * run again after it, or their output would still be in the old ones.
 */
import type { GeoGeometryObjects } from 'd3-geo';
import { groupBy } from '../../../../../shared/common/groupBy';
import { NO_ZOOM, unzoomed, type ZoomTransform } from '../../../../../shared/map/drawing/mapPointer';
import { outlineOf } from '../../../../../shared/map/terrain/outline';
import type { FrameExtent } from '../../../../../shared/types/map/frameMovement';
import type { FeatureKind, Point, TerrainFeature } from '../../../../../shared/types/map/map';
import { addSheet, addSvg, setAttributes } from '../../drawing/surface';
import type { FrameProjection } from '../frameProjection';
import { boxAround, chained } from './bounds';

interface KindStyle {
  fill: string;
  stroke: string;
  width: number;
  dash?: string;
  /** Neighbours of this kind are one area, with no line between them. */
  merges?: boolean;
}

const SELECT_COLOR = 'var(--map-chosen)';
const thinned = (colour: string, percent: number) => `color-mix(in srgb, var(${colour}) ${percent}%, transparent)`;

/**
 * Kinds are painted from the lowest rank up, so routes end on top. The rank also decides what is
 * land: a kind placed at or below `landmass` would turn on the sea around it.
 */
const KIND_RANK: Record<FeatureKind, number> = {
  coastline: 0,
  landmass: 1,
  zone: 2,
  forest: 3,
  other: 4,
  river: 5,
  route: 6,
};

/**
 * Fills apply to closed areas alone. A river given as an open line gets just its stroke.
 */
const KIND_STYLE: Record<FeatureKind, KindStyle> = {
  coastline: { fill: 'var(--map-land)', stroke: 'var(--map-coast)', width: 1 },
  landmass: { fill: 'var(--map-land)', stroke: 'var(--map-coast)', width: 1, merges: true },
  zone: { fill: thinned('--map-zone', 18), stroke: 'var(--map-zone)', width: 1, dash: '5 3' },
  forest: { fill: thinned('--map-forest', 70), stroke: 'var(--map-forest)', width: 1, merges: true },
  other: { fill: thinned('--map-other', 12), stroke: 'var(--map-other)', width: 1 },
  river: { fill: 'var(--map-river)', stroke: 'var(--map-river)', width: 1 },
  route: { fill: 'none', stroke: 'var(--map-route)', width: 1, dash: '4 2' },
};

/** Paths are written in units of their own, this many across the terrain, so that two decimals serve every map. */
const PATH_UNITS = 10_000;
/**
 * Width on screen of the stroke that catches the pointer, so that thin lines can be hit.
 */
const LINE_REACH_PX = 8;

export interface TerrainShape {
  feature: TerrainFeature;
  /** None for a point. */
  lines: Point[][];
  /** Only of a point, or of what has a name to show. */
  anchor: Point | null;
  geometry: GeoGeometryObjects;
}

export const featureTooltip = ({ name, featureKind }: TerrainFeature): string =>
  `${name || '(unnamed)'} — ${featureKind}`;

/**
 * The ending matches both `Polygon` and `MultiPolygon`.
 */
const isArea = ({ feature }: TerrainShape): boolean => feature.geometryType.endsWith('Polygon');
const isLand = (shape: TerrainShape): boolean =>
  isArea(shape) && KIND_RANK[shape.feature.featureKind] <= KIND_RANK.landmass;

/**
 * Recurses because coordinates are nested to a different depth for each geometry type. An array
 * against a plain value falls to `===` and is unequal.
 */
function areSameCoordinates(a: unknown, b: unknown): boolean {
  if (!Array.isArray(a) || !Array.isArray(b)) return a === b;
  return a.length === b.length && a.every((inner, index) => areSameCoordinates(inner, b[index]));
}

/** After every write the page reads the whole frame again, and the terrain is nearly always what it was. */
export const isSameTerrain = (features: readonly TerrainFeature[], otherFeatures: readonly TerrainFeature[]): boolean =>
  features === otherFeatures ||
  (features.length === otherFeatures.length &&
    features.every(({ id, name, featureKind, geometryType, coordinates }, index) => {
      // Features are compared by position, so the same features in another order count as changed.
      // The cast holds because the lengths were found equal first.
      const match = otherFeatures[index] as TerrainFeature;
      const isSameKind = featureKind === match.featureKind && geometryType === match.geometryType;
      return id === match.id && name === match.name && isSameKind && areSameCoordinates(coordinates, match.coordinates);
    }));

export function projectShape(
  feature: TerrainFeature,
  geometry: GeoGeometryObjects,
  projection: FrameProjection,
): TerrainShape {
  const isPoint = geometry.type === 'Point';
  // An empty name counts as none, which spares the centroid of a line or area that has no label to
  // place.
  const anchor = isPoint || feature.name ? projection.centroid(geometry) : null;
  return { feature, geometry, anchor, lines: isPoint ? [] : projection.linesOf(geometry) };
}

/**
 * Lines and areas. All of a kind are painted as one path, which is quick and leaves no seams between neighbours; each
 * has an unseen path of its own for the pointer, and those catch up only when the map has come to rest.
 */
export function addTerrain(surface: HTMLElement) {
  const painted = addSvg(addSheet(surface, 'terrain'), 'g', { class: 'map-terrain' });
  const kinds = addSvg(painted, 'g');
  // Added after `kinds`, so the selection lies above every kind, and outside it, so `show` does
  // not remove it when it clears the kinds.
  const selection = addSvg(painted, 'path', { stroke: SELECT_COLOR });
  const targets = addSvg(addSheet(surface, 'terrain-targets'), 'g', { class: 'map-terrain-targets' });
  // Keyed weakly by element, so the entries of paths that `show` has replaced can be collected
  // with them.
  const featureIds = new WeakMap<EventTarget, string>();
  let box: FrameExtent | null = null;
  let fromPathUnits = NO_ZOOM;

  function pathOf(lines: readonly Point[][]): string {
    const pointText = (point: Point): string => {
      const [x, y] = unzoomed(point, fromPathUnits);
      // With 10,000 units across the terrain, two decimals resolve a millionth of its longer side.
      return `${Math.round(x * 100) / 100},${Math.round(y * 100) / 100}`;
    };
    return lines.map((line) => `M${line.map(pointText).join('L')}`).join('');
  }

  function drawKind(kind: FeatureKind, shapes: TerrainShape[]): void {
    const { fill, stroke, width, dash = 'none', merges } = KIND_STYLE[kind];
    const rings = shapes.filter(isArea).flatMap(({ lines }) => lines);
    const open = shapes.filter((shape) => !isArea(shape)).flatMap(({ lines }) => lines);
    // Only closed rings are merged. Open lines are added afterwards, as they have no inside by
    // which neighbours could be joined.
    const outline = pathOf([...(merges ? outlineOf(rings) : rings), ...open]);
    addSvg(kinds, 'path', { d: pathOf(rings), fill });
    addSvg(kinds, 'path', {
      d: outline,
      stroke,
      'stroke-width': width,
      'stroke-dasharray': dash,
      'stroke-opacity': 0.9,
    });
    for (const shape of shapes) {
      const target = addSvg(targets, 'path', { d: pathOf(shape.lines), class: isArea(shape) ? 'area' : '' });
      addSvg(target, 'title').textContent = featureTooltip(shape.feature);
      featureIds.set(target, shape.feature.id);
    }
  }

  function transformOf(toScreen: ZoomTransform) {
    // Path units go to map units first and to the screen second; the two steps are folded into one
    // transform.
    const { k, x, y } = chained(fromPathUnits, toScreen);
    return { k, transform: `translate(${x},${y}) scale(${k})` };
  }

  return {
    box: () => box,
    featureIdOf: ({ target }: Event): string | undefined => (target ? featureIds.get(target) : undefined),
    show(shapes: readonly TerrainShape[]): void {
      // Points have no lines, so they neither count towards the box nor get a path here.
      const drawnShapes = shapes.filter(({ lines }) => lines.length > 0);
      box = boxAround(drawnShapes.map(({ lines }) => lines));
      const span = box ? Math.max(box.maxX - box.minX, box.maxY - box.minY) : 0;
      // A box 500 wide and 300 high gives k = 0.05, so a point 250 from the left edge is written
      // as 5000. With no box, or all lines on one spot, the span is 0 and would lead to a division
      // by zero, so the units stay those of the map.
      fromPathUnits = box && span > 0 ? { k: span / PATH_UNITS, x: box.minX, y: box.minY } : NO_ZOOM;
      kinds.replaceChildren();
      targets.replaceChildren();
      const byKind = [...groupBy(drawnShapes, ({ feature }) => feature.featureKind)];
      for (const [kind, ofKind] of byKind.sort(([a], [b]) => KIND_RANK[a] - KIND_RANK[b])) drawKind(kind, ofKind);
      // Where there is land the rest is water. A town or a deck lies on the bare page.
      surface.toggleAttribute('data-sea', drawnShapes.some(isLand));
    },
    // Passing undefined empties the path. Otherwise the stroke is one wider than that of the kind,
    // so it shows on both sides of the outline.
    select(shape: TerrainShape | undefined): void {
      const width = shape ? KIND_STYLE[shape.feature.featureKind].width + 1 : 0;
      setAttributes(selection, { d: pathOf(shape?.lines ?? []), 'stroke-width': width });
    },
    // Moves the painted group alone, which is cheap enough for each step of a drag; the pointer
    // paths wait for `settle`.
    follow: (toScreen: ZoomTransform) => setAttributes(painted, { transform: transformOf(toScreen).transform }),
    settle(toScreen: ZoomTransform): void {
      const { k, transform } = transformOf(toScreen);
      // Dividing by the scale cancels it: at k = 0.1 the stroke is 80 units wide, which is 8
      // pixels on the screen.
      setAttributes(targets, { transform, 'stroke-width': LINE_REACH_PX / k });
    },
  };
}
