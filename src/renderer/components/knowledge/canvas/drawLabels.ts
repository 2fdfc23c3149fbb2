import type { Point } from '../../../../shared/knowledge/view/graphArrangements';
import { edgeCurve, nodeRadius, pointOnCurve, toScreen } from '../../../../shared/knowledge/view/graphGeometry';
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
/** Only in the second does a name know of those below it, and later ones give way to names that have moved since. */
const ROUNDS = 5;
/** Of the width at which a name wraps. */
const SHORT_NAME_SHARE = 0.5;
const LONGEST_WORD_SHARE = 1.25;
// biome-ignore format: across and down from the node, the best first
const SIDES = [[0, 1], [0, -1], [1, 0], [-1, 0]] as const;

interface Box extends Point {
  width: number;
  height: number;
}

interface Label {
  lines: string[];
  box: Box;
}

interface Choice extends Label {
  /** In covered pixels: for leaving the view, and for being cut short. */
  cost: number;
}

const overlap = (box: Box, otherBox: Box): number =>
  Math.max(0, Math.min(box.x + box.width, otherBox.x + otherBox.width) - Math.max(box.x, otherBox.x)) *
  Math.max(0, Math.min(box.y + box.height, otherBox.y + otherBox.height) - Math.max(box.y, otherBox.y));

function clip(context: CanvasRenderingContext2D, text: string, widthPx: number): string {
  const share = widthPx / context.measureText(text).width;
  if (share >= 1) return text;
  const letters = [...text];
  return `${letters
    .slice(0, Math.max(1, letters.length * share - 1))
    .join('')
    .trimEnd()}…`;
}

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

function drawChip({ context, palette }: Surface, box: Box): void {
  context.fillStyle = palette.surface;
  context.beginPath();
  context.roundRect(box.x, box.y, box.width, box.height, 3);
  context.fill();
}

function drawText({ context }: Surface, { lines, box }: Label, fontPx: number, colour: string): void {
  context.fillStyle = colour;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  for (const [at, line] of lines.entries()) {
    const offset = (at - (lines.length - 1) / 2) * fontPx * LINE_HEIGHT;
    context.fillText(line, box.x + box.width / 2, box.y + box.height / 2 + offset);
  }
}

/** What a name could be: in wide lines, in narrow ones or cut to one; below its node, above or beside it. */
function choicesOf(surface: Surface, node: SceneNode, fontPx: number): Choice[] {
  const { context, viewport } = surface;
  const { label } = node;
  const { x, y } = toScreen(node.at, viewport);
  const widthPx = LABEL_WRAP_SCREEN_PX * viewport.textScale;
  const forms = [wrap(context, label, widthPx), wrap(context, label, widthPx / 2)];
  const shapes = [...forms, [clip(context, label, widthPx * SHORT_NAME_SHARE)]].map((wrapped) => {
    // A word, or a script without blanks, may be longer than a line.
    const lines = wrapped.map((line) => clip(context, line, widthPx * LONGEST_WORD_SHARE));
    const lost = Math.max(0, 1 - lines.join(' ').replaceAll('…', '').length / (label.length || 1));
    return { lines, lost, ...sizeOf(surface, lines, fontPx) };
  });
  return SIDES.flatMap(([across, down]) =>
    shapes.map(({ lines, lost, width, height }) => {
      const away = nodeRadius(node, viewport) + GAP_PX;
      const middle = { x: x + across * (away + width / 2), y: y + down * (away + height / 2) };
      const box = { x: middle.x - width / 2, y: middle.y - height / 2, width, height };
      const cutOff = width * height - overlap(box, { ...viewport, x: 0, y: 0 });
      return { lines, box, cost: cutOff + lost * fontPx ** 2 };
    }),
  );
}

const costBeside = ({ box, cost }: Choice, obstacles: readonly Box[]): number =>
  obstacles.reduce((sum, other) => sum + overlap(box, other), cost);

/** The first of those that cover least. */
function bestOf(choices: readonly Choice[], obstacles: readonly Box[]): Label {
  const costs = choices.map((choice) => Math.round(costBeside(choice, obstacles)));
  return choices[costs.indexOf(Math.min(...costs))] as Label;
}

const withGap = ({ box }: Label): Box => ({ ...box, x: box.x - GAP_PX, width: box.width + 2 * GAP_PX });

const squareAround = ({ x, y }: Point, half: number): Box => ({
  x: x - half,
  y: y - half,
  width: 2 * half,
  height: 2 * half,
});

/** Names keep clear of the nodes `inTheWay`, of each other and of the arrowheads of `edges`. */
export function drawNames(
  surface: Surface,
  nodes: readonly SceneNode[],
  inTheWay: readonly SceneNode[],
  edges: readonly SceneEdge[],
): void {
  const { context, viewport, palette } = surface;
  const fontPx = LABEL_SCREEN_PX * viewport.textScale;
  const namedNodes = new Set(nodes);
  const marks = inTheWay.map((node) => squareAround(toScreen(node.at, viewport), nodeRadius(node, viewport) + 2));
  const obstacles = [
    // Counted twice: a mark hides the letters beneath it, while of two names that touch both can mostly be read.
    ...marks,
    ...marks,
    ...edges
      .filter(({ to }) => namedNodes.has(to))
      .map((edge) => squareAround(edgeCurve(edge, viewport).end, ARROWHEAD_PX)),
  ];
  const fontOf = ({ picked, highlighted }: SceneNode) =>
    `${picked || highlighted ? 700 : 450} ${fontPx}px ${NAME_FACE}`;
  // From the top down, whatever is selected: names should not swap places at a click.
  const choices = nodes
    .toSorted((one, other) => one.at.y - other.at.y || one.at.x - other.at.x)
    .map((node) => {
      context.font = fontOf(node);
      const among = choicesOf(surface, node, fontPx);
      return { node, among: among.map((choice) => ({ ...choice, cost: costBeside(choice, obstacles) })) };
    });
  const labels = new Map<SceneNode, Label>();
  for (const { node, among } of Array.from({ length: ROUNDS }, () => choices).flat()) {
    labels.delete(node);
    labels.set(node, bestOf(among, [...labels.values()].map(withGap)));
  }
  // All chips first, so that none covers a letter of another name.
  for (const [node, { box }] of labels) if (!node.faded) drawChip(surface, box);
  for (const [node, label] of labels) {
    context.font = fontOf(node);
    context.globalAlpha = node.faded ? FADED_NAME_OPACITY : 1;
    drawText(surface, label, fontPx, node.highlighted ? palette.labelStrong : palette.label);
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
  const box = { x: x - width / 2, y: y - height / 2, width, height };
  drawChip(surface, box);
  drawText(surface, { lines, box }, fontPx, palette.label);
}
