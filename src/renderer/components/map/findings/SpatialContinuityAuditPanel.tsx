/*
 * Draws the movement audit of the globe, with findings split by spatialBoardCounts. Contradictions
 * and cross-variant findings form the main list, while those put down to one vessel drawn twice
 * stand in a group of their own, outside the active count. The same labels and card renderer serve
 * both lists. With a null audit only the loading note is added to the frame, and dismissals stay
 * in the board that the caller owns.
 */
import { spatialBoardCounts } from '../../../../shared/audits/boardCounts';
import { whyNoneJudged } from '../../../../shared/audits/legJudgement';
import { counted } from '../../../../shared/common/counted';
import type { SpatialAuditResult, SpatialFinding } from '../../../../shared/types/audits/audit';
import { AuditFrame } from '../../audits/frame/AuditFrame';
import { FindingGroup, FindingsByReality, KindGroups } from '../../audits/frame/FindingGroups';
import { FindingCounts } from '../../shared/findings/FindingActions';
import { Note } from '../../shared/status/Note';
import { KIND, KIND_LABEL, LegBasisLine, labelsOf, type MovementBoardProps, MovementFinding } from './MovementFinding';

function NoFindings({ audit: { legsMeasured, legBasis } }: { audit: SpatialAuditResult }) {
  // Measured legs make an empty result meaningful, so only they earn the success note. Without
  // them, a reason from whyNoneJudged comes next, and "Nothing to check" is left for when there is
  // none.
  if (legsMeasured > 0) {
    return <Note tone="success">{`No spatial continuity issues in ${counted(legsMeasured, 'move')} ✓`}</Note>;
  }
  const whyNone = whyNoneJudged(legBasis);
  return whyNone ? (
    <Note tone="warning">{whyNone}</Note>
  ) : (
    <Note>
      Nothing to check — no character or item in this series moves between two places that are both on the globe. This
      is not a clean bill of health; there was nothing to measure.
    </Note>
  );
}

/** The moves on the globe that can't have happened. The audit is null while it runs. */
export function SpatialContinuityAuditPanel({
  audit,
  onFocusPlace,
  ...boardProps
}: MovementBoardProps<SpatialFinding> & { audit: SpatialAuditResult | null; onFocusPlace(placeName: string): void }) {
  const { board, events } = boardProps;
  // Called with a null audit too, so the counts can be read below before the audit has arrived.
  const counts = spatialBoardCounts(audit, board.dismissedIds);
  const { sameVessel } = counts;
  const groups = {
    labels: KIND_LABEL,
    // Investigating leads to toPlace, the end of the move, and passes it by name.
    renderFinding: (finding: SpatialFinding) => (
      <MovementFinding {...boardProps} finding={finding} onInvestigate={() => onFocusPlace(finding.toPlace)} />
    ),
  };
  // With 3 counted findings and 2 of the same vessel, the heading gives 3 as active and adds "· 2
  // explained". While the audit is null there is no heading count, so a running audit can't be
  // taken for an empty one.
  const aside = audit && (
    <span>
      <FindingCounts active={counts.counted} dismissed={board.dismissed.length} />
      {sameVessel.length > 0 && <span className="text-muted">{` · ${sameVessel.length} explained`}</span>}
    </span>
  );
  // NoFindings depends on total and not on counted. When only same-vessel findings exist, total is
  // above zero and counted is zero, so the note about vessels appears in place of a success note.
  return (
    <AuditFrame
      title="Continuity"
      aside={aside}
      board={board}
      findingKind={KIND}
      labelFor={labelsOf(audit?.findings, events)}
    >
      {!audit && <Note>Running continuity checks…</Note>}
      {audit && counts.total === 0 && <NoFindings audit={audit} />}
      {audit && <LegBasisLine legBasis={audit.legBasis} />}
      {counts.total > 0 && counts.counted === 0 && (
        <Note>
          Nothing here contradicts itself. Everything below is a vessel drawn in more than one place, which the app can
          explain — see the section at the bottom.
        </Note>
      )}
      <FindingsByReality {...groups} findings={[...counts.contradictions, ...counts.crossVariant]} />
      {sameVessel.length > 0 && (
        <FindingGroup
          apart
          caption="One vessel, drawn twice"
          count={sameVessel.length}
          note="Not counted above, and not a contradiction. These places are aboard the same vessel, which has no recorded position at that point in the story — so each is drawn where it last was. Give the vessel a position and everything aboard it will share it."
        >
          <KindGroups {...groups} findings={sameVessel} />
        </FindingGroup>
      )}
    </AuditFrame>
  );
}
