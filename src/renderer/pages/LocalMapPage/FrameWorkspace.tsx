import { useEffect, useRef, useState } from 'react';
import { TIMELINE_TAB } from '../../../shared/app/links';
import { frameBoardCounts } from '../../../shared/audits/boardCounts';
import { localColumnPanel } from '../../../shared/map/drawing/timelineTab';
import type { FrameGlyph, FrameMover } from '../../../shared/map/movement/choreography';
import { MOVEMENT_FINDING_KIND_BY_MAP } from '../../../shared/types/audits/findingDismissal';
import { VesselProposalPanel } from '../../components/map/findings/proposals/VesselProposalPanel';
import { type ColumnTab, MapColumn } from '../../components/map/MapColumn';
import { MapLegend } from '../../components/map/MapLegend';
import { MapNotice } from '../../components/map/MapNotice';
import { FollowedMoverLine } from '../../components/map/movers/MoverSelectedBlock';
import { OpenMoverList } from '../../components/map/movers/OpenMoverList';
import { useMoverEditor } from '../../components/map/movers/useMoverEditor';
import { ArmedLine } from '../../components/map/places/ArmedLine';
import { SceneReadout, StoryPlaybackBar } from '../../components/map/playback/StoryPlaybackBar';
import { type Choreography, useStage } from '../../components/map/playback/useChoreography';
import { useFrameChoreography } from '../../components/map/playback/useFrameChoreography';
import { Note } from '../../components/shared/status/Note';
import { useAddressKeys } from '../../hooks/useAddressKeys';
import { useFindingDismissals } from '../../hooks/useFindingDismissals';
import { AttentionTab } from './AttentionTab';
import { FrameBar } from './FrameBar';
import { FrameMap } from './FrameMap';
import { InspectorTab } from './InspectorTab';
import { TimelineTab } from './TimelineTab';
import type { FrameReading } from './useFrameReading';
import type { FrameTools } from './useFrameTools';
import { useMapView } from './useMapView';
import type { OpenFrame } from './useOpenFrame';
import { usePlacing } from './usePlacing';

const ATTENTION_TAB = 'attention';
type Tab = 'inspector' | typeof ATTENTION_TAB | typeof TIMELINE_TAB | 'vessels';

