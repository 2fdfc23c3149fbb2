import type { StructuralAudit } from '../../types/audits/audit';
import type { GraphMetadata, WholeGraph, WholeGraphEdge, WholeGraphNode } from '../../types/knowledge/graphView';

export const VARIANT_GLYPH = '◆';

export interface GraphViewNode extends WholeGraphNode {
  /** As the bible has it. The `label` is for drawing only: that of a variant carries a glyph. */
  name: string;
  /** The audit found it to be an orphan. */
  flagged: boolean;
  isRealityVariant: boolean;
}

export type GraphViewEdge = WholeGraphEdge;

export interface GraphElements {
  nodes: readonly GraphViewNode[];
  edges: readonly GraphViewEdge[];
}

export const flaggedNodeIds = ({ findings }: StructuralAudit): Set<string> =>
  new Set(findings.flatMap(({ kind, nodeId }) => (kind === 'orphan' && nodeId ? [nodeId] : [])));

export const buildElements = (
  { nodes, edges }: Pick<WholeGraph, 'nodes' | 'edges'>,
  flaggedIds: ReadonlySet<string>,
): GraphElements => ({
  nodes: nodes.map((node) => ({
    ...node,
    name: node.label,
    label: node.variant ? `${node.label} ${VARIANT_GLYPH}` : node.label,
    flagged: flaggedIds.has(node.id),
    isRealityVariant: node.variant !== undefined,
  })),
  edges,
});

export type GraphNodeSummary = Pick<WholeGraphNode, 'label' | 'type' | 'metadata' | 'variant'>;

export const toNodeSummary = ({ name, type, metadata, variant }: GraphViewNode): GraphNodeSummary => ({
  label: name,
  type,
  metadata,
  ...(variant && { variant }),
});

export interface EdgeSelection {
  kind: 'edge';
  id: string;
  relType: string;
  metadata: GraphMetadata;
  source: GraphNodeSummary;
  target: GraphNodeSummary;
}

export type GraphSelection = { kind: 'node'; id: string; node: GraphNodeSummary } | EdgeSelection | null;

export const touches = ({ source, target }: Pick<WholeGraphEdge, 'source' | 'target'>, nodeId: string): boolean =>
  source === nodeId || target === nodeId;

/** How many edges touch each node, in the order of the nodes. */
export function degreesOf(
  nodes: readonly { id: string }[],
  edges: readonly Pick<WholeGraphEdge, 'source' | 'target'>[],
): Map<string, number> {
  const degrees = new Map(nodes.map(({ id }) => [id, 0]));
  for (const { source, target } of edges) {
    if (!degrees.has(source) || !degrees.has(target)) continue;
    for (const end of [source, target]) degrees.set(end, (degrees.get(end) ?? 0) + 1);
  }
  return degrees;
}

/** What a selection makes stand out, by ids. All that isn't `lit` is faded. */
export interface Highlight {
  highlighted: ReadonlySet<string>;
  lit: ReadonlySet<string>;
}

export function highlightNode(edges: readonly GraphViewEdge[], nodeId: string): Highlight {
  const idsAround = edges
    .filter((edge) => touches(edge, nodeId))
    .flatMap(({ id, source, target }) => [id, source, target]);
  return { highlighted: new Set([nodeId]), lit: new Set([nodeId, ...idsAround]) };
}

/** It follows from the selection alone, so nothing of an earlier one stays marked. */
export function highlightOf(edges: readonly GraphViewEdge[], selection: GraphSelection): Highlight | null {
  if (selection?.kind === 'node') return highlightNode(edges, selection.id);
  const edge = selection && edges.find(({ id }) => id === selection.id);
  if (!edge) return null;
  const ids = new Set([edge.id, edge.source, edge.target]);
  return { highlighted: ids, lit: ids };
}
