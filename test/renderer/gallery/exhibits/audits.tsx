import type { ComponentType } from 'react';
import { MemoryRouter } from 'react-router';
import { ExposureAuditPanel } from '../../../../src/renderer/components/audits/ExposureAuditPanel';
import { GraphAuditPanel } from '../../../../src/renderer/components/audits/GraphAuditPanel';
import { TemporalAuditPanel } from '../../../../src/renderer/components/audits/TemporalAuditPanel';
import { CarrierAuditPanel } from '../../../../src/renderer/components/map/findings/CarrierAuditPanel';
import { FrameContinuityAuditPanel } from '../../../../src/renderer/components/map/findings/FrameContinuityAuditPanel';
import { NamedOnlyDrawer } from '../../../../src/renderer/components/map/findings/NamedOnlyDrawer';
import { CarrierProposalPanel } from '../../../../src/renderer/components/map/findings/proposals/CarrierProposalPanel';
import { VesselProposalPanel } from '../../../../src/renderer/components/map/findings/proposals/VesselProposalPanel';
import { SpatialContinuityAuditPanel } from '../../../../src/renderer/components/map/findings/SpatialContinuityAuditPanel';
import { TraversalAuditPanel } from '../../../../src/renderer/components/map/findings/TraversalAuditPanel';
import { FindingEndActionsContext, useNamedOnly } from '../../../../src/renderer/components/map/findings/useNamedOnly';
import { useFindingDismissals } from '../../../../src/renderer/hooks/useFindingDismissals';
import { useRequest } from '../../../../src/renderer/hooks/useRequest';
import { AUDIT_LOADING } from '../../../../src/shared/audits/auditFetchState';

const asked = new URLSearchParams(location.search);
const nothing = (): void => undefined;
const useAnswer = <Answer,>(ask: () => Promise<Answer>): Answer | null => useRequest(ask, []).data;

function useMovementBoard() {
  const events = useAnswer(() => taleweft.timeline.assemble())?.events ?? [];
  return { events, board: useFindingDismissals('movement'), onOpenEnd: nothing };
}

const PANELS: Record<string, ComponentType> = {
  Temporal: () => (
    <TemporalAuditPanel
      audit={useAnswer(() => taleweft.timeline.audit())}
      board={useFindingDismissals('temporal')}
      onFocus={nothing}
    />
  ),
  Graph: () => (
    <GraphAuditPanel
      audit={useAnswer(() => taleweft.graphView.getAudit())}
      onFocus={nothing}
      narrow={asked.has('narrow')}
      onToggleNarrow={nothing}
    />
  ),
  Exposure: () => (
    <ExposureAuditPanel
      audit={useAnswer(() => taleweft.disclosure.exposureAudit())}
      board={useFindingDismissals('exposure')}
      onRefresh={nothing}
      onOpenSubject={nothing}
      selectedRefs={['Mara']}
      selectionLabel="The ball"
    />
  ),
  Continuity() {
    const audit = useRequest(() => taleweft.map.audit(), []);
    const named = useNamedOnly(audit.reload);
    const movement = useMovementBoard();
    return (
      <FindingEndActionsContext value={named}>
        <SpatialContinuityAuditPanel {...movement} audit={audit.data} onFocusPlace={nothing} />
        <NamedOnlyDrawer namedOnly={named} events={movement.events} />
      </FindingEndActionsContext>
    );
  },
  Frame: () => (
    <FrameContinuityAuditPanel
      {...useMovementBoard()}
      audit={useAnswer(() => taleweft.frame.audit(asked.get('frame') ?? ''))}
      onFocusFinding={nothing}
    />
  ),
  Traversal() {
    const audit = useAnswer(() => taleweft.map.traversalAudit());
    return (
      <TraversalAuditPanel
        board={useFindingDismissals('traversal')}
        state={audit ? { status: 'ready', audit } : AUDIT_LOADING}
        onFocusPlace={nothing}
        onRetry={nothing}
      />
    );
  },
  Carriers: () => (
    <CarrierAuditPanel
      board={useFindingDismissals('carrier')}
      findings={useAnswer(async () => (await taleweft.movement.assemble()).carrierFindings ?? [])}
    />
  ),
  Together: () => <CarrierProposalPanel />,
  Vessels: () => <VesselProposalPanel />,
};

/** The audit panels, each in a side column of its own. `panels=temporal,graph` picks some. */
export function Exhibit() {
  const picked = asked.get('panels')?.split(',');
  const panels = Object.entries(PANELS).filter(([name]) => picked?.includes(name.toLowerCase()) ?? true);
  return (
    <MemoryRouter>
      <h1 className="sr-only">Audits</h1>
      <div className="flex flex-wrap items-start">
        {panels.map(([name, Panel]) => (
          <div key={name} className="w-78 space-y-3 border-r border-border bg-surface p-3">
            <Panel />
          </div>
        ))}
      </div>
    </MemoryRouter>
  );
}