/** The map of the open frame with the story playing on it, and the column of tabs beside it. */
export function FrameWorkspace({
  open,
  reading,
  tools,
}: {
  open: OpenFrame;
  reading: FrameReading;
  tools: FrameTools;
}) {
  const { frameId, openFrame, error } = open;
  const { data, played } = reading;
  const view = useMapView(frameId, data);
  const placing = usePlacing(open, reading, view);
  const mapColumn = useRef<HTMLDivElement>(null);

  const [tab, setTab] = useState<Tab>('inspector');
  useAddressKeys((keys) => {
    const tabId = keys.get('tab');
    if (tabId === TIMELINE_TAB || tabId === ATTENTION_TAB) setTab(tabId);
  });

  const c = useFrameChoreography({
    movement: played?.movement ?? null,
    story: played?.story ?? null,
    error: played ? null : error,
  });
  const ed = useMoverEditor({
    c,
    nameOfPlace: (placeId) => placeNameOf(reading, placeId),
    reread: reading.rereadMap,
    openTimelineTab: () => setTab(TIMELINE_TAB),
    moveArmed: view.moveArmed,
    setMoveArmed: view.setMoveArmed,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each frame
  useEffect(ed.reset, [frameId]);

  const board = useFindingDismissals(MOVEMENT_FINDING_KIND_BY_MAP['local-map']);
  const findingCount = frameBoardCounts(reading.audit, board.dismissedIds).total;

  function handleOpenAttentionScene(seqIndex: number): void {
    c.scrubTo(seqIndex);
    setTab(TIMELINE_TAB);
  }

  // The edit queue tells the receipt itself.
  const queueIsShown = tab === 'inspector' && view.editing;
  const tabs: ColumnTab<Tab>[][] = [
    [
      {
        id: 'inspector',
        label: 'Inspector',
        content: <InspectorTab {...{ reading, view, placing, tools }} onOpenFrame={openFrame} />,
      },
      {
        id: ATTENTION_TAB,
        label: 'To place',
        badge: { count: reading.attention?.places.length ?? 0 },
        content: <AttentionTab {...{ reading, view, placing }} onOpenScene={handleOpenAttentionScene} />,
      },
    ],
    [
      {
        id: TIMELINE_TAB,
        label: 'Timeline',
        badge: { count: findingCount },
        isKept: ed.editorOpen,
        content: <TimelineTab key={frameId} {...{ reading, ed, board, findingCount }} onCentre={view.centreOn} />,
      },
      { id: 'vessels', label: 'Vessels', content: <VesselProposalPanel onPromoted={tools.handleVesselsPromoted} /> },
    ],
  ];

  return (
    <div className="flex h-full">
      <div ref={mapColumn} className="flex min-w-0 grow flex-col overflow-y-auto">
        <FrameBar {...{ data, view, tools }} onOpenFrame={openFrame} />
        <FrameMap {...{ data, view, placing, ed }} moverFeed={c.moverFeed} onOpenFrame={openFrame}>
          <Told isFailure text={error} onDismiss={() => open.setError(null)} />
          <Told text={tools.reparentOpen ? null : tools.frameNote} onDismiss={tools.clearFrameNote} />
          <Told text={queueIsShown ? null : placing.receipt} onDismiss={() => placing.setReceipt(null)} />
          {view.placing !== null && (
            <ArmedLine onCancel={() => view.setPlacing(null)}>
              {`Click the map where ${placing.placingName ?? 'the place'} belongs, or press Enter to put it in the middle.`}
            </ArmedLine>
          )}
        </FrameMap>
        {/* In a narrow window it would take four lines from the map. */}
        <div className="@max-3xl:hidden">
          <MapLegend signs={['place', 'provisional', 'nested map', 'character or item', 'group or vessel']}>
            {view.editing && <span>Drag a place or press arrows to move it; click ground for a new one.</span>}
          </MapLegend>
        </div>
        <StoryPlaybackBar c={c} readout={<Readout c={c} />} />
      </div>
      <MapColumn<Tab>
        panel={localColumnPanel(tab)}
        availablePx={() => mapColumn.current?.clientWidth ?? Number.NaN}
        rows={tabs}
        chosen={tab}
        onChoose={setTab}
        above={
          <>
            <OpenMoverList ed={ed} />
            {tab !== TIMELINE_TAB && <FollowedMoverLine ed={ed} />}
          </>
        }
      />
    </div>
  );
}

const Told = ({ text, isFailure, onDismiss }: { text: string | null; isFailure?: boolean; onDismiss(): void }) =>
  text && (
    <MapNotice role={isFailure ? 'alert' : 'status'} onDismiss={onDismiss}>
      <Note tone={isFailure ? 'danger' : 'plain'}>{text}</Note>
    </MapNotice>
  );

/** The story also stops at places that are no members of the frame. */
function placeNameOf({ data, joinable }: FrameReading, placeId: string): string | undefined {
  const hasId = ({ id }: { id: string }) => id === placeId;
  return (data?.places.find(hasId) ?? joinable?.framelessPlaces.find(hasId))?.name;
}

function Readout({ c }: { c: Choreography<FrameMover, FrameGlyph> }) {
  const { offStage, offMap } = useStage(c, (stage) => ({
    offStage: stage.offStage,
    offMap: stage.movers.filter(({ inExtent }) => !inExtent).length,
  }));
  return (
    <>
      <SceneReadout c={c} />
      {offMap > 0 && <span title="They stand beyond the edges of this map">{` · ${offMap} off this map`}</span>}
      {offStage > 0 && (
        <span title="Not in the story yet, or at a place that this map can’t show">{` · ${offStage} off stage`}</span>
      )}
    </>
  );
}
