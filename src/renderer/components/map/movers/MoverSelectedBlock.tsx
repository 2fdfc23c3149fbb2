/*
 * Shows the selected mover in two parts that follow the story differently. The line on its
 * whereabouts is worked out from the stage, also during play, while the stops belong to the
 * position at which the playhead rests. Undo and the error of the last write come below, and
 * remain when nobody is selected.
 */
import { useStore } from 'zustand';
import type { MoverOnLeg } from '../../../../shared/map/movement/choreography';
import { moverKeyOf, moverMember } from '../../../../shared/map/movement/moverKeys';
import { UndoButton } from '../../shared/buttons/UndoButton';
import { Stack } from '../../shared/layout/Stack';
import { Failure } from '../../shared/status/Failure';
import { useStage } from '../playback/useChoreography';
import { MoverStopsList } from './MoverStopsList';
import { SelectedMoverLine } from './SelectedMoverLine';
import type { MoverEditor } from './useMoverEditor';
import { whereabouts } from './whereabouts';

const isAmong = (movers: readonly MoverOnLeg[], key: string): boolean =>
  movers.some((mover) => moverKeyOf(mover) === key);

/** The selected mover with its stops, and what came of the last write. */
export function MoverSelectedBlock({ ed }: { ed: MoverEditor }) {
  return (
    <Stack>
      <FollowedMoverLine ed={ed} />
      {ed.selectedMover && <SelectedStops ed={ed} moverKey={ed.selectedMover} />}
      {ed.undoText && <UndoButton words={ed.undoText} disabled={ed.moverWriting} onClick={ed.handleUndo} />}
      <Failure sentence={ed.moverError} />
    </Stack>
  );
}

/** Where the selected mover is, as the story plays. */
export function FollowedMoverLine({ ed }: { ed: MoverEditor }) {
  const key = ed.selectedMover;
  // `drawn` tells whether the mover is among those on the stage at this moment; it is set last, so
  // it wins over a field of that name from `whereabouts`.
  const line = useStage(ed.c, ({ movers }, seqIndex) =>
    key === null ? null : { ...whereabouts(ed, key, seqIndex), drawn: isAmong(movers, key) },
  );
  if (key === null || !line) return null;
  // An armed move is cancelled too, or it would outlast the selection it was started from.
  function clear(): void {
    ed.setSelectedMover(null);
    ed.cancelMove();
  }
  return <SelectedMoverLine member={moverMember(key)} {...line} onClear={clear} />;
}

function SelectedStops({ ed, moverKey }: { ed: MoverEditor; moverKey: string }) {
  // A playing story stands at no scene.
  const seqIndex = useStore(ed.c.playhead, ({ playing, restedAt }) => (playing ? null : restedAt));
  // Tested against null, so that index 0 counts as a position. During play the list gets no stops
  // and the mover counts as not on the map.
  const isOnMap = seqIndex !== null && isAmong(ed.c.stageAt(seqIndex).movers, moverKey);
  // `moveArmed` holds a mover's key, so the comparison shows the cancel button only for the mover
  // that was armed.
  return (
    <MoverStopsList
      member={moverMember(moverKey)}
      stops={seqIndex === null ? [] : ed.stopsFor(moverKey, seqIndex)}
      isOnMap={isOnMap}
      busy={ed.moverWriting}
      moveArmed={ed.moveArmed === moverKey}
      onVerb={ed.handleStopVerb}
      onArmMove={ed.handleArmMoverMove}
      onCancelMove={ed.cancelMove}
      onPlaceSomeone={ed.placeSomeone}
    />
  );
}
