import { useMemo } from 'react';
import { moverMember } from '../../../../shared/map/movement/moverKeys';
import { CarrierListPanel } from './CarrierListPanel';
import { MoverStackPanel } from './MoverStackPanel';
import type { MoverEditor } from './useMoverEditor';
import { whereabouts } from './whereabouts';

/** The list that a click on a carrier or on a stack of movers has opened. */
export function OpenMoverList({ ed }: { ed: MoverEditor }) {
  const { c, moverStackKeys } = ed;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list tells of the moment of the click
  const stack = useMemo(
    () =>
      moverStackKeys && {
        members: moverStackKeys.map(moverMember),
        ...whereabouts(ed, moverStackKeys[0] ?? '', c.playhead.getState().seqIndex),
      },
    [moverStackKeys],
  );
  if (c.openGlyph) {
    const placeName = ed.nameOfPlace(c.openGlyph.glyph.placeId);
    return <CarrierListPanel {...c.openGlyph} placeName={placeName} onClose={c.closeGlyph} />;
  }
  return (
    stack && (
      <MoverStackPanel
        members={stack.members}
        selectedKey={ed.selectedMover}
        placeName={stack.where}
        sceneLabel={stack.scene}
        onPick={ed.setSelectedMover}
        onClose={ed.closeStack}
      />
    )
  );
}
