import { useState } from 'react';
import { counted } from '../../../../../shared/common/counted';
import { vesselForecast } from '../../../../../shared/map/frames/frameWords';
import type { FrameAssembly } from '../../../../../shared/types/map/frames';
import { FRAME_KINDS, type FrameKind } from '../../../../../shared/types/map/map';
import { ConfirmDialog } from '../../../shared/dialogs/ConfirmDialog';
import { Choice } from '../../../shared/fields/Choice';
import { RowText } from '../../../shared/lists/RowText';
import { DetailList } from '../../../shared/status/DetailList';
import { Note } from '../../../shared/status/Note';
import { PanelGroup } from '../../places/PanelGroup';
import { PanelList } from '../../places/PanelList';
import { VesselVoyagePanel } from '../VesselVoyagePanel';
import { AnchorInParent, type AnchorRequests } from './AnchorInParent';

export interface SummaryActions {
  onEnterFrame(frameId: string): void;
  onSetFrameKind(frameId: string, frameKind: FrameKind): void;
  onVoyageChanged?(): void;
  onPreviewChildAnchor: AnchorRequests['onPreview'];
  onApplyChildAnchor: AnchorRequests['onApply'];
  onSetChildAnchor: AnchorRequests['onSetManual'];
}

const KIND_OPTIONS = FRAME_KINDS.map((kind) => ({ value: kind, label: kind }));

function auditLines({ framelessPlacesInFrame, degenerateFeatures, parentUnresolved }: FrameAssembly['audit']) {
  return [
    framelessPlacesInFrame > 0 &&
      `${counted(framelessPlacesInFrame, 'place')} in this frame without a local coordinate`,
    degenerateFeatures > 0 && `${counted(degenerateFeatures, 'terrain feature')} with degenerate geometry`,
    parentUnresolved && 'parent frame unresolved (broken nesting link)',
  ].filter(Boolean);
}

export function FrameSummary({ data, ...on }: SummaryActions & { data: FrameAssembly }) {
  const { frame, parentChain, places, terrainFeatures, children } = data;
  const [asksAboutVessel, setAsksAboutVessel] = useState(false);
  const forecast = vesselForecast(places);
  const findings = auditLines(data.audit).join('\n');
  const kind = (
    <Choice
      small
      hideLabel
      label="Frame kind"
      value={frame.frameKind}
      options={KIND_OPTIONS}
      onChange={(frameKind) => {
        if (frameKind === 'vessel' && forecast) setAsksAboutVessel(true);
        else on.onSetFrameKind(frame.id, frameKind);
      }}
    />
  );
  return (
    <div className="space-y-4">
      <DetailList
        details={[
          { label: 'Frame', value: <span className="font-serif text-lg">{frame.name}</span> },
          { label: 'Kind', value: kind },
          { label: 'Ancestry (root › self)', value: parentChain.map(({ name }) => name).join(' › ') },
          { label: 'Places in frame', value: places.length },
          { label: 'Terrain features', value: terrainFeatures.length },
        ]}
      />
      {frame.frameKind === 'vessel' && (
        <VesselVoyagePanel frame={frame} memberCount={places.length} onChanged={on.onVoyageChanged} />
      )}
      {children.length > 0 && (
        <PanelGroup title="Nested frames">
          <PanelList
            label="Nested frames"
            height="tall"
            rowRem={2.5}
            rows={children}
            rowKey={({ id }) => id}
            renderRow={({ name, frameKind }) => <RowText title={name} aside={`${frameKind} →`} />}
            onOpen={({ id }) => on.onEnterFrame(id)}
          />
        </PanelGroup>
      )}
      <PanelGroup title="Audit">
        <Note tone={findings ? 'warning' : 'muted'}>{findings || 'No structural findings.'}</Note>
      </PanelGroup>
      {frame.parentFrameId !== null && (
        <AnchorInParent
          frame={frame}
          onPreview={on.onPreviewChildAnchor}
          onApply={on.onApplyChildAnchor}
          onSetManual={on.onSetChildAnchor}
        />
      )}
      <Note>Click a marker or terrain feature on the map to inspect it.</Note>
      {forecast && (
        <ConfirmDialog
          open={asksAboutVessel}
          title={`Make “${frame.name}” a vessel?`}
          description={forecast}
          confirmLabel="Make it a vessel"
          onOpenChange={setAsksAboutVessel}
          onConfirm={() => {
            setAsksAboutVessel(false);
            on.onSetFrameKind(frame.id, 'vessel');
          }}
        />
      )}
    </div>
  );
}
