/*
 * Hosts the element that the graph is drawn in and layers everything else above it: the loading
 * words, zoom buttons, a notice, a panel about kinds with nothing to draw, the caller's panels and
 * the hover card. State and actions come from the view; only the dismissal of the empty panel is
 * kept here.
 */
import { type ReactNode, useState } from 'react';
import { counted } from '../../../../shared/common/counted';
import { emptyFeedReport } from '../../../../shared/knowledge/view/graphFilters';
import { FloatingPanel } from '../../shared/layout/FloatingPanel';
import { Loading } from '../../shared/status/Loading';
import { Note } from '../../shared/status/Note';
import { HoverCard } from './HoverCard';
import { IconControl } from './ToolbarControls';
import type { GraphViewState } from './useGraphView';

/**
 * Zooming out uses the inverse, 1 / 1.25 = 0.8, so one step in and one step out cancel: 1.25 × 0.8
 * = 1.
 */
const ZOOM_STEP = 1.25;

/** The canvas with all that lies over it; `children` are further floating panels. */
export function GraphStage({
  view,
  isReading,
  children,
}: {
  view: GraphViewState;
  /** What is shown is being replaced. */
  isReading: boolean;
  children: ReactNode;
}) {
  const { filters, hovered, notice } = view;
  const { graph } = view.data;
  // The container ref is also what the side panels and the hover card measure, so it has to fill
  // this whole area. Loading words and notice let pointer events through to the canvas. The status
  // element stays mounted without a notice, so that screen readers announce the text when it
  // arrives. Keying EmptyFeed by the chosen kinds brings a dismissed panel back after another
  // choice.
  return (
    <div className="relative min-w-0 grow overflow-hidden">
      <div
        ref={view.container}
        role="img"
        aria-label={`The knowledge graph: ${counted(filters.passing.nodes.length, 'node')}`}
        aria-busy={view.isPlacing}
        className="absolute inset-0 cursor-grab touch-none"
      />
      {(view.isPlacing || isReading) && (
        <div className="pointer-events-none absolute inset-0 grid place-items-center">
          <Loading
            words={view.isPlacing ? `Laying out ${counted(graph.nodes.length, 'node')}…` : 'Reading the graph…'}
          />
        </div>
      )}
      <div className="absolute right-3 bottom-3 flex rounded-sm border border-border bg-surface-raised">
        <IconControl id="gv-zoom-out" onClick={() => view.zoomBy(1 / ZOOM_STEP)} />
        <IconControl id="gv-zoom-in" onClick={() => view.zoomBy(ZOOM_STEP)} />
        <IconControl id="gv-fit" disabled={view.isPlacing} onClick={view.fit} />
      </div>
      <div role="status" className="pointer-events-none absolute inset-x-3 top-2 flex justify-center">
        {notice && (
          <p className="rounded-sm border border-accent/60 bg-surface-raised px-3 py-1 text-sm wrap-anywhere text-text-strong">
            {notice}
          </p>
        )}
      </div>
      <EmptyFeed key={filters.kinds?.join()} rows={emptyFeedReport(graph.kinds, filters.kinds)} />
      {children}
      {hovered && <HoverCard hovered={hovered} view={view} />}
    </div>
  );
}

function EmptyFeed({ rows }: { rows: { label: string; reason: string }[] }) {
  // Lasts until the component is remounted by a new key, that is, by a change of the chosen kinds.
  const [isPutAway, setPutAway] = useState(false);
  // With no rows there is nothing to explain, so no empty panel appears.
  if (isPutAway || rows.length === 0) return null;
  return (
    <FloatingPanel title="No relationship to draw" onClose={() => setPutAway(true)}>
      <dl className="max-h-32 space-y-1.5 text-sm">
        {rows.map(({ label, reason }) => (
          <div key={label}>
            <dt className="font-medium">{label}</dt>
            <dd>
              <Note>{reason}</Note>
            </dd>
          </div>
        ))}
      </dl>
    </FloatingPanel>
  );
}
