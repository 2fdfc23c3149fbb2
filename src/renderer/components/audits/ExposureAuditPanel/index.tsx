import { useState } from 'react';
import { liveFindings } from '../../../../shared/audits/boardCounts';
import { counted } from '../../../../shared/common/counted';
import type { ExposureAudit, ExposureFinding } from '../../../../shared/types/disclosure/disclosure';
import type { FindingDismissals } from '../../../hooks/useFindingDismissals';
import { Button } from '../../shared/buttons/Button';
import { optionsOf } from '../../shared/fields/Choice';
import { Segments } from '../../shared/fields/Segments';
import { Callout } from '../../shared/status/Callout';
import { Note } from '../../shared/status/Note';
import { AuditFrame } from '../frame/AuditFrame';
import { FindingRow, KIND, type OpenSubject } from './FindingRow';
import { ByPlace, ByType, Unordered } from './sections';

const ORDERS = { place: 'By place in the book', type: 'By type' };

/** Where the reader is told too late, or never, what the bible treats as known. */
export function ExposureAuditPanel({
  audit,
  board,
  onRefresh,
  onOpenSubject,
  selectedRefs,
  selectionLabel,
  orderNotice,
  orderName,
}: {
  /** Null while it is read, and under an `orderNotice`. */
  audit: ExposureAudit | null;
  board: FindingDismissals;
  onRefresh(): void;
  onOpenSubject: OpenSubject;
  /** The participants of the selected event, and its title. */
  selectedRefs: readonly string[];
  selectionLabel: string | null;
  /** Why the chosen reading order can't be used. */
  orderNotice?: string | null;
  orderName?: string | null;
}) {
  const [order, setOrder] = useState<keyof typeof ORDERS>('type');
  const [wantsSelectionOnly, setSelectionOnly] = useState(false);
  const selectionOnly = wantsSelectionOnly && Boolean(selectionLabel);

  const isMarked = ({ subjectRef, relatedRef }: ExposureFinding): boolean =>
    selectedRefs.some((ref) => ref === subjectRef || ref === relatedRef);
  const live = liveFindings(audit?.findings, board.dismissedIds);
  const list = {
    findings: selectionOnly ? live.filter(isMarked) : live,
    renderFinding: (finding: ExposureFinding) => (
      <FindingRow finding={finding} marked={isMarked(finding)} board={board} onOpenSubject={onOpenSubject} />
    ),
  };

  const aside = (
    <>
      {audit && <span>{counted(live.length, 'finding')}</span>}
      <Button small tone="quiet" onClick={onRefresh}>
        Refresh
      </Button>
    </>
  );
  return (
    <AuditFrame title="Exposure audit" aside={aside} board={board} findingKind={KIND}>
      {audit && (
        <Note>{`Over ${counted(audit.pairsExamined, 'persona link')} and ${counted(audit.triplesExamined, 'disclosure record')}.`}</Note>
      )}
      {audit && live.length > 0 && (
        <div className="flex flex-wrap items-end justify-between gap-2">
          <Segments<keyof typeof ORDERS> label="Order:" value={order} options={optionsOf(ORDERS)} onChange={setOrder} />
          {selectionLabel && (
            <Button
              small
              tone={selectionOnly ? 'accent' : 'plain'}
              aria-pressed={selectionOnly}
              hint={`Findings naming anyone in “${selectionLabel}”`}
              onClick={() => setSelectionOnly(!selectionOnly)}
            >
              {`Selection only · ${audit.findings.filter(isMarked).length}`}
            </Button>
          )}
        </div>
      )}
      {orderNotice && (
        <Callout tone="warning" title={orderNotice}>
          The checks below are not shown because they could not be ordered under the arrangement you chose. Pick a
          different reading order above, or give that arrangement an order.
        </Callout>
      )}
      {audit && !orderNotice && orderName && <Note>{`Ordered under ${orderName}`}</Note>}
      {!audit && !orderNotice && (
        <Note>
          Running exposure checks… If this does not resolve, this build’s preload predates the exposure audit channel
          and the panel has nothing to read.
        </Note>
      )}
      {audit && (
        <>
          {order === 'type' ? (
            <ByType checks={audit.checks} selectionOnly={selectionOnly} {...list} />
          ) : (
            <ByPlace {...list} />
          )}
          <Unordered audit={audit} />
        </>
      )}
    </AuditFrame>
  );
}
