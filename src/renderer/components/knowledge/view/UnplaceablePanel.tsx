import { useMemo } from 'react';
import { toolbarControl } from '../../../../shared/knowledge/graphChrome';
import { splitNodeId } from '../../../../shared/knowledge/graphIds';
import type { GraphAsOfView } from '../../../../shared/types/disclosure/storyAsOf';
import { FloatingPanel } from '../../shared/layout/FloatingPanel';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Note } from '../../shared/status/Note';

/** What a cut-off hides because it has no place in the told order, and why. */
export function UnplaceablePanel({
  view,
  knownNames,
  onClose,
}: {
  view: GraphAsOfView;
  /** What the reader calls characters whose name comes later. */
  knownNames?: ReadonlyMap<string, string> | undefined;
  onClose(): void;
}) {
  const rows = useMemo(() => {
    function nameOf(nodeId: string): string {
      const { type, key } = splitNodeId(nodeId);
      return (type === 'Character' && knownNames?.get(key)) || key;
    }
    const ties = view.edges.unplaceable.map((edge) => ({
      ...edge,
      label: `${nameOf(edge.source)} —${edge.relType}→ ${nameOf(edge.target)}`,
    }));
    return [...view.nodes.unplaceable, ...ties];
  }, [view, knownNames]);
  if (rows.length === 0) return null;
  return (
    <FloatingPanel title={`${rows.length} cannot be placed`} corner="bottom-left" onClose={onClose}>
      <VirtualList
        label={toolbarControl('gv-unplaceable').name}
        look="lines"
        height="short"
        rows={rows}
        rowKey={({ id }) => id}
        renderRow={({ label, reason }) => (
          <div className="min-w-0 pb-1.5">
            <p className="font-serif text-sm wrap-anywhere text-text-strong">{label}</p>
            <Note>{reason}</Note>
          </div>
        )}
      />
    </FloatingPanel>
  );
}
