import { useEffect, useEffectEvent, useState } from 'react';
import type { Steps } from '../../../../shared/common/steps';
import {
  buildLayoutOptions,
  freePositions,
  type GraphLayoutId,
  type LayoutMode,
  type Positions,
} from '../../../../shared/knowledge/view/graphArrangements';
import { degreesOf } from '../../../../shared/knowledge/view/graphElements';
import type { GraphLayout, NodePosition, PlacedBy, WholeGraph } from '../../../../shared/types/knowledge/graphView';
import { forceLayout } from './forceLayout';

/** One value, so that no arrangement is ever laid out or saved with the positions of another. */
export interface Arrangement {
  id: GraphLayoutId;
  saved: GraphLayout;
  mode: LayoutMode;
}

export type CommitPositions = (layout: GraphLayoutId, positions: NodePosition[], placedBy: PlacedBy) => void;

type Graph = Pick<WholeGraph, 'nodes' | 'edges'>;

const SLICE_MS = 12;

/** Runs between the page's other work, on messages: timers slow down in a hidden window. Answers how to stop it. */
function runInSlices<Result>(steps: Steps<Result>, onDone: (result: Result) => void): () => void {
  const { port1, port2 } = new MessageChannel();
  function stop(): void {
    port1.onmessage = null;
    port1.close();
  }
  port1.onmessage = () => {
    const deadline = performance.now() + SLICE_MS;
    let step = steps.next();
    while (!step.done && performance.now() < deadline) step = steps.next();
    if (!step.done) return port2.postMessage(null);
    stop();
    onDone(step.value);
  };
  port2.postMessage(null);
  return stop;
}

function* placeUnsaved({ nodes, edges }: Graph, { id, mode }: Arrangement, saved: Positions): Steps<Positions> {
  if (saved.size === nodes.length) return new Map();
  const options = buildLayoutOptions(id, nodes, degreesOf(nodes, edges), mode);
  yield;
  return 'positions' in options ? freePositions(options.positions, saved) : yield* forceLayout(edges, saved, options);
}

/**
 * Where every node stands; null while the layout places those that have no saved position. A layout that another
 * arrangement, a reload or the page's end overtakes is stopped, and saves nothing.
 */
export function usePlacement(graph: Graph, arrangement: Arrangement, onPositionsCommit: CommitPositions) {
  const [placed, setPlaced] = useState<{ arrangement: Arrangement; graph: Graph; positions: Positions } | null>(null);
  const commit = useEffectEvent(onPositionsCommit);

  useEffect(() => {
    const saved: Positions = new Map();
    for (const { id } of graph.nodes) {
      const at = arrangement.saved[id];
      if (at) saved.set(id, { ...at });
    }
    return runInSlices(placeUnsaved(graph, arrangement, saved), (newPositions) => {
      const list = [...newPositions].map(([id, at]) => ({ id, ...at }));
      if (list.length > 0) commit(arrangement.id, list, 'layout');
      setPlaced({ arrangement, graph, positions: new Map([...saved, ...newPositions]) });
    });
  }, [graph, arrangement]);

  return placed?.arrangement === arrangement && placed.graph === graph ? placed.positions : null;
}
