import { useMemo, useState } from 'react';
import type { GraphElements } from '../../../../shared/knowledge/view/graphElements';
import { filterElements, type KindFilter, unconnectedCount } from '../../../../shared/knowledge/view/graphFilters';
import { DEFAULT_NODE_CONNECTION_VIEW } from '../../../../shared/knowledge/view/graphStructure';
import { useRealityStore } from '../../../stores/realityStore';
import { useGraphCutoff } from './useGraphCutoff';
import type { GraphData } from './useGraphData';

export type GraphFilterState = ReturnType<typeof useGraphFilters>;

/** The author's filters, and the elements that they let through. None of them moves a node or the view. */
export function useGraphFilters({ graph, edges, rollUp }: GraphData, loaded: GraphElements) {
  const [kinds, setKinds] = useState<KindFilter>(null);
  const [connection, setConnection] = useState(DEFAULT_NODE_CONNECTION_VIEW);
  const [onDemand, setOnDemand] = useState(true);
  const reality = useRealityStore(({ selection }) => selection);
  const cutoff = useGraphCutoff(graph);
  const unmet = cutoff.view?.hidden;

  const passing = useMemo(
    () => filterElements({ nodes: loaded.nodes, edges }, { kinds, connection, rollUp, reality, unmet: unmet ?? [] }),
    [loaded, edges, kinds, connection, rollUp, reality, unmet],
  );
  const unconnected = useMemo(() => unconnectedCount(loaded, kinds), [loaded, kinds]);
  const isRealityChosen = [...rollUp.figures, ...rollUp.places].some(({ key }) => Object.hasOwn(reality, key));

  return {
    ...{ kinds, setKinds, connection, setConnection, onDemand, setOnDemand },
    ...{ cutoff, isRealityChosen, passing, unconnected },
  };
}
