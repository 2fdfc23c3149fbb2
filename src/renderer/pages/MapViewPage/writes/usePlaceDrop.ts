import { useState } from 'react';
import { moverKeyOf, moverParticipant } from '../../../../shared/map/movement/moverKeys';
import { swapLocation } from '../../../../shared/map/movement/moverStops';
import type { UnplacedMover } from '../../../../shared/types/map/movement';
import type { PlaceDropArm, PlaceDropInput } from '../../../../shared/types/map/placeDrop';
import { useAction } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import type { Gestures } from '../useGestures';
import type { MapData } from '../useMapData';
import type { Movers } from '../useMovers';
import type { View } from '../useView';

/** A mover dropped on a place: the main process says what that could mean, and the author picks one meaning. */
export function usePlaceDrop(
  map: MapData,
  view: View,
  gestures: Gestures,
  { choreo, moverEd, armedRow }: Pick<Movers, 'choreo' | 'moverEd'> & { armedRow: UnplacedMover | null },
) {
  const [drop, setDrop] = useState<PlaceDropInput | null>(null);
  const preview = useRequest(async () => drop && taleweft.map.previewDrop(drop), [drop]);
  const placeName = drop?.placeCandidates.length === 1 ? drop.placeCandidates[0] : undefined;
  const commit = useAction(handleCommitDrop);

  function propose(proposed: PlaceDropInput | null): void {
    commit.setFailure(null);
    setDrop(proposed);
  }

  function closeDrop(): void {
    propose(null);
    gestures.setUnplacedKey(null);
  }

  function handlePlaceDrop(placeCandidates: string[]): void {
    if (gestures.moveArmed) {
      moverEd.handleMoverDrop(gestures.moveArmed, placeCandidates);
      return;
    }
    gestures.setDragging(false);
    if (!armedRow) return;
    view.setRightTab('unplaced');
    // Armed anew, the row forgets an earlier miss.
    gestures.setUnplacedKey(gestures.unplacedKey);
    propose({ ...armedRow, placeCandidates });
  }

  function handleOpenDropInEditor(title: string): void {
    if (!drop || placeName === undefined) return;
    const afterSave = preview.data?.arms.find(({ id }) => id === 'create-scene')?.afterSave;
    const key = moverKeyOf(drop);
    choreo.scrubToEvent(drop.eventId);
    closeDrop();
    const participants = swapLocation([moverParticipant(key)], placeName);
    const draft = { participants, title: title.trim() || `${drop.entityRef} at ${placeName}` };
    void moverEd.openDraftFor(key, draft, afterSave);
  }

  async function handleCommitDrop(arm: PlaceDropArm['id'], title: string): Promise<void> {
    if (arm === 'create-scene') return handleOpenDropInEditor(title);
    if (!drop || placeName === undefined) return;
    const { ok, reason, outcome } = await taleweft.map.commitDrop({ ...drop, placeName, arm, title });
    if (!ok) throw new Error(reason ?? 'That could not be saved.');
    closeDrop();
    await view.attempt(async () => {
      view.setNotice({ kind: 'refused', message: outcome });
      // The new stop can make a finding, and the scene may have gained its setting.
      await Promise.all([map.rereadMovement(), map.readAudit(), choreo.reloadTimeline(), map.refreshPanels()]);
    });
  }

  return {
    /** A click on a marker then drops on it, and doesn't select it. */
    dropArmed: gestures.moveArmed !== null || (drop === null && (gestures.dragging || armedRow !== null)),
    handlePlaceDrop,
    /** What `PlaceDropPanel` needs; null while no drop waits. */
    panel: drop && {
      row: drop,
      preview: preview.data,
      busy: commit.busy,
      error: commit.failure ?? preview.failure,
      onChoosePlace: (name: string) => propose({ ...drop, placeCandidates: [name] }),
      onCommit: (arm: PlaceDropArm['id'], title: string) => void commit.run(arm, title),
      onCancel: closeDrop,
    },
  };
}
