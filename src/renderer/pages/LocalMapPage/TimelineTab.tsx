import { useState } from 'react';
import type { FindingEnd } from '../../../shared/audits/findingEnds';
import { moverKeyOf } from '../../../shared/map/movement/moverKeys';
import type { FrameFinding } from '../../../shared/types/audits/audit';
import type { Point } from '../../../shared/types/map/map';
import { FrameContinuityAuditPanel } from '../../components/map/findings/FrameContinuityAuditPanel';
import { useNamedOnly } from '../../components/map/findings/useNamedOnly';
import type { MoverEditor } from '../../components/map/movers/useMoverEditor';
import { MovementTab } from '../../components/map/playback/MovementTab';
import type { FindingDismissals } from '../../hooks/useFindingDismissals';
import type { FrameReading } from './useFrameReading';

const NOBODY_MOVES =
  'Nobody moves yet. Derive the timeline on the Timeline page, and put the places of its scenes on this map.';

export function TimelineTab({
  reading: { audit, rereadMap },
  ed,
  board,
  findingCount,
  onCentre,
}: {
  reading: FrameReading;
  ed: MoverEditor;
  board: FindingDismissals;
  findingCount: number;
  onCentre(point: Point): void;
}) {
  const { c } = ed;
  const namedOnly = useNamedOnly(rereadMap);
  const [findingNote, setFindingNote] = useState<string | null>(null);

  const handleFocusFinding = ({ from, to }: FrameFinding) => onCentre([(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]);
  async function handleOpenFindingEnd(finding: FrameFinding, end: FindingEnd): Promise<void> {
    setFindingNote(null);
    handleFocusFinding(finding);
    if (end.seqIndex !== null) c.scrubTo(end.seqIndex);
    setFindingNote(await ed.openStopFor(moverKeyOf(finding), end));
  }

  return (
    <MovementTab {...{ ed, namedOnly, findingNote }} findingCount={audit && findingCount} emptyNote={NOBODY_MOVES}>
      <FrameContinuityAuditPanel
        audit={audit}
        board={board}
        events={c.events}
        onFocusFinding={handleFocusFinding}
        onOpenEnd={(finding, end) => void handleOpenFindingEnd(finding, end)}
      />
    </MovementTab>
  );
}
