import { useEffect, useEffectEvent, useRef, useState, useTransition } from 'react';
import { DEFAULT_GRAPH_LAYOUT, type GraphLayoutId } from '../../../../shared/knowledge/view/graphArrangements';
import type { GraphViewEdge } from '../../../../shared/knowledge/view/graphElements';
import type { StructuralAudit } from '../../../../shared/types/audits/audit';
import type { WholeGraph } from '../../../../shared/types/knowledge/graphView';
import type { VariantRollUp } from '../../../../shared/types/records/variants';
import { useActionsInTurn } from '../../../hooks/useAction';
import type { Arrangement } from '../canvas/usePlacement';
import { dropGraphView } from '../canvas/viewMemory';

export interface GraphData {
  /** As it was read: the counts and sentences speak of this one. */
  graph: Omit<WholeGraph, 'danglingEdges'>;
  /** With the ties that were stored or removed on the page since. */
  edges: readonly GraphViewEdge[];
  audit: StructuralAudit;
  rollUp: VariantRollUp;
  arrangement: Arrangement;
}

const fetchGraph = (layout: GraphLayoutId) =>
  Promise.all([
    taleweft.graphView.getWholeGraph(),
    taleweft.graphView.getLayout(layout),
    taleweft.graphView.getAudit(),
    taleweft.variants.rollUp(),
  ]);

export type GraphSource = ReturnType<typeof useGraphData>;

/** What the graph page shows, and the steps that replace it. They run in turn, and one that fails changes nothing. */
export function useGraphData(viewKey: string) {
  const [data, setData] = useState<GraphData | null>(null);
  /** A step that had to wait goes by what the one before it left. */
  const inForce = useRef(DEFAULT_GRAPH_LAYOUT);
  const [isShowing, startTransition] = useTransition();
  const { run, busy, failure } = useActionsInTurn((step: () => Promise<unknown>) => step());

  async function load(): Promise<void> {
    const id = inForce.current;
    const [graph, saved, audit, rollUp] = await fetchGraph(id);
    const loaded: GraphData = { graph, edges: graph.edges, audit, rollUp, arrangement: { id, saved, mode: 'settle' } };
    // In slices: the panels of thousands of nodes take too long for one frame.
    startTransition(() => setData(loaded));
  }

  function arrange(arrangement: Arrangement): void {
    dropGraphView(viewKey);
    inForce.current = arrangement.id;
    setData((last) => last && { ...last, arrangement });
  }

  // Nobody pressed anything, so nobody is told that it is done.
  const loadAtFirst = useEffectEvent(() => void run(() => load().then(() => false)));
  useEffect(() => loadAtFirst(), []);

  return {
    data,
    busy: busy || isShowing,
    failure,
    viewKey,
    reload(): Promise<boolean> {
      dropGraphView(viewKey);
      return run(load);
    },
    changeArrangement: (id: GraphLayoutId) =>
      run(async () => {
        if (id !== inForce.current) arrange({ id, saved: await taleweft.graphView.getLayout(id), mode: 'settle' });
      }),
    rerunArrangement: (id: GraphLayoutId) =>
      run(async () => {
        await taleweft.graphView.clearLayout(id);
        arrange({ id, saved: {}, mode: 'rerun' });
      }),
    editEdges: (edit: (edges: readonly GraphViewEdge[]) => GraphViewEdge[]) =>
      setData((last) => last && { ...last, edges: edit(last.edges) }),
  };
}
