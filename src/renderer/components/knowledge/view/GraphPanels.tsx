/*
 * Arranges the Inspector and the audit beside the canvas and fills the Inspector with a node
 * search and the selected node's edges. The view state drives both panels, and what is picked in
 * them goes back through its callbacks (findNode, selectEdge, focusNode). The parent owns whether
 * the Inspector is open; only the audit's narrow state lives here.
 */
import { type ReactNode, useMemo, useState } from 'react';
import { inNameOrder } from '../../../../shared/common/collator';
import { touches } from '../../../../shared/knowledge/view/graphElements';
import { TYPE_PLURALS } from '../../../../shared/knowledge/view/graphStructure';
import { typeInWords } from '../../../../shared/records/kinship';
import { keepWidthOf, panelWidthStyle } from '../../../appearance';
import { GraphAuditPanel } from '../../audits/GraphAuditPanel';
import { Button } from '../../shared/buttons/Button';
import { SearchChoice } from '../../shared/fields/SearchChoice';
import { Caption } from '../../shared/layout/Caption';
import { RowText } from '../../shared/lists/RowText';
import { VirtualList } from '../../shared/lists/VirtualList';
import { GraphSidePanel } from './GraphSidePanel';
import type { GraphViewState } from './useGraphView';

/**
 * The Inspector and the audit, at the right of the canvas: side by side, or in little room one above the other. `children`
 * then stand in the Inspector, after whatever is selected.
 */
export function GraphPanels({
  view,
  isTight,
  isInspectorOpen,
  setInspectorOpen,
  children,
}: {
  view: GraphViewState;
  isTight: boolean;
  isInspectorOpen: boolean;
  setInspectorOpen(open: boolean): void;
  children: ReactNode;
}) {
  // Kept here and not reset by stacking: a narrowed audit is shown in full while stacked and is
  // narrow again once the panels stand side by side.
  const [isAuditNarrow, setAuditNarrow] = useState(false);
  const { selection } = view;
  // A function and not a number, because the ref is empty during the first render and the width
  // changes later; it is measured at each call. NaN stands for a canvas that is not mounted.
  const availablePx = (): number => view.container.current?.clientWidth ?? Number.NaN;
  // Little room alone does not stack the panels: with the Inspector collapsed, its thin bar fits
  // next to the audit.
  const isStacked = isTight && isInspectorOpen;
  const columns = isStacked ? 'flex-col *:w-full! *:last:max-h-[40%] *:last:border-t' : '*:min-w-0 [&>aside]:shrink';
  // When stacked, this wrapper carries the Inspector's width and both panels fill it, so the audit
  // gets no width commit and no narrow toggle of its own. The maximum width keeps room for the
  // canvas: 58% in little room, otherwise 20rem.
  return (
    <div
      style={isStacked ? panelWidthStyle('graphInspector') : undefined}
      className={`flex shrink-0 ${isTight ? 'max-w-[42%]' : 'max-w-[calc(100%-20rem)]'} ${columns}`}
    >
      {isInspectorOpen ? (
        <GraphSidePanel
          selection={selection}
          reader={view.filters.cutoff.reader}
          ties={view.ties}
          finder={<NodeFinder view={view} />}
          nodeEdges={selection?.kind === 'node' && <NodeEdges view={view} nodeId={selection.id} />}
          onCollapse={() => setInspectorOpen(false)}
          availablePx={availablePx}
          onCommitWidth={keepWidthOf('graphInspector')}
        >
          {isStacked && children}
        </GraphSidePanel>
      ) : (
        <div className="shrink-0 border-l border-border bg-surface px-0.5 py-3">
          <Button
            small
            tone="quiet"
            aria-label="Show the Inspector"
            onClick={() => setInspectorOpen(true)}
            className="flex-col px-1.5! py-1.5"
          >
            ‹‹<span className="[writing-mode:vertical-rl]">Inspector</span>
          </Button>
        </div>
      )}
      <GraphAuditPanel
        audit={view.data.audit}
        isBesideChapter={view.filters.cutoff.chapterId !== null}
        onFocus={view.focusNode}
        narrow={isAuditNarrow && !isStacked}
        onToggleNarrow={isStacked ? undefined : () => setAuditNarrow(!isAuditNarrow)}
        availablePx={availablePx}
        onCommitWidth={isStacked ? undefined : keepWidthOf('graphAudit')}
      />
    </div>
  );
}

function NodeFinder({ view }: { view: GraphViewState }) {
  // Only nodes that pass the filters are offered, so the search does not list one that they hide.
  const { nodes } = view.filters.passing;
  const { nameOf } = view;
  // Sorts by group first; a result of 0 there falls through to the label. The map has already made
  // a new array, so sorting in place leaves the view's nodes untouched.
  const options = useMemo(
    () =>
      nodes
        .map((node) => ({ value: node.id, label: nameOf(node), group: TYPE_PLURALS[node.type] }))
        .sort((one, other) => inNameOrder(one.group, other.group) || inNameOrder(one.label, other.label)),
    [nodes, nameOf],
  );
  return (
    <SearchChoice
      wide
      hideLabel
      label="Find a node"
      placeholder="Find a node…"
      noun={{ one: 'node', many: 'nodes' }}
      value=""
      options={options}
      onChange={view.findNode}
    />
  );
}

function NodeEdges({ view, nodeId }: { view: GraphViewState; nodeId: string }) {
  const { edges } = view.filters.passing;
  // Counts and lists only edges that pass the filters, so the number in the caption can be smaller
  // than the node's full number of relationships.
  const rows = useMemo(() => edges.filter((edge) => touches(edge, nodeId)), [edges, nodeId]);
  // This return must stay below useMemo, since hooks have to run in the same order on every
  // render.
  if (rows.length === 0) return null;
  return (
    <div className="space-y-1 border-t border-border pt-3">
      <Caption>{`Relationships · ${rows.length}`}</Caption>
      <div className="-mx-3">
        <VirtualList
          label="Relationships of this node"
          look="plain"
          rows={rows}
          rowKey={({ id }) => id}
          renderRow={({ source, target, relType }) => {
            // The neighbour is the end that is not this node. For an edge B → A seen from A, the
            // source is not A, so the title is B and the detail has the arrow in front of the
            // type; seen from B, the title is A and the arrow follows the type.
            const neighbour = view.nodeById.get(source === nodeId ? target : source);
            return (
              <RowText
                title={neighbour ? view.nameOf(neighbour) : ''}
                detail={source === nodeId ? `${typeInWords(relType)} →` : `← ${typeInWords(relType)}`}
              />
            );
          }}
          onOpen={view.selectEdge}
        />
      </div>
    </div>
  );
}
