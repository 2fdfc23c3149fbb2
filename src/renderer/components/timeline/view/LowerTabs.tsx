import { useState } from 'react';
import { useNavigate } from 'react-router';
import { recordRoute } from '../../../../shared/app/links';
import { liveFindings } from '../../../../shared/audits/boardCounts';
import { counted } from '../../../../shared/common/counted';
import { arrangementInForceName } from '../../../../shared/disclosure/readingOrder';
import { eventTitle } from '../../../../shared/timeline/storyEvents';
import { SPINE_ORDER_NAME } from '../../../../shared/types/sections/arrangement';
import type { EventVariantAudit } from '../../../../shared/types/timeline/eventAuthoring';
import { useFindingDismissals } from '../../../hooks/useFindingDismissals';
import { useRequest } from '../../../hooks/useRequest';
import { ExposureAuditPanel } from '../../audits/ExposureAuditPanel';
import { TemporalAuditPanel } from '../../audits/TemporalAuditPanel';
import { TabBar } from '../../shared/layout/TabBar';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { GatherPanel } from './GatherPanel';
import type { TimelineData, TimelineStore } from './useTimelineData';
import type { TimelineSelection } from './useTimelineSelection';
import type { ToldOrderLens } from './useToldOrder';

function VariantLinks({ audit: { linkCount, groupCount, orphans } }: { audit: EventVariantAudit }) {
  if (orphans.length === 0) {
    return <Note>{`Variant links: ${linkCount} across ${counted(groupCount, 'scene')} · no orphans`}</Note>;
  }
  return (
    <Note tone="warning">
      {`${counted(orphans.length, 'orphaned variant link')} — a linked scene was removed by a re-derive. The link was kept, not deleted; unlink it from the surviving scene.`}
    </Note>
  );
}

/** What lies beneath the inspector: the backstory of the selected event, and the two audits. */
export function LowerTabs({
  data,
  store,
  told: { lens, request, chapterFilter },
  selection: { selected, selectAndFocus },
}: {
  data: TimelineData;
  store: Pick<TimelineStore, 'attach' | 'detach' | 'revealsStored' | 'dragsStored'>;
  told: ToldOrderLens;
  selection: TimelineSelection;
}) {
  const navigate = useNavigate();
  const [tab, setTab] = useState('gather');
  // They stand here, and not in the panels, since what is set aside no longer counts on a tab either.
  const [temporalBoard, exposureBoard] = [useFindingDismissals('temporal'), useFindingDismissals('exposure')];
  const temporalAudit = useRequest(
    () => taleweft.timeline.audit(),
    [],
    [data.events, store.revealsStored, store.dragsStored],
  );
  const exposure = useRequest(async () => {
    if (tab !== 'exposure' || request?.ask === false) return null;
    const { disclosure } = taleweft;
    return request
      ? disclosure.exposureAudit(lens.bookId, request.arrangementId)
      : disclosure.exposureAudit(lens.bookId);
  }, [lens.offering]);

  function choose(id: string): void {
    setTab(id);
    if (id === 'exposure') exposure.reload();
  }
  const openSubject = (kind: string, ref: string, editorTab?: string) =>
    navigate(
      kind === 'search' ? `/search?q=${encodeURIComponent(ref)}` : recordRoute('character_profile', ref, editorTab),
    );

  const gather = (
    <GatherPanel
      selected={selected}
      catalog={data.catalog}
      attachments={data.attachments}
      onAttach={store.attach}
      onDetach={store.detach}
    />
  );
  const temporal = (
    <>
      <Failure sentence={temporalAudit.failure} onRetry={temporalAudit.reload} />
      <TemporalAuditPanel
        audit={temporalAudit.data}
        board={temporalBoard}
        isBesideChapter={chapterFilter !== null}
        onFocus={selectAndFocus}
      />
      <VariantLinks audit={data.variantAudit} />
    </>
  );
  const exposed = (
    <>
      <Failure sentence={exposure.failure} />
      <ExposureAuditPanel
        audit={exposure.failure ? null : exposure.data}
        board={exposureBoard}
        onRefresh={exposure.reload}
        onOpenSubject={openSubject}
        selectedRefs={selected?.participants.map(({ entityRef }) => entityRef) ?? []}
        selectionLabel={selected && eventTitle(selected)}
        orderNotice={request?.ask === false ? request.notice : null}
        orderName={arrangementInForceName(lens.arrangements ?? [], lens.arrangementId, SPINE_ORDER_NAME)}
      />
    </>
  );
  return (
    <TabBar
      label="Backstory and audits"
      chosen={tab}
      onChoose={choose}
      tabs={[
        { id: 'gather', label: 'Gather', content: gather },
        {
          id: 'audit',
          label: 'Audit',
          count: liveFindings(temporalAudit.data?.findings, temporalBoard.dismissedIds).length,
          content: temporal,
        },
        {
          id: 'exposure',
          label: 'Exposure',
          count: liveFindings(exposure.data?.findings, exposureBoard.dismissedIds).length,
          content: exposed,
        },
      ].map((each) => ({ ...each, transient: true }))}
    />
  );
}
