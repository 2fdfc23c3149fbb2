import type { Point } from '../../../../shared/knowledge/view/graphArrangements';
import {
  edgeCurve,
  isInView,
  nodeRadius,
  pointOnCurve,
  toScreen,
} from '../../../../shared/knowledge/view/graphGeometry';
import type { SceneEdge, SceneNode } from '../../../../shared/knowledge/view/graphScene';
import type { Surface } from './drawMarks';
import { EDGE_LABEL_SCREEN_PX, LABEL_PAD_SCREEN_PX, LABEL_SCREEN_PX, LABEL_WRAP_SCREEN_PX } from './graphStyle';

export const NAME_FACE = '"Source Serif 4 Variable", Georgia, serif';
const WORD_FACE = '"Source Sans 3 Variable", system-ui, sans-serif';
const LINE_HEIGHT = 1.25;
const MOST_LINES = 3;
const GAP_PX = 5;
const ARROWHEAD_PX = 7;
const FADED_NAME_OPACITY = 0.3;

interface Box extends Point {
  width: number;
  height: number;
}

interface Label {
  lines: string[];
  box: Box;
}

const overlap = (one: Box, other: Box): number =>
  Math.max(0, Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)) *
  Math.max(0, Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y));

function wrap(context: CanvasRenderingContext2D, text: string, widthPx: number): string[] {
  const lines: string[] = [];
  for (const word of text.trim().split(/\s+/)) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && (word.length === 1 || context.measureText(longer).width <= widthPx))
      lines.splice(-1, 1, longer);
    else if (lines.length < MOST_LINES) lines.push(word);
    else return lines.with(-1, `${lines.at(-1)}…`);
  }
  return lines;
}

function sizeOf({ context, viewport }: Surface, lines: string[], fontPx: number) {
  const padding = 2 * LABEL_PAD_SCREEN_PX * viewport.textScale;
  const width = Math.max(...lines.map((line) => context.measureText(line).width));
  return { width: width + padding, height: lines.length * fontPx * LINE_HEIGHT + padding };
}

function drawLabel({ context, palette }: Surface, { lines, box }: Label, fontPx: number, colour: string): void {
  context.fillStyle = palette.surface;
  context.beginPath();
  context.roundRect(box.x, box.y, box.width, box.height, 3);
  context.fill();
  context.fillStyle = colour;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  for (const [at, line] of lines.entries()) {
    const offset = (at - (lines.length - 1) / 2) * fontPx * LINE_HEIGHT;
    context.fillText(line, box.x + box.width / 2, box.y + box.height / 2 + offset);
  }
}

/** Below the node where there is room; else in narrower lines, above or beside it, wherever it covers least. */
function placeName(surface: Surface, node: SceneNode, fontPx: number, taken: readonly Box[]): Label {
  const { context, viewport } = surface;
  const { x, y } = toScreen(node.at, viewport);
  const away = nodeRadius(node, viewport) + GAP_PX;
  const shapes = [1, 0.5].map((share) => {
    const lines = wrap(context, node.node.label, LABEL_WRAP_SCREEN_PX * viewport.textScale * share);
    return { lines, ...sizeOf(surface, lines, fontPx) };
  });
  const sides = [
    (width: number) => ({ x: x - width / 2, y: y + away }),
    (width: number, height: number) => ({ x: x - width / 2, y: y - away - height }),
    (_: number, height: number) => ({ x: x + away, y: y - height / 2 }),
    (width: number, height: number) => ({ x: x - away - width, y: y - height / 2 }),
  ];
  const choices = sides.flatMap((side) =>
    shapes.map(({ lines, width, height }) => {
      const box = { ...side(width, height), width, height };
      const cutOff = width * height - overlap(box, { ...viewport, x: 0, y: 0 });
      return { lines, box, covers: Math.round(taken.reduce((sum, other) => sum + overlap(box, other), cutOff)) };
    }),
  );
  return choices.reduce((best, choice) => (choice.covers < best.covers ? choice : best));
}

const squareAround = ({ x, y }: Point, half: number): Box => ({
  x: x - half,
  y: y - half,
  width: 2 * half,
  height: 2 * half,
});

/** Names keep clear of the nodes, of each other and of the arrowheads of `edges`. */
export function drawNames(surface: Surface, nodes: readonly SceneNode[], edges: readonly SceneEdge[]): void {
  const { context, viewport, palette } = surface;
  const fontPx = LABEL_SCREEN_PX * viewport.textScale;
  const inView = nodes.filter(({ at }) => isInView(at, viewport));
  const named = new Set(inView);
  const taken = [
    ...inView.map((node) => squareAround(toScreen(node.at, viewport), nodeRadius(node, viewport) + 2)),
    ...edges.filter(({ to }) => named.has(to)).map((edge) => squareAround(edgeCurve(edge, viewport).end, ARROWHEAD_PX)),
  ];
  const fontOf = ({ picked, highlighted }: SceneNode) =>
    `${picked || highlighted ? 700 : 450} ${fontPx}px ${NAME_FACE}`;
  // From the top down, whatever is selected: names should not swap places at a click.
  const labels = new Map<SceneNode, Label>();
  for (const node of inView.toSorted((one, other) => one.at.y - other.at.y || one.at.x - other.at.x)) {
    context.font = fontOf(node);
    const label = placeName(surface, node, fontPx, taken);
    labels.set(node, label);
    taken.push({ ...label.box, x: label.box.x - GAP_PX, width: label.box.width + 2 * GAP_PX });
  }
  for (const node of inView) {
    const label = labels.get(node);
    context.font = fontOf(node);
    context.globalAlpha = node.faded ? FADED_NAME_OPACITY : 1;
    if (label) drawLabel(surface, label, fontPx, node.highlighted ? palette.labelStrong : palette.label);
  }
  context.globalAlpha = 1;
}

export function drawEdgeLabel(surface: Surface, edge: SceneEdge): void {
  const { context, viewport, palette } = surface;
  const fontPx = EDGE_LABEL_SCREEN_PX * viewport.textScale;
  context.font = `600 ${fontPx}px ${WORD_FACE}`;
  const lines = [edge.edge.relType];
  const { width, height } = sizeOf(surface, lines, fontPx);
  const { x, y } = pointOnCurve(edgeCurve(edge, viewport), 0.5);
  drawLabel(surface, { lines, box: { x: x - width / 2, y: y - height / 2, width, height } }, fontPx, palette.label);
}
