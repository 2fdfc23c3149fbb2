import { useMemo } from 'react';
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

/** What the colours mean, and what the picture shows and leaves out. */
export function GraphFooter({ view }: { view: GraphViewState }) {
  const { basis, filters, selection, crowded } = view;
  const { graph } = view.data;
  // Of the kinds of ties it speaks as a whole, but never of nodes that the connections have taken off the screen.
  const { nodes, edges } = filters.connection === 'all' ? filters.inLens : filters.passing;
  const palette = useCanvasPalette();
  const types = useMemo(() => new Set(graph.nodes.map(({ type }) => type)), [graph]);
  const structure = useMemo(() => structureSentence(structureReport(nodes, edges)), [nodes, edges]);
  const weights = useMemo(() => weightCoverageSentence(weightCoverage(nodes, basis), basis), [nodes, basis]);
  const connection = connectionViewSentence(filters.connection, graph.nodes.length, filters.unconnected);
  const onDemand = edgesOnDemandNotice({
    enabled: filters.onDemand,
    hasSelection: selection !== null,
    kindFilter: filters.kinds,
    edges,
  });

  return (
    <footer className="space-y-0.5 border-t border-border px-5 py-2 text-xs text-muted @lg:px-8">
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
                <span style={{ background: palette[NODE_FILLS[type]] }} className="size-2.5 rounded-full" />
                {TYPE_PLURALS[type]}
              </li>
            ))}
        </ul>
      </div>
      {connection && <p className="text-text">{connection}</p>}
      <p>{structure}</p>
      <p>{weights}</p>
    </footer>
  );
}
