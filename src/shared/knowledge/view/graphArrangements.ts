/*
 * Turns a chosen layout into either fixed positions or the settings of a force simulation, and
 * supplies the texts that go with each choice. buildLayoutOptions is the branching point: the
 * force choice yields a spring scaled by node degree, while the grid and the grouped choices are
 * computed here, on a shared pitch, through inRows. Those computed places follow from the nodes
 * and degrees alone, so the same input gives the same drawing. freePositions then reconciles such
 * a layout with saved places, and boundsOf measures the extent it needs for that.
 */
import { inNameOrder } from '../../common/collator';
import { counted } from '../../common/counted';
import { groupBy } from '../../common/groupBy';

/** Positions are saved under these ids. */
export const GRAPH_LAYOUTS = ['force', 'grouped', 'grouped-az', 'grid'] as const;
/**
 * Derived from the list, so a new id there won't compile until LAYOUT_LABELS and LAYOUT_HINTS have
 * an entry for it.
 */
export type GraphLayoutId = (typeof GRAPH_LAYOUTS)[number];
export const DEFAULT_GRAPH_LAYOUT: GraphLayoutId = 'force';

export const LAYOUT_LABELS: Record<GraphLayoutId, string> = {
  force: 'Force-directed — clusters by relationship',
  grouped: 'Grouped — one block per kind, busiest first',
  'grouped-az': 'Grouped A–Z — one block per kind, alphabetical inside',
  grid: 'Grid — alphabetical',
};

const MOVES_ARE_KEPT = 'Nodes you move are kept; re-run to start over.';

export const LAYOUT_HINTS: Record<GraphLayoutId, string> = {
  force: `Busier nodes push harder, so characters that share relationships settle together. ${MOVES_ARE_KEPT}`,
  grouped: `Characters, places, props and arcs each in their own packed block, busiest first. ${MOVES_ARE_KEPT}`,
  'grouped-az': `The same blocks by kind, but alphabetical inside each one — for finding a named prop or place by eye. ${MOVES_ARE_KEPT}`,
  grid: `A plain alphabetical grid, for reading names rather than shape. ${MOVES_ARE_KEPT}`,
};

export function rerunWarning(choice: GraphLayoutId, handPlaced: number): string {
  // The split is on the em dash, so the en dash in "Grouped A–Z" survives and the question reads
  // "Re-run Grouped A–Z?".
  const question = `Re-run ${LAYOUT_LABELS[choice].split('—')[0]?.trim()}?`;
  return handPlaced > 0
    ? `${question} This discards ${counted(handPlaced, 'node')} you placed by hand and cannot be undone.`
    : `${question} The current arrangement will be replaced. No nodes you placed by hand will be lost.`;
}

/** A force layout that is run again starts from random positions, or it would come out the same. */
export type LayoutMode = 'settle' | 'rerun';

/**
 * With the factors below, repulsion runs from 2048 to 5120 and edge length from 32 to 80.
 */
const FORCE_BASE_REPULSION = 2048;
const FORCE_BASE_EDGE_LENGTH = 32;
const REPULSION_MIN_FACTOR = 1;
const REPULSION_MAX_FACTOR = 2.5;
const COMPONENT_SPACING = 96;
/**
 * Besides spacing the rows, this is the cell size by which freePositions decides that two nodes
 * collide, so both must use the same value.
 */
export const NODE_PITCH = 46;
const BLOCK_GUTTER = 140;
const BLOCK_ASPECT = 1.6;
const ROW_WRAP_WIDTH = 1600;
/** The blocks of a small story would stand in one thin row and far apart, their nodes too close for their names. */
const SMALL_STORY = { nodes: 40, rowWrapWidth: 200, gutter: 30 };

/**
 * The square root lifts the middle of the range: with a maximum of 16, a node of degree 4 gets a
 * share of 0.5 and a factor of 1.75. A zero or non-finite count on either side gives the minimum,
 * which also avoids dividing by zero.
 */
function bandFactor(degree: number, maxDegree: number): number {
  if (![degree, maxDegree].every((count) => Number.isFinite(count) && count > 0)) return REPULSION_MIN_FACTOR;
  const share = Math.min(1, Math.sqrt(degree / maxDegree));
  return REPULSION_MIN_FACTOR + share * (REPULSION_MAX_FACTOR - REPULSION_MIN_FACTOR);
}

export type DegreeSpring = ReturnType<typeof degreeSpring>;

export function degreeSpring(degrees: readonly number[], mode: LayoutMode = 'settle') {
  // Non-finite degrees are dropped first, since one NaN would spread through Math.max; an empty
  // list gives 0.
  const maxDegree = degrees.filter(Number.isFinite).reduce((most, degree) => Math.max(most, degree), 0);
  return {
    maxDegree,
    nodeRepulsion: (degree: number): number => FORCE_BASE_REPULSION * bandFactor(degree, maxDegree),
    // The busier end sets the length, so that a hub keeps room from each of its many neighbours.
    idealEdgeLength: (degree: number, otherDegree: number): number =>
      FORCE_BASE_EDGE_LENGTH * bandFactor(Math.max(degree, otherDegree), maxDegree),
    componentSpacing: COMPONENT_SPACING,
    gravity: 1,
    numIter: 1000,
    randomize: mode === 'rerun',
  };
}

/** In the units of the drawing at zoom 1. */
export interface Point {
  x: number;
  y: number;
}
export type Positions = Map<string, Point>;

interface NodeToArrange {
  id: string;
  type: string;
  label: string;
}

