/*
 * Offers the choices of layout, relationship kind, connection and node size, and a button to run
 * the layout again. Filters and sizing go straight to the view, while layout changes go to the
 * source. A rerun first asks how many nodes were placed by hand, then needs confirmation before it
 * reaches the source.
 */
import { useState } from 'react';
import { BASIS_LABELS, WEIGHT_BASES } from '../../../../shared/knowledge/characterWeight';
import {
  GRAPH_LAYOUTS,
  type GraphLayoutId,
  LAYOUT_HINTS,
  LAYOUT_LABELS,
  rerunWarning,
} from '../../../../shared/knowledge/view/graphArrangements';
import { connectionViewLabel, NODE_CONNECTION_VIEWS } from '../../../../shared/knowledge/view/graphStructure';
import { useAction } from '../../../hooks/useAction';
import { ConfirmDialog } from '../../shared/dialogs/ConfirmDialog';
import { Failure } from '../../shared/status/Failure';
import { IconControl, ValueControl } from './ToolbarControls';
import type { GraphSource } from './useGraphData';
import type { GraphViewState } from './useGraphView';

/**
 * Stands in the select for a null filter, as an option needs a string. No kind may have this id,
 * because choosing it would clear the filter instead.
 */
const ALL_KINDS = 'all';

/** What is drawn, how large, and where. */
export function GraphToolbar({ view, source }: { view: GraphViewState; source: GraphSource }) {
  const { graph, arrangement } = view.data;
  const { kinds, setKinds, connection, setConnection, unconnected } = view.filters;

  // The notice is cleared only if the source reports success; otherwise it stays as it was.
  async function rerun(layout: GraphLayoutId): Promise<void> {
    if (await source.rerunArrangement(layout)) view.setNotice(null);
  }

  // The filter is a list, but this control reads its first entry and writes at most one: picking
  // kind "x" sets ["x"], and picking all sets null. The kind control is left out when the graph
  // has no kinds.
  return (
    <>
      <ValueControl
        id="gv-layout"
        tip={LAYOUT_HINTS[arrangement.id]}
        value={arrangement.id}
        options={GRAPH_LAYOUTS.map((value) => ({ value, label: LAYOUT_LABELS[value] }))}
        onChange={(layout) => void source.changeArrangement(layout)}
      />
      <RerunControl layout={arrangement.id} onRerun={rerun} />
      {graph.kinds.length > 0 && (
        <ValueControl
          id="gv-kind"
          value={kinds?.[0] ?? ALL_KINDS}
          options={[
            { value: ALL_KINDS, label: `All relationships (${graph.edges.length})` },
            ...graph.kinds.map(({ id, label, drawn }) => ({ value: id, label: `${label} (${drawn})` })),
          ]}
          onChange={(kind) => setKinds(kind === ALL_KINDS ? null : [kind])}
        />
      )}
      <ValueControl
        id="gv-connection"
        value={connection}
        options={NODE_CONNECTION_VIEWS.map((value) => ({
          value,
          label: connectionViewLabel(value, graph.nodes.length, unconnected),
        }))}
        onChange={(chosen) => setConnection(chosen)}
      />
      <ValueControl
        id="gv-weight"
        value={view.basis}
        options={WEIGHT_BASES.map((value) => ({
          value,
          label: value === 'uniform' ? 'Uniform size' : `Sized by ${BASIS_LABELS[value]}`,
        }))}
        onChange={(chosen) => view.setBasis(chosen)}
      />
    </>
  );
}

function RerunControl({ layout, onRerun }: { layout: GraphLayoutId; onRerun(layout: GraphLayoutId): Promise<void> }) {
  // Holds the layout together with its count from the moment of asking, so the dialog's warning
  // and the rerun concern the same layout even if the prop changes meanwhile. Null means that no
  // dialog is open.
  const [rerun, setRerun] = useState<{ layout: GraphLayoutId; handPlaced: number } | null>(null);
  // The dialog opens only after the count has arrived. If the call fails, the state stays null and
  // the failure sentence shows beside the button.
  const ask = useAction(async () => setRerun({ layout, handPlaced: await taleweft.graphView.handPlacedCount(layout) }));
  // The tone follows the count: with 3 nodes placed by hand the dialog is marked as dangerous,
  // with 0 it is an ordinary confirmation.
  return (
    <>
      <IconControl id="gv-rerun" onClick={() => void ask.run()} />
      <Failure sentence={ask.failure} />
      {rerun && (
        <ConfirmDialog
          open
          onOpenChange={() => setRerun(null)}
          title="Re-run layout"
          description={rerunWarning(rerun.layout, rerun.handPlaced)}
          confirmLabel="Re-run"
          tone={rerun.handPlaced > 0 ? 'danger' : 'primary'}
          onConfirm={() => {
            // Closes before the rerun starts, so the dialog does not wait for the layout.
            setRerun(null);
            void onRerun(rerun.layout);
          }}
        />
      )}
    </>
  );
}
