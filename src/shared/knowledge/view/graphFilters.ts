import { counted } from '../../common/counted';
import { isHiddenInReality } from '../../records/variantGroups';
import type { EdgeKind, EdgeKindTally } from '../../types/knowledge/graphView';
import type { VariantRollUp } from '../../types/records/variants';
import { degreesOf, type GraphElements, type GraphSelection, type GraphViewEdge, touches } from './graphElements';
import { isHiddenByConnection, type NodeConnectionView } from './graphStructure';

/** Null lets every kind through. */
export type KindFilter = readonly EdgeKind[] | null;

export const edgesOfKinds = (edges: readonly GraphViewEdge[], kinds: KindFilter): readonly GraphViewEdge[] =>
  kinds ? edges.filter(({ kind }) => kinds.includes(kind)) : edges;

export interface GraphFilters {
  kinds: KindFilter;
  connection: NodeConnectionView;
  rollUp: Pick<VariantRollUp, 'figures' | 'places'>;
  /** The chosen variant, by the key of its group. */
  reality: Readonly<Record<string, string>>;
  /** The ids of what the reader hasn't met at the cut-off. */
  unmet: readonly string[];
}

/** What every filter lets through; each judges by itself, so none can undo another. An edge needs both its ends. */
export function filterElements({ nodes, edges }: GraphElements, filters: GraphFilters): GraphElements {
  const { kinds, connection, rollUp, reality } = filters;
  const unmet = new Set(filters.unmet);
  const live = edgesOfKinds(edges, kinds);
  const liveEdges = degreesOf(nodes, live);
  const visibleNodes = nodes.filter(
    ({ id, name, type }) =>
      !unmet.has(id) &&
      !isHiddenByConnection(liveEdges.get(id) ?? 0, connection) &&
      !isHiddenInReality(name, type === 'Location' ? rollUp.places : rollUp.figures, reality),
  );
  const shownIds = new Set(visibleNodes.map(({ id }) => id));
  return {
    nodes: visibleNodes,
    edges: live.filter(({ id, source, target }) => !unmet.has(id) && shownIds.has(source) && shownIds.has(target)),
  };
}

/** While edges are drawn on demand: those of the selected node, and all once an edge is selected. */
export const isDemanded = (edge: GraphViewEdge, selection: GraphSelection): boolean =>
  selection !== null && (selection.kind === 'edge' || touches(edge, selection.id));

export const unconnectedCount = ({ nodes, edges }: GraphElements, kinds: KindFilter): number =>
  [...degreesOf(nodes, edgesOfKinds(edges, kinds)).values()].filter((degree) => degree === 0).length;

function whyEmpty({ store, rows, dangling, sourceType, targetType }: EdgeKindTally): string {
  if (rows === 0) return `nothing has been written to ${store} yet`;
  const fate =
    dangling > 0
      ? `all ${dangling} reference a ${sourceType}/${targetType} this graph does not draw`
      : 'none of them produced a drawable edge';
  return `${store} holds ${counted(rows, 'row')}, but ${fate}`;
}

/** Why the chosen kinds draw no edge at all; nothing as soon as one of them does. */
export function emptyFeedReport(tally: readonly EdgeKindTally[], kinds: KindFilter) {
  const chosenTallies = tally.filter(({ id }) => kinds?.includes(id) ?? true);
  return chosenTallies.some(({ drawn }) => drawn > 0)
    ? []
    : chosenTallies.map((kind) => ({ label: kind.label, reason: whyEmpty(kind) }));
}