const byLabel = (node: NodeToArrange, otherNode: NodeToArrange): number =>
  inNameOrder(node.label, otherNode.label) || inNameOrder(node.id, otherNode.id);

/**
 * Fills row by row: with 4 columns and a pitch of 46, index 5 lands at (46, 46) from the origin.
 * Any non-empty list needs at least one column.
 */
export const inRows = (ids: readonly string[], columns: number, pitch: number, origin: Point = { x: 0, y: 0 }) =>
  ids.map((id, at): [string, Point] => [
    id,
    { x: origin.x + (at % columns) * pitch, y: origin.y + Math.floor(at / columns) * pitch },
  ]);

/** One packed block for each type, the largest first. */
export function groupedPositions(
  nodes: readonly NodeToArrange[],
  degreeOf: ReadonlyMap<string, number>,
  order: 'degree' | 'alpha' = 'degree',
): Positions {
  const byDegree = (node: NodeToArrange, otherNode: NodeToArrange): number =>
    (degreeOf.get(otherNode.id) ?? 0) - (degreeOf.get(node.id) ?? 0) || inNameOrder(node.id, otherNode.id);
  const blocks = [...groupBy(nodes, ({ type }) => type)].sort(
    ([oneType, one], [otherType, other]) => other.length - one.length || inNameOrder(oneType, otherType),
  );
  const positions: Positions = new Map();
  // A story of exactly 40 nodes still counts as small.
  const { rowWrapWidth, gutter } =
    nodes.length > SMALL_STORY.nodes ? { rowWrapWidth: ROW_WRAP_WIDTH, gutter: BLOCK_GUTTER } : SMALL_STORY;
  let [x, y, rowHeight] = [0, 0, 0];
  for (const [, members] of blocks) {
    const ids = members.sort(order === 'alpha' ? byLabel : byDegree).map(({ id }) => id);
    // Aims at blocks wider than they are tall: 10 nodes give the root of 16, so 4 columns and 3
    // rows.
    const columns = Math.ceil(Math.sqrt(ids.length * BLOCK_ASPECT));
    for (const [id, point] of inRows(ids, columns, NODE_PITCH, { x, y })) positions.set(id, point);
    // A single node is given 2 columns but fills one, hence the minimum.
    x += Math.min(ids.length, columns) * NODE_PITCH + gutter;
    rowHeight = Math.max(rowHeight, Math.ceil(ids.length / columns) * NODE_PITCH);
    // Checked after a block is placed, so a block may reach past the wrap width but is never
    // split. In a small story, 10 nodes advance x by 4 * 46 + 30 = 214, past 200, and the next
    // block starts a new row.
    if (x > rowWrapWidth) [x, y, rowHeight] = [0, y + rowHeight + gutter, 0];
  }
  return positions;
}

function gridPositions(nodes: readonly NodeToArrange[]): Positions {
  const ids = nodes.toSorted(byLabel).map(({ id }) => id);
  return new Map(inRows(ids, Math.ceil(Math.sqrt(ids.length)), NODE_PITCH));
}

/** The places themselves, or the forces that will find them. */
export type LayoutOptions = { positions: Positions } | { spring: DegreeSpring; degreeOf: ReadonlyMap<string, number> };

export function buildLayoutOptions(
  choice: GraphLayoutId,
  nodes: readonly NodeToArrange[],
  degreeOf: ReadonlyMap<string, number>,
  mode: LayoutMode,
): LayoutOptions {
  // The mode matters to this branch alone; the other layouts have no randomness to restart.
  if (choice === 'force') return { spring: degreeSpring([...degreeOf.values()], mode), degreeOf };
  if (choice === 'grid') return { positions: gridPositions(nodes) };
  return { positions: groupedPositions(nodes, degreeOf, choice === 'grouped-az' ? 'alpha' : 'degree') };
}

/**
 * The places of the nodes that have no saved one. A newcomer's place in a block is mostly held by the node that had it
 * before, which would hide it: it then stands in a row below the drawing.
 */
export function freePositions(layout: Positions, saved: Positions): Positions {
  // Rounds to the nearest cell, so a saved node dragged slightly off its place still occupies it:
  // x = 60 falls in column 1, as 46 does.
  const cellOf = ({ x, y }: Point): string => `${Math.round(x / NODE_PITCH)} ${Math.round(y / NODE_PITCH)}`;
  const takenCells = new Set([...saved.values()].map(cellOf));
  const fresh = [...layout].filter(([id]) => !saved.has(id));
  const displaced = fresh.filter(([, point]) => takenCells.has(cellOf(point))).map(([id]) => id);
  const { left, right, bottom } = boundsOf([...saved.values(), ...layout.values()]);
  // Makes the row as wide as the drawing: a span of 138 holds 4 nodes. With no points at all the
  // span is -Infinity, but then there is nothing to place either.
  const columns = Math.floor((right - left) / NODE_PITCH) + 1;
  // Displaced ids occur in both lists, and the Map keeps the later entry, so the order of the two
  // spreads matters.
  return new Map([...fresh, ...inRows(displaced, columns, NODE_PITCH, { x: left, y: bottom + NODE_PITCH })]);
}

/**
 * Without points the result stays inverted, with left at Infinity and right at -Infinity, so
 * callers that need a real extent must pass at least one.
 */
export function boundsOf(points: Iterable<Point>) {
  const bounds = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
  for (const { x, y } of points) {
    bounds.left = Math.min(bounds.left, x);
    bounds.right = Math.max(bounds.right, x);
    bounds.top = Math.min(bounds.top, y);
    bounds.bottom = Math.max(bounds.bottom, y);
  }
  return bounds;
}
