/*
 * Lists movers that share a spot, so that one can be selected or its details opened. It keeps no
 * state: the members and the selected key come from the parent, and a pick goes back as a key.
 */
import type { MoverMember } from '../../../../shared/map/movement/moverKeys';
import { moverDetailsRoute } from '../../../../shared/map/movement/moverStops';
import { VirtualList } from '../../shared/lists/VirtualList';
import { MoverList, MoverName, RouteLink } from './moverParts';

/** The movers that are drawn on one spot. */
export function MoverStackPanel({
  members,
  selectedKey,
  placeName,
  sceneLabel,
  onPick,
  onClose,
}: {
  members: readonly MoverMember[];
  selectedKey: string | null;
  placeName?: string | null;
  sceneLabel?: string | null;
  onPick(key: string): void;
  onClose(): void;
}) {
  // Rows are keyed by the mover's key, the same value that marks the chosen row and is passed to
  // `onPick`, so all three must come from the same source.
  return (
    <MoverList count={members.length} what="here" placeName={placeName} detail={sceneLabel} onClose={onClose}>
      <VirtualList
        label="Movers on this spot"
        look="plain"
        height="short"
        rows={members}
        rowKey={({ key }) => key}
        chosen={selectedKey}
        onOpen={({ key }) => onPick(key)}
        renderRow={({ entityKind, entityRef }) => (
          <span title={`Select ${entityRef}`}>
            <MoverName name={entityRef} isItem={entityKind === 'item'} />
          </span>
        )}
        actions={({ entityKind, entityRef }) => (
          <RouteLink
            to={moverDetailsRoute(entityKind, entityRef)}
            hint={`Open ${entityRef}'s details in the Writer's Room`}
          >
            details →
          </RouteLink>
        )}
      />
    </MoverList>
  );
}
