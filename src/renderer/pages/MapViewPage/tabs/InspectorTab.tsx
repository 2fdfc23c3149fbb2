/*
 * Shows the selected place with its passages, and offers the writes that change it. The selection
 * lives in `view`; `useConnections` reads the passages by the place's name, and the other handlers
 * come from the page's jobs. Above the panel stands a callout if the place shares its dot with
 * others. Taking a position away goes through a dialog first, so the panel's request only stores
 * an id here.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { recordRoute } from '../../../../shared/app/links';
import { isPositioned } from '../../../../shared/map/places/placePositions';
import { MapSidePanel } from '../../../components/map/places/MapSidePanel';
import { Button } from '../../../components/shared/buttons/Button';
import { ConfirmDialog } from '../../../components/shared/dialogs/ConfirmDialog';
import { Callout } from '../../../components/shared/status/Callout';
import { useRequest } from '../../../hooks/useRequest';
import type { Jobs } from '../useGlobePage';

/** The passages of the selected place. */
function useConnections({ view, audits }: Jobs<'view' | 'audits'>) {
  // Passages are asked for by name and not by id. With nothing selected the name is empty, and the
  // list below is then empty without a request.
  const name = view.selected?.name ?? '';
  const subjectKind = 'location';
  const list = useRequest(async () => (name ? taleweft.map.connections({ subjectKind, ref: name }) : []), [name]);
  // `as const` keeps `subjectKind` the literal 'location' instead of a plain string. The selected
  // place is both the first end and the anchor, for joining and for parting alike.
  const between = (other: string) => ({ subjectKind, refA: name, refB: other, anchorRef: name }) as const;
  const change = (write: () => Promise<unknown>): void =>
    void view.attempt(async () => {
      // Both rereads wait for the write. If it throws, they are skipped, and `view.attempt` turns
      // the failure into the notice.
      await write();
      list.reload();
      audits.recheckTraversal();
    });
  return {
    connections: list.data ?? [],
    onConnect: (otherName: string, connectionKind: string, note: string) =>
      change(() => taleweft.map.connect({ ...between(otherName), connectionKind, note })),
    onDisconnect: (other: string) => change(() => taleweft.map.disconnect(between(other))),
  };
}

export function InspectorTab(jobs: Jobs<'map' | 'view' | 'audits' | 'writes' | 'placement' | 'drawing'>) {
  const { map, view, writes, placement, drawing } = jobs;
  const { places } = map;
  const { selected } = view;
  const navigate = useNavigate();
  const connections = useConnections(jobs);
  // An id of its own, so the dialog keeps to the place it was opened for even if the selection
  // changes.
  const [clearingId, setClearingId] = useState<string | null>(null);
  // Made a boolean so that going from one place to another doesn't count as a change for the
  // request below.
  const isInspecting = selected !== null;
  // Null while nothing is selected or no answer is there. `inBible` then is null too, which is not
  // the same as false.
  const bibleLocationNames = useRequest(
    async () => (isInspecting ? new Set((await taleweft.writing.getLocations()).map(({ name }) => name)) : null),
    [],
    [places, isInspecting],
  ).data;
  // Undefined until a marker census has been set, or if the selected place is in no cluster.
  const selectedStack = drawing.markerCensus?.clusters.find(({ memberIds }) => memberIds.includes(selected?.id ?? ''));

  // `handleAuditFocus` selects and also moves the globe's focus, which needs a position. A place
  // without one is only selected.
  function inspect(placeId: string): void {
    if (places.some((place) => place.id === placeId && isPositioned(place))) view.handleAuditFocus(placeId);
    else view.setSelectedId(placeId);
  }

  return (
    <div className="space-y-3">
      {selectedStack && (
        <Callout
          tone="muted"
          actions={
            <Button small onClick={() => view.setRightTab('locations', { decomposedIds: selectedStack.memberIds })}>
              List them
            </Button>
          }
        >
          {`${selectedStack.memberIds.length} places share this dot.`}
        </Callout>
      )}
      <MapSidePanel
        {...connections}
        selected={selected}
        places={places}
        relations={map.relations}
        frames={map.frames}
        inBible={bibleLocationNames?.has(selected?.name ?? '') ?? null}
        onInspect={inspect}
        onSetCanon={writes.handleSetCanon}
        onSetPlaceKind={writes.handleSetPlaceKind}
        onSetPlaceTerrain={writes.handleSetPlaceTerrain}
        onSetExactPosition={writes.handleSetExactPosition}
        onClearPosition={setClearingId}
        onRemovedNew={writes.handleRemovedNew}
        onPlace={placement.handlePlaceRequest}
        onOpenFrame={view.openFrame}
        onOpenInWritersRoom={(name) => void navigate(recordRoute('location', name))}
      />
      {clearingId !== null && (
        <ConfirmDialog
          open
          onOpenChange={() => setClearingId(null)}
          title="Clear position"
          description={`Take "${places.find(({ id }) => id === clearingId)?.name ?? 'this place'}" off the globe? Its position is removed, not kept. Re-derive may place it again from its links; otherwise it waits in Unplaced.`}
          confirmLabel="Take it off"
          onConfirm={() => {
            // The write isn't waited for: the dialog closes at once.
            writes.handleClearPosition(clearingId);
            setClearingId(null);
          }}
        />
      )}
    </div>
  );
}
