/*
 * Puts the graph into words beneath the canvas: a hint line with a colour legend, and sentences
 * with figures about what is drawn. Both components only read the view state they are given and
 * change nothing in it. Both take their edges from spokenOf, so the notice about edges and the
 * structure sentence speak of the same set.
 */
import { type ReactNode, useMemo } from 'react';
import { weightCoverage, weightCoverageSentence } from '../../../../shared/knowledge/characterWeight';
import { edgesOnDemandNotice } from '../../../../shared/knowledge/edgesOnDemand';
import {
  connectionViewSentence,
  structureReport,
  structureSentence,
  TYPE_PLURALS,
} from '../../../../shared/knowledge/view/graphStructure';
import type { GraphNodeType } from '../../../../shared/types/knowledge/graphView';
import { useCanvasPalette } from '../../../canvasPalette';
import { NODE_FILLS } from '../canvas/graphStyle';
import type { GraphViewState } from './useGraphView';

// Of the kinds of ties both speak as a whole, but never of nodes that the connections have taken off the screen.
const spokenOf = ({ filters }: GraphViewState) => (filters.connection === 'all' ? filters.inLens : filters.passing);

/** What the colours mean, and what can be done with the picture. `children` say more of it. */
export function GraphFooter({ view, children }: { view: GraphViewState; children: ReactNode }) {
  const { filters, selection, crowded } = view;
  const { graph } = view.data;
  const palette = useCanvasPalette();
  // Types come from the whole graph, not from the filtered nodes, so a legend entry stays even
  // while a filter hides all nodes of its type.
  const types = useMemo(() => new Set(graph.nodes.map(({ type }) => type)), [graph]);
  const onDemand = edgesOnDemandNotice({
    enabled: filters.onDemand,
    hasSelection: selection !== null,
    kindFilter: filters.kinds,
    edges: spokenOf(view).edges,
  });

  // Either message may be falsy and is then dropped; the pan and zoom hint appears only when
  // neither is left. The legend follows the key order of NODE_FILLS, not the order of the nodes.
  return (
    <footer className="space-y-0.5 border-t border-border px-5 py-1.5 text-xs text-muted @lg:px-8">
      <div className="flex flex-wrap items-center justify-between gap-x-6">
        <p className="text-sm text-text">
          {[onDemand, crowded && 'Names hidden — zoom in to read them'].filter(Boolean).join(' · ') ||
            'Drag to pan · scroll to zoom'}
        </p>
        <ul aria-label="Legend" className="flex flex-wrap gap-x-3">
          {(Object.keys(NODE_FILLS) as GraphNodeType[])
            .filter((type) => types.has(type))
            .map((type) => (
              <li key={type} className="flex items-center gap-1.5">
                <span
                  style={{ background: palette[NODE_FILLS[type]] }}
                  className="size-2.5 rounded-full forced-color-adjust-none"
                />
                {TYPE_PLURALS[type]}
              </li>
            ))}
        </ul>
      </div>
      {children}
    </footer>
  );
}

/** What the picture shows and leaves out, in figures. */
export function GraphFigures({ view }: { view: GraphViewState }) {
  const { basis, filters } = view;
  const { nodes, edges } = spokenOf(view);
  // spokenOf hands back an existing object instead of building a new one, so these memos run again
  // only when the view's own arrays (or the basis) change.
  const structure = useMemo(() => structureSentence(structureReport(nodes, edges)), [nodes, edges]);
  const weights = useMemo(() => weightCoverageSentence(weightCoverage(nodes, basis), basis), [nodes, basis]);
  // The total here is the whole graph, unlike the filtered nodes counted above.
  const connection = connectionViewSentence(filters.connection, view.data.graph.nodes.length, filters.unconnected);
  return (
    <>
      {connection && <p className="text-text">{connection}</p>}
      <p>{structure}</p>
      <p>{weights}</p>
    </>
  );
}
