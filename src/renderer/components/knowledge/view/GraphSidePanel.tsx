/*
 * Draws the Inspector: a fixed head with the node search, and a scrolling body that depends on the
 * selection, which is nothing, a node or an edge. An edge between two characters can also be
 * removed, in two steps, through the tie functions passed in. The panel holds no selection of its
 * own; the one state here is whether a removal is being confirmed, and it lasts only as long as
 * the body stays mounted.
 */
import { type ReactNode, useState } from 'react';
import type { EdgeSelection, GraphSelection } from '../../../../shared/knowledge/view/graphElements';
import { panelWidthStyle } from '../../../appearance';
import { PanelResizer } from '../../layout/PanelResizer';
import { Button } from '../../shared/buttons/Button';
import { Caption } from '../../shared/layout/Caption';
import { Note } from '../../shared/status/Note';
import { MetaList, NodeCard } from './InspectorCards';
import type { ReaderAtChapter } from './useGraphCutoff';
import type { TieEditing } from './useTieEditing';

/**
 * Narrowed to what removal needs, so this panel cannot start or choose a new tie.
 */
type TieRemoval = Pick<TieEditing, 'removeTie' | 'edgeSentence' | 'writing'>;

/** The Inspector: what is selected on the canvas, in words. */
export function GraphSidePanel({
  selection,
  reader,
  ties,
  finder,
  nodeEdges,
  onCollapse,
  availablePx,
  onCommitWidth,
  children,
}: {
  selection: GraphSelection;
  reader: ReaderAtChapter | null;
  ties: TieRemoval;
  /** The keyboard's ways to a node, and from the selected node to its edges. */
  finder: ReactNode;
  /**
   * May be false or null, as when an edge is selected or the node has no visible edges; React then
   * draws nothing.
   */
  nodeEdges: ReactNode;
  onCollapse(): void;
  availablePx(): number;
  /**
   * The width is handed over in rem, whereas availablePx answers in pixels.
   */
  onCommitWidth(rem: number): void;
  children: ReactNode;
}) {
  // The key on the scrolling body remounts it when the selected id changes. It then starts at the
  // top, and an open removal question is dropped; without the key, a question opened for one edge
  // would stay open for the next. The node search stands outside the keyed part and so keeps its
  // state.
  return (
    <aside
      aria-label="Inspector"
      style={panelWidthStyle('graphInspector')}
      className="relative flex min-h-0 grow flex-col border-l border-border bg-surface"
    >
      <PanelResizer panel="graphInspector" edge="left" availablePx={availablePx} onCommit={onCommitWidth} />
      <div className="space-y-2 p-3">
        <div className="flex items-center justify-between">
          <h2 className="font-semibold text-text-strong">Inspector</h2>
          <Button
            small
            tone="quiet"
            hint="Collapse the Inspector to a bar — the graph takes the space"
            onClick={onCollapse}
          >
            ›› Hide
          </Button>
        </div>
        {finder}
      </div>
      <div key={selection?.id} className="min-h-0 grow space-y-4 overflow-y-auto px-3 pb-3">
        {!selection && <Note>Click a relationship to see its type and endpoints, or a node to inspect it.</Note>}
        {selection?.kind === 'node' && <NodeCard node={selection.node} reader={reader} />}
        {selection?.kind === 'edge' && <EdgeDetails edge={selection} reader={reader} ties={ties} />}
        {nodeEdges}
        {children && <div className="space-y-1 border-t border-border pt-3 text-xs text-muted">{children}</div>}
      </div>
    </aside>
  );
}

function EdgeDetails({
  edge,
  reader,
  ties,
}: {
  edge: EdgeSelection;
  reader: ReaderAtChapter | null;
  ties: TieRemoval;
}) {
  const { relType, metadata, source, target } = edge;
  // Both ends must be characters. For an edge from a character to any other type, the properties
  // are still listed, but the note on changing them and the removal button are left out.
  const isEditable = source.type === 'Character' && target.type === 'Character';
  // A tie is removed by the labels of its ends and its type, not by the edge's id. Source comes
  // before target in the sentence and in the call alike, so what is asked is what is removed.
  return (
    <>
      <div className="space-y-1">
        <Caption>Relationship</Caption>
        <p className="text-sm wrap-anywhere text-accent">{relType}</p>
        <p className="font-serif wrap-anywhere text-text-strong">{`${source.label} → ${target.label}`}</p>
      </div>
      <div className="space-y-1">
        <Caption>Properties</Caption>
        <MetaList metadata={metadata} />
        {isEditable && (
          <Note>{`To change these, open ${source.label} in the Writer’s Room › Relationships › Details.`}</Note>
        )}
      </div>
      {isEditable && (
        <RemoveTie
          sentence={ties.edgeSentence(source.label, target.label, relType)}
          busy={ties.writing}
          onRemove={() => ties.removeTie(source.label, target.label, relType)}
        />
      )}
      <NodeCard heading="From" node={source} reader={reader} />
      <NodeCard heading="To" node={target} reader={reader} />
    </>
  );
}

function RemoveTie({ sentence, busy, onRemove }: { sentence: string; busy: boolean; onRemove(): Promise<unknown> }) {
  // Starts false, so the first click only asks.
  const [isConfirming, setConfirming] = useState(false);
  if (!isConfirming) {
    return (
      <Button small className="w-full" onClick={() => setConfirming(true)}>
        Remove this relationship
      </Button>
    );
  }
  // The danger button is disabled while a write runs, so a second click cannot start another
  // removal. The question closes once the promise settles, whether it succeeded or failed. Cancel
  // takes the focus, so pressing Enter straight away removes nothing.
  return (
    <div className="space-y-2">
      <Note tone="plain" role="alert">{`Remove ${sentence}?`}</Note>
      <div className="flex gap-2">
        <Button small tone="danger" disabled={busy} onClick={() => void onRemove().finally(() => setConfirming(false))}>
          Remove
        </Button>
        <Button small autoFocus onClick={() => setConfirming(false)}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
