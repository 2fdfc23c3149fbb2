import { useState } from 'react';
import type { Choreography } from '../playback/useChoreography';

/** Which mover is selected, and which list of those on one spot is open: a stack's or a carrier's, never both. */
export function useMoverChoice({ openGlyphAt, closeGlyph }: Choreography) {
  const [selectedMover, setSelectedMover] = useState<string | null>(null);
  const [moverStackKeys, setMoverStackKeys] = useState<readonly string[] | null>(null);
  return {
    selectedMover,
    setSelectedMover,
    moverStackKeys,
    closeStack: () => setMoverStackKeys(null),
    onMoverStackClick(keys: readonly string[]): void {
      closeGlyph();
      setMoverStackKeys(keys.length > 1 ? keys : null);
      if (keys.length === 1) setSelectedMover(keys[0] ?? null);
    },
    onGlyphClick(key: string): void {
      setMoverStackKeys(null);
      openGlyphAt(key);
    },
  };
}
