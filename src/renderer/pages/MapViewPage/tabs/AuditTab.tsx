/*
 * Draws the audit column of the map page: an index of the audit sections on top, a block for each
 * of them below, and at the end a search for carrier proposals that starts on request. The index
 * is made from `auditSections`, and a click on a row scrolls to the block that registered its
 * element under the same section id. Data and handlers come in through the page's jobs. The column
 * itself holds just two things: the elements of its blocks, and whether the proposals were asked
 * for.
 */
import { useMemo, useRef, useState } from 'react';
import { TIMELINE_TAB } from '../../../../shared/app/links';
import { auditColumnHeadline, auditSectionSummaries } from '../../../../shared/map/worklists/mapAudit';
import type { PendingMerge } from '../../../../shared/types/map/places';
import { scrollBehaviour } from '../../../appearance';
import { CarrierAuditPanel } from '../../../components/map/findings/CarrierAuditPanel';
import { MovementFindingsPointer } from '../../../components/map/findings/MovementFindingsPointer';
import { CarrierProposalPanel } from '../../../components/map/findings/proposals/CarrierProposalPanel';
import { TraversalAuditPanel } from '../../../components/map/findings/TraversalAuditPanel';
import { MapAuditPanel } from '../../../components/map/places/MapAuditPanel';
import { Button } from '../../../components/shared/buttons/Button';
import { Callout } from '../../../components/shared/status/Callout';
import { TONE_TEXT } from '../../../components/shared/tones';
import type { AuditSectionId } from '../useAudits';
import type { Jobs } from '../useGlobePage';

/** The proposals open at the very end of the column, where only their heading would show. */
function bringToTop(element: HTMLElement | null): void {
  // Used as a ref callback, so React calls it with the element on mount and with null on unmount,
  // which the `?.` lets pass. It must keep one identity: an arrow written inline would run at each
  // render and pull the column back while the author scrolls.
  element?.scrollIntoView({ block: 'start' });
}

export function AuditTab(jobs: Jobs<'map' | 'view' | 'audits' | 'writes' | 'placement' | 'registration' | 'movers'>) {
  const { map, view, audits, writes, placement, registration, movers } = jobs;
  const { auditSections, boards } = audits;
  // A ref and not state, since the elements are read only in a click and storing them must not
  // cause a render.
  const auditRefs = useRef<Partial<Record<AuditSectionId, HTMLElement | null>>>({});
  // While no leverage has been read, `useMapData` hands out one shared empty list, so this map
  // isn't built anew at each render.
  const leverageById = useMemo(() => new Map(map.leverage.map((row) => [row.placeId, row])), [map.leverage]);
  // Looking for them reads every scene, so it waits to be asked.
  const [showsProposals, setShowsProposals] = useState(false);

  // Each render makes new callbacks, so React clears an entry with null and fills it again in the
  // same commit. A click comes later and finds the element.
  const targetOf = (id: AuditSectionId) => (element: HTMLElement | null) => {
    auditRefs.current[id] = element;
  };

  // The carriers panel gets null while `movement` is unread, and an empty list once it is read
  // without carrier findings. The two must stay apart, or the panel couldn't tell waiting from
  // nothing found.
  return (
    <div className="divide-y divide-border *:py-4 *:first:pt-0">
      <nav aria-label="Audits">
        <p className="pb-1 font-semibold text-text-strong">{auditColumnHeadline(auditSections)}</p>
        {auditSectionSummaries(auditSections).map(({ id, label, note, failed, quiet }) => (
          <Button
            key={id}
            small
            tone="quiet"
            className="w-full justify-between! font-normal!"
            onClick={() => auditRefs.current[id]?.scrollIntoView({ behavior: scrollBehaviour(), block: 'start' })}
          >
            <span className="text-text">{label}</span>
            <span className={quiet ? '' : TONE_TEXT[failed ? 'danger' : 'accent']}>{note}</span>
          </Button>
        ))}
      </nav>
      <div ref={targetOf('structure')} className="space-y-3">
        <MapAuditPanel
          data={map.data}
          leverage={leverageById}
          duplicates={map.duplicates}
          justPlaced={placement.justPlaced}
          onFocus={view.handleAuditFocus}
          onOpenInspector={view.openInInspector}
          onPlace={placement.handlePlaceRequest}
          onAutoPlace={registration.handleOfferRegistration}
          onSetCanon={writes.handleSetCanon}
          onMerge={writes.handleMerge}
          onUnmerge={writes.handleUnmerge}
        />
        <PendingMerges merges={map.pendingMerges} />
      </div>
      <div ref={targetOf('continuity')}>
        <MovementFindingsPointer
          title="Continuity"
          active={audits.continuity}
          setAside={boards.continuity.dismissed.length}
          onOpen={() => view.setRightTab(TIMELINE_TAB)}
        />
      </div>
      <div ref={targetOf('traversal')}>
        <TraversalAuditPanel
          state={audits.traversalAudit}
          board={boards.traversal}
          onFocusPlace={view.handleSpatialFocus}
          onRetry={audits.recheckTraversal}
        />
      </div>
      <div ref={targetOf('carriers')}>
        <CarrierAuditPanel findings={map.movement && (map.movement.carrierFindings ?? [])} board={boards.carriers} />
      </div>
      <div>
        {showsProposals ? (
          <div ref={bringToTop} className="min-h-96">
            <CarrierProposalPanel onCarriersChanged={() => void view.attempt(movers.rereadMap)} />
          </div>
        ) : (
          <Button small onClick={() => setShowsProposals(true)}>
            Look for groups that travel together
          </Button>
        )}
      </div>
    </div>
  );
}

/**
 * Draws nothing for an empty list. Each merge becomes one line: survivor A with B and C still
 * doubled reads "A = B = C". The closing sentence brings its own line break, because the joined
 * lines end without one.
 */
const PendingMerges = ({ merges }: { merges: readonly PendingMerge[] }) =>
  merges.length > 0 && (
    <Callout title="Merged, but still drawn apart">
      {merges.map(({ survivor, stillDoubled }) => [survivor, ...stillDoubled].join(' = ')).join('\n')}
      {'\nRe-derive joins the places that it made. One that you created or imported keeps its own dot.'}
    </Callout>
  );
