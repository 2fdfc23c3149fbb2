import { edgeId, splitNodeId } from '../../../src/shared/knowledge/graphIds';
import type {
  EdgeKind,
  GraphNodeType,
  WholeGraphEdge,
  WholeGraphNode,
} from '../../../src/shared/types/knowledge/graphView';

export function node(id: string, more: Partial<WholeGraphNode> = {}): WholeGraphNode {
  const { type, key } = splitNodeId(id);
  return { id, label: key, type: type as GraphNodeType, metadata: {}, ...more };
}

export function edge(
  source: string,
  target: string,
  relType = 'KNOWS',
  kind: EdgeKind = 'CHARACTER_REL',
): WholeGraphEdge {
  return { id: edgeId(relType, source, target), source, target, relType, kind, metadata: {} };
}
