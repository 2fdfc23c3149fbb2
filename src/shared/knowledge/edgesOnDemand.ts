import { counted } from '../common/counted';
import type { EdgeKind, WholeGraphEdge } from '../types/knowledge/graphView';

/** Says that there are relationships to see, while the graph shows them only for what is selected. */
export function edgesOnDemandNotice({
  enabled,
  hasSelection,
  kindFilter,
  edges,
}: {
  enabled: boolean;
  hasSelection: boolean;
  /** Null where every kind is shown. */
  kindFilter: readonly EdgeKind[] | null;
  edges: readonly Pick<WholeGraphEdge, 'kind'>[];
}): string | null {
  if (!enabled || hasSelection) return null;
  const eligible = edges.filter(({ kind }) => kindFilter?.includes(kind) ?? true).length;
  return eligible === 0 ? null : `${counted(eligible, 'relationship')} on demand — click a node to see its own`;
}
