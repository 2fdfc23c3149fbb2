import { useRef } from 'react';
import { auditBadge } from '../../../shared/audits/auditFetchState';
import { RIGHT_TAB_LABELS, type RightTab, rightTabRows } from '../../../shared/map/drawing/mapRightTabs';
import { globeColumnPanel, playbackVisible } from '../../../shared/map/drawing/timelineTab';
import { isSelectable } from '../../../shared/map/places/refBatch';
import { type ColumnTab, MapColumn } from '../../components/map/MapColumn';
import { FollowedMoverLine } from '../../components/map/movers/MoverSelectedBlock';
import { OpenMoverList } from '../../components/map/movers/OpenMoverList';
import { StoryPlaybackBar } from '../../components/map/playback/StoryPlaybackBar';
import { Page } from '../../components/shared/layout/Page';
import { Failure } from '../../components/shared/status/Failure';
import { GlobeArea } from './GlobeArea';
import { HeaderControls } from './HeaderControls';
import { AuditTab } from './tabs/AuditTab';
import { InspectorTab } from './tabs/InspectorTab';
import { MoversTab } from './tabs/MoversTab';
import { LocationsTab, SourcesTab } from './tabs/readingTabs';
import { ScenesTab } from './tabs/ScenesTab';
import { TimelineTab } from './tabs/TimelineTab';
import { useGlobePage } from './useGlobePage';

/** Where everything lies and where everyone is, scene by scene. */
export function MapViewPage() {
  const jobs = useGlobePage();
  const { map, view, audits } = jobs;
  const { choreo, moverEd } = jobs.movers;
  const { rightTab } = view;
  const globeSide = useRef<HTMLDivElement>(null);

  const tabs: Record<RightTab, Omit<ColumnTab<RightTab>, 'id' | 'label'>> = {
    inspector: { content: <InspectorTab {...jobs} /> },
    audit: { content: <AuditTab {...jobs} />, badge: auditBadge(audits.auditSections) },
    scenes: { content: <ScenesTab {...jobs} />, badge: { count: map.linkRows?.filter(isSelectable).length ?? 0 } },
    unplaced: { content: <MoversTab {...jobs} />, badge: { count: map.unplaced.length } },
    sources: { content: <SourcesTab {...jobs} /> },
    locations: { content: <LocationsTab {...jobs} /> },
    timeline: { content: <TimelineTab {...jobs} />, isKept: moverEd.editorOpen },
  };

  return (
    <Page fill title="Globe" actions={<HeaderControls {...jobs} />}>
      <div className="flex h-full">
        <div ref={globeSide} className="@container/globe relative flex min-w-0 grow flex-col overflow-y-auto">
          {map.error && (
            <div className="p-3">
              <Failure sentence={`The map could not be loaded: ${map.error}`} onRetry={() => void map.load()} />
            </div>
          )}
          <GlobeArea {...jobs} />
          {playbackVisible(rightTab) && <StoryPlaybackBar c={choreo} />}
        </div>
        <MapColumn
          panel={globeColumnPanel(rightTab)}
          availablePx={() => globeSide.current?.clientWidth ?? Number.NaN}
          rows={rightTabRows().map((row) => row.map((id) => ({ id, label: RIGHT_TAB_LABELS[id], ...tabs[id] })))}
          chosen={rightTab}
          onChoose={view.setRightTab}
          above={
            <>
              <OpenMoverList ed={moverEd} />
              {rightTab !== 'timeline' && <FollowedMoverLine ed={moverEd} />}
            </>
          }
        />
      </div>
    </Page>
  );
}
