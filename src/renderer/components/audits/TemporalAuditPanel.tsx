import { liveFindings } from '../../../shared/audits/boardCounts';
import { counted } from '../../../shared/common/counted';
import type { TemporalAudit, TemporalFindingKind } from '../../../shared/types/audits/audit';
import type { FindingDismissals } from '../../hooks/useFindingDismissals';
import { FindingActions, FindingCounts } from '../shared/findings/FindingActions';
import { Note } from '../shared/status/Note';
import { AuditFrame } from './frame/AuditFrame';
import { FindingCard } from './frame/FindingCard';
import { FindingsByReality } from './frame/FindingGroups';
import { WholeStoryNote } from './WholeStoryNote';

const KIND = 'temporal';

const KIND_LABEL: Record<TemporalFindingKind, string> = {
  'ordering-conflict': 'Ordering conflicts',
  'presence-overlap': 'Presence overlaps',
  'reveal-before-setup': 'Reveal before setup',
  'rate-contradiction': 'Rate contradicts the dates',
};

const nothingOutstanding = (setAside: number): string =>
  setAside === 0
    ? 'No temporal conflicts found ✓'
    : `Board clear ✓ — nothing outstanding, and ${counted(setAside, 'finding')} set aside below.`;

/** The contradictions in time. The audit is null while the page reads it. */
export function TemporalAuditPanel({
  audit,
  board,
  isBesideChapter = false,
  onFocus,
}: {
  audit: TemporalAudit | null;
  board: FindingDismissals;
  /** The drawing shows the story as of a chapter. */
  isBesideChapter?: boolean;
  onFocus(eventId: string): void;
}) {
  const live = liveFindings(audit?.findings, board.dismissedIds);
  const setAside = board.dismissed.length;
  return (
    <AuditFrame
      title="Temporal audit"
      aside={audit && <FindingCounts active={live.length} dismissed={setAside} />}
      board={board}
      findingKind={KIND}
    >
      {!audit && <Note>Running temporal checks…</Note>}
      {audit && live.length === 0 && <Note tone="success">{nothingOutstanding(setAside)}</Note>}
      {isBesideChapter && live.length > 0 && <WholeStoryNote />}
      <FindingsByReality
        findings={live}
        labels={KIND_LABEL}
        renderFinding={({ id, title, detail, crossVariant, eventId }) => (
          <FindingCard title={title} detail={detail} crossVariant={crossVariant}>
            <FindingActions
              finding={{ id, onInvestigate: eventId ? () => onFocus(eventId) : undefined }}
              findingKind={KIND}
              busy={board.busy}
              onDismiss={board.dismiss}
            />
          </FindingCard>
        )}
      />
    </AuditFrame>
  );
}
