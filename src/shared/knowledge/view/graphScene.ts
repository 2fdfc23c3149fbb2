import { groupBy } from '../../common/groupBy';
import type { GraphNodeType } from '../../types/knowledge/graphView';
import { WEIGHT_SIZE_MAX_FACTOR, type WeightReading, weightSizeFactor } from '../characterWeight';
import type { Point, Positions } from './graphArrangements';
import type { GraphElements, GraphViewEdge, GraphViewNode, Highlight } from './graphElements';

const NODE_BASE_PX = 22;
const NODE_SMALL_PX = 14;
const NODE_PROP_PX = 16;
const NODE_PICK_PX = 34;
const NODE_MAX_SCREEN_PX = 28;

function nodeBasePx(type: GraphNodeType): number {
  if (type === 'SubLocation' || type === 'EscalationPoint') return NODE_SMALL_PX;
  return type === 'Prop' ? NODE_PROP_PX : NODE_BASE_PX;
}

interface Marked {
  highlighted: boolean;
  faded: boolean;
}

export interface SceneNode extends Marked {
  node: GraphViewNode;
  label: string;
  /** The very point that the positions hold: a drag moves it, for this scene and the next. */
  at: Point;
  /** Its width at zoom 1. */
  sizePx: number;
  /** It grows no wider. Under a ranking the light ones stop sooner, or a closer view would show all alike. */
  maxPx: number;
  /** The first of two characters who are being connected. */
  picked: boolean;
}

export interface SceneEdge extends Marked {
  edge: GraphViewEdge;
  from: SceneNode;
  to: SceneNode;
  /** How many steps it bows out of the straight line, so that each of several between one pair can be clicked. */
  bow: number;
}

/** All that is drawn, with its place and its marks; what is in focus comes last, and so lies on top. */
export interface GraphScene {
  nodes: SceneNode[];
  edges: SceneEdge[];
}

export interface SceneMarks {
  highlight: Highlight | null;
  pickedId: string | null;
  readings: ReadonlyMap<string, WeightReading>;
  /** What the reader calls characters whose name comes later, by that name. */
  knownNames?: ReadonlyMap<string, string> | undefined;
}

const prominence = ({ highlighted, faded, picked }: SceneNode): number => Number(highlighted || picked) - Number(faded);

export function buildScene(elements: GraphElements, positions: Positions, marks: SceneMarks): GraphScene {
  const { highlight, pickedId, readings, knownNames } = marks;
  const marked = (id: string): Marked => ({
    highlighted: highlight?.highlighted.has(id) ?? false,
    faded: highlight !== null && !highlight.lit.has(id),
  });
  const isRanked = [...readings.values()].some(({ basis }) => basis !== 'uniform');
  const nodes = new Map<string, SceneNode>();
  for (const node of elements.nodes) {
    const at = positions.get(node.id);
    const picked = node.id === pickedId;
    const factor = weightSizeFactor(readings.get(node.id)?.score ?? null);
    const sizePx = picked ? NODE_PICK_PX : nodeBasePx(node.type) * factor;
    const maxPx = NODE_MAX_SCREEN_PX * (isRanked && !picked ? factor / WEIGHT_SIZE_MAX_FACTOR : 1);
    const label = (node.type === 'Character' && knownNames?.get(node.label)) || node.label;
    if (at) nodes.set(node.id, { node, label, at, sizePx, maxPx, picked, ...marked(node.id) });
  }

  const edges: SceneEdge[] = [];
  const pairOf = ({ source, target }: GraphViewEdge) =>
    source < target ? `${source}\n${target}` : `${target}\n${source}`;
  for (const between of groupBy(elements.edges, pairOf).values()) {
    for (const [place, edge] of between.entries()) {
      const [from, to] = [nodes.get(edge.source), nodes.get(edge.target)];
      // An edge that runs the other way has its left on the other side.
      const aside = (place - (between.length - 1) / 2) * (edge.source < edge.target ? 1 : -1);
      if (from && to) edges.push({ edge, from, to, bow: from === to ? place : aside, ...marked(edge.id) });
    }
  }
  return { nodes: [...nodes.values()].sort((one, other) => prominence(one) - prominence(other)), edges };
}
