import { useState } from 'react';
import { useArmed } from '../../components/map/useArmed';

type Gesture =
  /** `id` is a place's, or `BIBLE_KEY` and the name of a location that has no place yet. */
  | { kind: 'placing'; id: string; name: string; bible: boolean }
  | { kind: 'tray'; unplacedKey: string }
  | { kind: 'move'; moverKey: string };

/** What the next click or drop on the globe will do. */
export function useGestures() {
  const { armed, arm, disarm } = useArmed<Gesture>();
  const [missedWith, setMissedWith] = useState<Gesture | null>(null);
  const [dragging, setDragging] = useState(false);
  const [boxDragging, setBoxDragging] = useState(false);

  function handleEmptyDrop(): void {
    setDragging(false);
    setBoxDragging(false);
    setMissedWith(armed);
  }

  return {
    arm,
    disarm,
    placing: armed?.kind === 'placing' ? armed : null,
    unplacedKey: armed?.kind === 'tray' ? armed.unplacedKey : null,
    setUnplacedKey: (unplacedKey: string | null) => (unplacedKey ? arm({ kind: 'tray', unplacedKey }) : disarm('tray')),
    moveArmed: armed?.kind === 'move' ? armed.moverKey : null,
    setMoveArmed: (moverKey: string | null) => (moverKey ? arm({ kind: 'move', moverKey }) : disarm('move')),
    /** A row of the tray is being dragged. */
    dragging,
    setDragging,
    /** A dot of the corner box is. */
    boxDragging,
    setBoxDragging,
    /** A miss is forgotten with the gesture that missed. */
    dropMissed: armed !== null && missedWith === armed,
    handleEmptyDrop,
  };
}

export type Gestures = ReturnType<typeof useGestures>;
