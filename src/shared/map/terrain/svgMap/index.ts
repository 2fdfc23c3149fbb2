/*
 * Turns SVG text into lines and polygons with y pointing up, plus a report per layer. The text
 * must have an svg tag with a usable viewBox; its drawn elements then pass one by one through
 * `readElement`, which looks up the layer, gets the outlines and moves them into import space. The
 * layer map, the warnings and the vertex total are shared by all elements. Once the total passes
 * its limit, the features gathered so far are given up.
 */
import { inGroupsOf } from '../../../common/inGroupsOf';
import type { Steps } from '../../../common/steps';
import type { FeatureKind, Point } from '../../../types/map/map';
import type { ImportFeature, ImportReading, SvgLayerReport } from '../../../types/map/terrain';
import { applyMatrix, attr, numbersIn } from './attributes';
import { elementsOf, markupOf, type SvgElement } from './elements';
import { MOST_POSITIONS } from './paths';
import { outlinesOf } from './shapes';

/**
 * Reads a drawn map: each top-level group is a layer, and its name says what kind of terrain it holds. What can't be
 * placed exactly is skipped with a warning, never approximated.
 */

export type SvgReading = ImportReading & { layers: SvgLayerReport[] };

/** How far a curve's straight pieces may stray from it, in the element's own units. */
const DEFAULT_TOLERANCE = 0.25;

const POINTS_A_STEP = 10_000;

/**
 * Names are put in lower case before the comparison, so entries must be in lower case too.
 */
const DECORATION_LAYERS = ['frame', 'legend', 'arrows', 'display_font', 'other_font'];

/** The first that matches holds. There is no kind for water or for mountains. */
const LAYER_KINDS: [words: RegExp, kind: FeatureKind][] = [
  [/coast|shore/i, 'coastline'],
  [/river|stream/i, 'river'],
  [/lake|sea|water/i, 'landmass'],
  [/street|road|route|bridge/i, 'route'],
  [/mountain|forest|wood|berge/i, 'forest'],
  [/cities|city|town/i, 'other'],
];

/**
 * Order matters where a name fits twice: "water street" becomes landmass, as water stands before
 * street. Null means no match and leads to a warning, unlike the 'other' that a city layer gets.
 */
const layerFeatureKind = (layer: string): FeatureKind | null =>
  LAYER_KINDS.find(([words]) => words.test(layer))?.[1] ?? null;

const isDecorationLayer = (layer: string): boolean =>
  DECORATION_LAYERS.includes(layer.toLowerCase()) || /_font$/i.test(layer);

const NOT_SVG = 'not an SVG document (no <svg> element) — nothing imported';
const NO_VIEW_BOX =
  'SVG has no usable viewBox — cannot establish an extent, so nothing was imported. Re-export with a viewBox (Illustrator: "Responsive"; Inkscape: any document with a defined page).';
const TOO_DENSE = `SVG has more than ${MOST_POSITIONS.toLocaleString()} vertices — nothing imported. Simplify the drawing, or export fewer layers.`;
const CUT_OFF = 'SVG ends without </svg> — the file may be cut off, and shapes missing.';

const nothing = (warning: string): SvgReading => ({ places: [], features: [], warnings: [warning], layers: [] });

/** The drawing's y points down and a map's up: y becomes this less y. */
function flipSumOf(svgAttributes: string): number | null {
  // A viewBox of "0 100 800 600" gives 700, so its top edge 100 goes to 600 and its bottom edge
  // 700 to 0. A missing attribute gives no numbers, hence height 0 and null.
  const viewBox = numbersIn(attr(svgAttributes, 'viewBox') ?? '');
  const [, minY = 0, , height = 0] = viewBox;
  return height !== 0 && viewBox.every(Number.isFinite) ? minY + height : null;
}

function reportFor(layer: string, excluded: ReadonlySet<string>): SvgLayerReport {
  const reason = isDecorationLayer(layer) ? 'decoration' : excluded.has(layer.toLowerCase()) ? 'excluded' : null;
  // The kind is null exactly when there is a reason to skip, and `readElement` relies on that.
  const featureKind = reason ? null : (layerFeatureKind(layer) ?? 'other');
  return { layer, featureKind, features: 0, vertices: 0, skipped: reason !== null, reason };
}

/** Null when there are too few for a line or a ring. */
function positionsOf(points: Point[], closed: boolean): Point[] | null {
  const [first, last] = [points[0], points.at(-1)];
  if (!first || !last) return null;
  // A ring must end where it starts. Three corners become four positions and pass; two become
  // three and are dropped.
  const positions = closed && (first[0] !== last[0] || first[1] !== last[1]) ? [...points, first] : points;
  return positions.length >= (closed ? 4 : 2) ? positions : null;
}

