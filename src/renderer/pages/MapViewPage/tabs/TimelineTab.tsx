/*
 * Puts the continuity findings inside the movement playback, so that opening one end of a finding
 * can move the story to its event.
 */
import { SpatialContinuityAuditPanel } from '../../../components/map/findings/SpatialContinuityAuditPanel';
import { MovementTab } from '../../../components/map/playback/MovementTab';
import type { Jobs } from '../useGlobePage';

/**
 * The count comes from `useAudits`, which leaves out dismissed findings, while the panel gets the
 * whole audit and its board.
 */
export const TimelineTab = ({ map, view, audits, movers }: Jobs<'map' | 'view' | 'audits' | 'movers'>) => (
  <MovementTab
    ed={movers.moverEd}
    namedOnly={movers.named}
    findingCount={audits.continuity}
    findingNote={movers.findingNote}
    onOpenMovers={() => view.setRightTab('unplaced')}
  >
    <SpatialContinuityAuditPanel
      audit={map.spatialAudit}
      board={audits.boards.continuity}
      events={movers.choreo.events}
      onFocusPlace={view.handleSpatialFocus}
      onOpenEnd={(finding, end) => void movers.handleOpenFindingEnd(finding, end)}
    />
  </MovementTab>
);
