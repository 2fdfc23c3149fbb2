import { edgeId } from '../../../shared/knowledge/graphIds';
import {
  EDGE_KINDS,
  type EdgeKind,
  type EdgeKindTally,
  type GraphMetadata,
  type WholeGraph,
  type WholeGraphEdge,
  type WholeGraphNode,
} from '../../../shared/types/knowledge/graphView';

/** The graph as far as it is drawn. Of several nodes or edges with one id the first is kept. */
export interface Drawing {
  nodes: Map<string, WholeGraphNode>;
  edges: Map<string, WholeGraphEdge>;
  kinds: Record<EdgeKind, EdgeKindTally>;
}

const newKindTally = (): Drawing['kinds'] =>
  Object.fromEntries(
    EDGE_KINDS.map((kind) => [kind.id, { ...kind, rows: 0, drawn: 0, dangling: 0, deduped: 0 }]),
  ) as Drawing['kinds'];

export const newDrawing = (): Drawing => ({ nodes: new Map(), edges: new Map(), kinds: newKindTally() });

export function addNode({ nodes }: Drawing, node: WholeGraphNode): void {
  if (!nodes.has(node.id)) nodes.set(node.id, node);
}

interface EdgeDetails {
  relType?: string;
  metadata?: GraphMetadata;
  /** How many rows the edge stands for. */
  rows?: number;
}

export function addEdge(
  { edges, kinds }: Drawing,
  kind: EdgeKind,
  source: string,
  target: string,
  { relType = kind, metadata = {}, rows = 1 }: EdgeDetails = {},
): void {
  kinds[kind].rows += rows;
  // Two people, or two places, can have several of these between them.
  const word = kind === 'CHARACTER_REL' || kind === 'PLACE_RELATION' ? relType : kind;
  const id = edgeId(word, source, target);
  if (!edges.has(id)) edges.set(id, { id, source, target, relType, kind, metadata });
}

/** Parts the edges between nodes from those that lead nowhere, and tells what became of the rows of each kind. */
export function finishDrawing({ nodes, edges, kinds }: Drawing): WholeGraph {
  const drawnEdges: WholeGraphEdge[] = [];
  const danglingEdges: WholeGraphEdge[] = [];
  for (const edge of edges.values()) {
    const isDrawn = nodes.has(edge.source) && nodes.has(edge.target);
    (isDrawn ? drawnEdges : danglingEdges).push(edge);
    kinds[edge.kind][isDrawn ? 'drawn' : 'dangling'] += 1;
  }
  const tallies = Object.values(kinds);
  for (const tally of tallies) tally.deduped = tally.rows - tally.drawn - tally.dangling;
  return { nodes: [...nodes.values()], edges: drawnEdges, danglingEdges, kinds: tallies };
}

const isFilled = (value: unknown): boolean => {
  if (typeof value === 'string') return value.trim() !== '';
  return Array.isArray(value) ? value.length > 0 : value !== null && value !== undefined;
};

/** What a record says under these names, in their order and without what is empty. */
export const pickProps = <Stored>(record: Stored, keys: readonly (keyof Stored & string)[]): GraphMetadata =>
  Object.fromEntries(keys.filter((key) => isFilled(record[key])).map((key) => [key, record[key]])) as GraphMetadata;