export function* normalizeSvgMap(
  svgText: string,
  { tolerance = DEFAULT_TOLERANCE, excludeLayers = [] }: { tolerance?: number; excludeLayers?: readonly string[] } = {},
): Steps<SvgReading> {
  const markup = markupOf(svgText);
  const [, svgAttributes] = /<svg\b([^>]*)>/i.exec(markup) ?? [];
  if (svgAttributes === undefined) return nothing(NOT_SVG);
  const flipSum = flipSumOf(svgAttributes);
  if (flipSum === null) return nothing(NO_VIEW_BOX);

  const excluded = new Set(excludeLayers.map((layer) => layer.toLowerCase()));
  const features: ImportFeature[] = [];
  // A self-closed svg tag has no end tag to look for.
  const warnings = svgAttributes.endsWith('/') || /<\/svg\b/i.test(markup) ? [] : [CUT_OFF];
  // Keyed by layer name, so groups that share an id also share one run of element numbers, which
  // keeps their source ids apart.
  const layers = new Map<string, { report: SvgLayerReport; elements: number }>();
  let vertices = 0;

  // Runs at a layer's first drawn element, so its warning comes once, and a group without drawn
  // elements gets no report.
  function beginLayer(layer: string) {
    const begun = { report: reportFor(layer, excluded), elements: 0 };
    layers.set(layer, begun);
    if (begun.report.skipped || layerFeatureKind(layer)) return begun;
    warnings.push(
      `SVG layer "${layer}": not a recognised map layer — imported as "other". Rename it (coastline / rivers / lakes / roads / mountains / cities) or uncheck it.`,
    );
    return begun;
  }

  const readElement = function* ({ tag, raw, layer, matrix }: SvgElement): Steps<void> {
    const state = layers.get(layer) ?? beginLayer(layer);
    const { report } = state;
    const { featureKind } = report;
    if (featureKind === null) return;
    // Counted before the checks below, so an element skipped with a warning still uses up its
    // number.
    const index = state.elements++;
    const where = `SVG layer "${layer}" element ${index}`;
    if (!matrix) {
      warnings.push(
        `${where} (<${tag}>): unsupported transform (rotate/skew) — skipped rather than drawn in the wrong place.`,
      );
      return;
    }
    // The matrix is not applied yet, so the tolerance counts in the element's own units: 0.25
    // under scale(10) is 2.5 in the result.
    const outlines = yield* outlinesOf(tag, raw, tolerance);
    if (typeof outlines === 'string') {
      warnings.push(`${where}: <${tag}> ${outlines}`);
      return;
    }
    const intoImportSpace = (point: Point): Point => {
      // The matrix goes first, because the flip is measured in the viewBox's coordinates. With a
      // flip sum of 700 and translate(10, 20), (5, 80) becomes (15, 100) and then (15, 600).
      const [x, y] = applyMatrix(matrix, ...point);
      return [x, flipSum - y];
    };
    for (const [subpath, { points, closed }] of outlines.entries()) {
      vertices += points.length;
      // This leaves only the element; the main loop then sees the same total and refuses the
      // drawing.
      if (vertices > MOST_POSITIONS) return;
      const moved: Point[] = [];
      // The pause after each batch keeps one huge outline from being moved in a single step.
      for (const batch of inGroupsOf(points, POINTS_A_STEP)) {
        for (const point of batch) moved.push(intoImportSpace(point));
        yield;
      }
      const positions = positionsOf(moved, closed);
      // Passed over without a warning; its subpath number stays unused.
      if (!positions) continue;
      // Each remaining subpath becomes its own feature, so a closed one is a polygon of a single
      // ring.
      features.push({
        featureKind,
        geometryType: closed ? 'Polygon' : 'LineString',
        coordinates: closed ? [positions] : positions,
        name: null,
        sourceId: `svg:${layer}:${index}:${subpath}`,
        properties: null,
      });
      report.features += 1;
      // Counts the position that closes a ring as well: an outline of four corners adds 5 here,
      // but 4 to `vertices`.
      report.vertices += positions.length;
    }
  };

  for (const element of elementsOf(markup)) {
    yield* readElement(element);
    if (vertices > MOST_POSITIONS) return nothing(TOO_DENSE);
    yield;
  }
  return { places: [], features, warnings, layers: Array.from(layers.values(), ({ report }) => report) };
}
