import { useCallback, useMemo, useRef, useState } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import { type WeightBasis, weighCharacters } from '../../../../shared/knowledge/characterWeight';
import {
  buildElements,
  flaggedNodeIds,
  type GraphViewNode,
  highlightNode,
  highlightOf,
} from '../../../../shared/knowledge/view/graphElements';
import { isDemanded } from '../../../../shared/knowledge/view/graphFilters';
import { buildScene } from '../../../../shared/knowledge/view/graphScene';
import { say } from '../../shared/status/say';
import type { HoveredNode } from '../canvas/GraphCanvas';
import { useGraphCanvas } from '../canvas/useGraphCanvas';
import { type CommitPositions, usePlacement } from '../canvas/usePlacement';
import type { GraphData, GraphSource } from './useGraphData';
import { useGraphFilters } from './useGraphFilters';
import { useGraphSelection } from './useGraphSelection';
import { useTieEditing } from './useTieEditing';

export type GraphViewState = ReturnType<typeof useGraphView>;

/** Joins what was read, the filters, the selection and connect mode into the scene on the canvas. */
export function useGraphView(data: GraphData, source: GraphSource) {
  const { graph, edges, audit, arrangement } = data;
  const container = useRef<HTMLDivElement>(null);
  const [notice, setNotice] = useState<string | null>(null);
  const [hovered, setHovered] = useState<HoveredNode | null>(null);
  const [basis, setBasis] = useState<WeightBasis>('uniform');

  const elements = useMemo(() => buildElements(graph, flaggedNodeIds(audit)), [graph, audit]);
  const readings = useMemo(() => weighCharacters(graph.nodes, basis), [graph, basis]);
  const filters = useGraphFilters(data, elements);
  const { nodeById, selection, selectedNodeId, selectNode, selectEdge, clearSelection } = useGraphSelection(
    elements.nodes,
  );
  const ties = useTieEditing({ editEdges: source.editEdges, setNotice, clearSelection });

  const commit: CommitPositions = (layout, placed, placedBy) => {
    taleweft.graphView.saveNodePositions(layout, placed, placedBy).catch((problem) => {
      // What a layout placed, it places again at the next visit.
      if (placedBy === 'hand') setNotice(`This position could not be saved: ${unwrapIpcMessage(problem)}`);
    });
  };
  const positions = usePlacement(graph, arrangement, commit);

  const { passing, onDemand } = filters;
  const { knownNames } = filters.cutoff;
  const { justStored } = ties;
  const pickedId = ties.first?.id ?? null;
  const scene = useMemo(() => {
    const demanded = passing.edges.filter((edge) => !onDemand || isDemanded(edge, selection));
    const drawnEdges = [...new Set([...demanded, ...edges.filter(({ id }) => justStored.includes(id))])];
    const marks = { highlight: highlightOf(drawnEdges, selection), pickedId, readings, knownNames };
    return buildScene({ nodes: passing.nodes, edges: drawnEdges }, positions ?? new Map(), marks);
  }, [passing, onDemand, edges, justStored, positions, selection, pickedId, readings, knownNames]);

  /** In words. As of a chapter that doesn't know it yet, the name says so. */
  const nameOf = useCallback(
    ({ type, label, name }: GraphViewNode): string => {
      const knownName = type === 'Character' && knownNames?.get(label);
      return knownName ? `${knownName} (later: ${name})` : name;
    },
    [knownNames],
  );

  const tapNode = ties.connecting ? ties.pick : selectNode;
  const { canvas, crowded } = useGraphCanvas(container, {
    scene,
    positions,
    canDrag: !ties.connecting,
    viewKey: source.viewKey,
    onNodeTap: tapNode,
    onEdgeTap: selectEdge,
    onBackgroundTap() {
      clearSelection();
      if (ties.connecting) ties.cancelPick();
    },
    onHover: setHovered,
    onDrop: (position) => commit(arrangement.id, [position], 'hand'),
  });

  function goTo(nodeId: string, act: (node: GraphViewNode) => void): void {
    const [node, at] = [nodeById.get(nodeId), positions?.get(nodeId)];
    if (node) {
      act(node);
      say(`Selected: ${nameOf(node)}.`);
    }
    if (at) canvas.current?.centreOn(at);
  }

  function fit(): void {
    const focusId = selectedNodeId ?? pickedId;
    const near = focusId === null ? null : highlightNode(passing.edges, focusId).lit;
    const inFocus = scene.nodes.filter(({ node }) => near?.has(node.id));
    const points = (inFocus.length > 0 ? inFocus : scene.nodes).map(({ at }) => at);
    if (points.length > 0) canvas.current?.fit(points);
    else setNotice('Nothing is drawn to fit — every element is filtered out.');
  }

  async function reload(): Promise<void> {
    if (!(await source.reload())) return;
    clearSelection();
    ties.startOver();
  }

  return {
    data,
    container,
    notice,
    setNotice,
    hovered,
    crowded,
    isPlacing: positions === null,
    basis,
    setBasis,
    readings,
    filters,
    ties,
    nodeById,
    nameOf,
    selection,
    selectEdge,
    fit,
    reload,
    focusNode: (nodeId: string) => goTo(nodeId, selectNode),
    /** What a click on the node does, for the keyboard. */
    findNode: (nodeId: string) => goTo(nodeId, tapNode),
    zoomBy: (factor: number) => canvas.current?.zoomBy(factor),
  };
}
