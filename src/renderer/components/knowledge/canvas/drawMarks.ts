/*
 * Paints a graph's edges and nodes onto one 2D canvas context. Scene positions become page pixels
 * through the viewport, whatever lies out of view is dropped, and the rest is stroked or filled in
 * palette colours. The steps share the context's state: colours and line widths stay as the last
 * step set them, so each sets its own. Opacity goes back to 1 after the edges and after the nodes,
 * and drawSelectedEdge relies on that, as it sets none.
 */
import {
  type EdgeCurve,
  edgeCurve,
  isInView,
  nodeRadius,
  toScreen,
  type Viewport,
} from '../../../../shared/knowledge/view/graphGeometry';
import type { SceneEdge, SceneNode } from '../../../../shared/knowledge/view/graphScene';
import type { CanvasPalette } from '../../../canvasPalette';
import { EDGE_SELECTED_WIDTH_SCREEN_PX, EDGE_WIDTH_SCREEN_PX, FADED_OPACITY, fillOf, ringOf } from './graphStyle';

/** What every drawing step needs. The context counts in the pixels of the page. */
export interface Surface {
  context: CanvasRenderingContext2D;
  viewport: Viewport;
  palette: CanvasPalette;
}

/** More edges than this are hairlines without heads: broad ones would be one grey blot, and ten times as slow. */
export const BROAD_EDGE_LIMIT = 300;
/** Further out, an arrow would outweigh the nodes that it joins. */
const THIN_EDGE_ZOOM = 0.4;
/**
 * Only a node's centre is tested against the view, so this keeps a node whose centre is just
 * outside while its disc still reaches in.
 */
const MARGIN_PX = 40;
/** Around a smaller node a ring would be all that is seen of it. */
const RINGED_RADIUS_PX = 4;

/**
 * A quadratic curve never leaves the triangle of its start, control and end, so testing these
 * three can't drop a curve that shows. With x values of -50, -20 and -5 the largest is below 0,
 * and the edge is skipped.
 */
function liesOutside({ start, control, end }: EdgeCurve, { width, height }: Viewport): boolean {
  return (
    Math.max(start.x, control.x, end.x) < 0 ||
    Math.max(start.y, control.y, end.y) < 0 ||
    Math.min(start.x, control.x, end.x) > width ||
    Math.min(start.y, control.y, end.y) > height
  );
}

function strokeCurve(context: CanvasRenderingContext2D, { start, control, end }: EdgeCurve, isStraight: boolean): void {
  context.beginPath();
  context.moveTo(start.x, start.y);
  if (isStraight) context.lineTo(end.x, end.y);
  else context.quadraticCurveTo(control.x, control.y, end.x, end.y);
  context.stroke();
}

/**
 * The curve arrives at its end in the direction from the control point, so the head is turned that
 * way. A width of 2 gives a head 8 px long and 7.2 px across. The caller must have set both the
 * stroke and the fill colour.
 */
function drawArrow(context: CanvasRenderingContext2D, curve: EdgeCurve, widthPx: number): void {
  const { control, end } = curve;
  const angle = Math.atan2(end.y - control.y, end.x - control.x);
  const length = 4 + widthPx * 2;
  const [dx, dy] = [Math.cos(angle) * length, Math.sin(angle) * length];
  const base = { x: end.x - dx, y: end.y - dy };
  context.lineWidth = widthPx;
  // The line stops at the base of the head; drawn on to the end, its full width would blunt the
  // tip.
  strokeCurve(context, { ...curve, end: base }, false);
  context.beginPath();
  context.moveTo(end.x, end.y);
  context.lineTo(base.x - dy * 0.45, base.y + dx * 0.45);
  context.lineTo(base.x + dy * 0.45, base.y - dx * 0.45);
  context.fill();
}

export function drawEdges({ context, viewport, palette }: Surface, edges: readonly SceneEdge[]): void {
  const inView = edges
    .map((edge) => ({ edge, curve: edgeCurve(edge, viewport) }))
    .filter(({ curve }) => !liesOutside(curve, viewport));
  // Counted after the edges out of view are gone, so zooming into a crowded graph brings the heads
  // back.
  const isBroad = inView.length <= BROAD_EDGE_LIMIT;
  // The more there are, the less each weighs, so that the nodes stay the picture.
  const opacity = Math.min(0.7, Math.max(0.06, 8 / Math.sqrt(inView.length)));
  context.strokeStyle = context.fillStyle = palette.edge;
  // One pixel of the screen itself. It holds for the hairlines only, since drawArrow sets its own
  // width.
  context.lineWidth = 1 / devicePixelRatio;
  const widthPx = viewport.zoom < THIN_EDGE_ZOOM ? 1 : EDGE_WIDTH_SCREEN_PX;
  for (const { edge, curve } of inView) {
    // Halving keeps a faded edge the fainter one in a crowd: among 10,000 edges the others have
    // 0.08 and it has 0.04, where FADED_OPACITY alone would give it 0.12.
    context.globalAlpha = edge.faded ? Math.min(FADED_OPACITY, opacity / 2) : opacity;
    if (isBroad) drawArrow(context, curve, widthPx);
    else strokeCurve(context, curve, edge.bow === 0 && edge.from !== edge.to);
  }
  context.globalAlpha = 1;
}

export function drawSelectedEdge({ context, viewport, palette }: Surface, edge: SceneEdge): void {
  context.strokeStyle = context.fillStyle = palette.nodeSelected;
  drawArrow(context, edgeCurve(edge, viewport), EDGE_SELECTED_WIDTH_SCREEN_PX);
}

function circle(context: CanvasRenderingContext2D, x: number, y: number, radius: number): void {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
}

export function drawNodes({ context, viewport, palette }: Surface, nodes: readonly SceneNode[]): void {
  let lastFill = '';
  for (const node of nodes) {
    if (!isInView(node.at, viewport, MARGIN_PX)) continue;
    const { x, y } = toScreen(node.at, viewport);
    const isInFocus = node.highlighted || node.picked;
    // A highlighted or picked node is never drawn too small for its ring: a radius of 1.5 becomes
    // 4.
    const radius = Math.max(nodeRadius(node, viewport), isInFocus ? RINGED_RADIUS_PX : 0);
    const fill = fillOf(node, palette);
    // Setting a colour has it parsed again.
    if (fill !== lastFill) context.fillStyle = lastFill = fill;
    context.globalAlpha = node.faded ? FADED_OPACITY : 1;
    circle(context, x, y, radius);
    context.fill();

    const ring = radius >= RINGED_RADIUS_PX && ringOf(node, palette);
    if (!ring) continue;
    // The ring may not outweigh its node: at a radius of 10, a picked node's 6 px shrink to 5, and
    // a flagged node's 3 px to 2.
    const widthPx = Math.min(ring.widthPx, radius / (isInFocus ? 2 : 5));
    // A stroke spreads to both sides of its path, so half the width is added to leave a gap of 1.5
    // px around the disc.
    const around = radius + 1.5 + widthPx / 2;
    context.strokeStyle = ring.colour;
    context.lineWidth = widthPx;
    // A single figure serves as dash and gap alike. A sixteenth of the circumference gives eight
    // dashes at any size, which close without a seam. The empty list clears the dashes of the node
    // before.
    context.setLineDash(ring.dashed ? [(Math.PI * around) / 8] : []);
    circle(context, x, y, around);
    context.stroke();
  }
  context.setLineDash([]);
  context.globalAlpha = 1;
}
