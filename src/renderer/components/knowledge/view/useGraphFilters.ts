import { useMemo, useState } from 'react';
import type { GraphElements } from '../../../../shared/knowledge/view/graphElements';
import { filterElements, type KindFilter, unconnectedCount } from '../../../../shared/knowledge/view/graphFilters';
import { DEFAULT_NODE_CONNECTION_VIEW } from '../../../../shared/knowledge/view/graphStructure';
import { isNarrowed } from '../../../../shared/records/variantGroups';
import { useRealityStore } from '../../../stores/realityStore';
import { useGraphCutoff } from './useGraphCutoff';
import type { GraphData } from './useGraphData';

/** The author's filters, and the elements that they let through. None of them moves a node or the view. */
export function useGraphFilters({ graph, edges, rollUp }: GraphData, elements: GraphElements) {
  const [kinds, setKinds] = useState<KindFilter>(null);
  const [connection, setConnection] = useState(DEFAULT_NODE_CONNECTION_VIEW);
  const [onDemand, setOnDemand] = useState(true);
  const reality = useRealityStore(({ selection }) => selection);
  const cutoff = useGraphCutoff(graph);
  const unmet = cutoff.view?.hidden;

  const passing = useMemo(
    () => filterElements({ nodes: elements.nodes, edges }, { kinds, connection, rollUp, reality, unmet: unmet ?? [] }),
    [elements, edges, kinds, connection, rollUp, reality, unmet],
  );
  /** The story as of the chapter and in the chosen realities, whatever else is filtered: the footer speaks of it. */
  const inLens = useMemo(
    () => filterElements(elements, { kinds: null, connection: 'all', rollUp, reality, unmet: unmet ?? [] }),
    [elements, rollUp, reality, unmet],
  );
  const unconnected = useMemo(() => unconnectedCount(elements, kinds), [elements, kinds]);
  const isRealityChosen = [...rollUp.figures, ...rollUp.places].some((group) => isNarrowed(group, reality));

  return {
    kinds,
    setKinds,
    connection,
    setConnection,
    onDemand,
    setOnDemand,
    cutoff,
    isRealityChosen,
    passing,
    inLens,
    unconnected,
  };
}
