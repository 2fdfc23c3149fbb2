import { useMemo, useState } from 'react';
import {
  type GraphSelection,
  type GraphViewEdge,
  type GraphViewNode,
  toNodeSummary,
} from '../../../../shared/knowledge/view/graphElements';

export function useGraphSelection(nodes: readonly GraphViewNode[]) {
  const nodeById = useMemo(() => new Map(nodes.map((node) => [node.id, node])), [nodes]);
  const [selection, setSelection] = useState<GraphSelection>(null);
  /** The node chosen last, which Fit goes by: selecting one of its edges leaves it. */
  const [selectedNodeId, setSelectedNodeId] = useState<string | null>(null);

  return {
    nodeById,
    selection,
    selectedNodeId,
    selectNode(node: GraphViewNode): void {
      setSelection({ kind: 'node', id: node.id, node: toNodeSummary(node) });
      setSelectedNodeId(node.id);
    },
    selectEdge({ id, relType, metadata, source, target }: GraphViewEdge): void {
      const [from, to] = [nodeById.get(source), nodeById.get(target)];
      if (!from || !to) return;
      setSelection({ kind: 'edge', id, relType, metadata, source: toNodeSummary(from), target: toNodeSummary(to) });
    },
    clearSelection(): void {
      setSelection(null);
      setSelectedNodeId(null);
    },
  };
}
