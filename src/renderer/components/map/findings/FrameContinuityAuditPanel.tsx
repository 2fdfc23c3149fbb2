/*
 * Draws the movement audit of one local map from a result that may still be null. A single test
 * sorts that result into three displays: still loading, no scale to judge by, or judged, and only
 * the last shows counts, findings and warnings. Each live finding goes to the shared
 * MovementFinding card, with a line of measures and sometimes a badge added. Dismissals belong to
 * the board that the caller passes in, so the panel keeps no state of its own.
 */
import { frameBoardCounts } from '../../../../shared/audits/boardCounts';
import { whyNoneJudged } from '../../../../shared/audits/legJudgement';
import type { FrameAuditResult, FrameFinding } from '../../../../shared/types/audits/audit';
import { AuditFrame } from '../../audits/frame/AuditFrame';
import { FindingFact } from '../../audits/frame/FindingCard';
import { FindingGroup, FindingsByReality } from '../../audits/frame/FindingGroups';
import { FindingCounts } from '../../shared/findings/FindingActions';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Badge } from '../../shared/status/Chip';
import { Note } from '../../shared/status/Note';
import { KIND, KIND_LABEL, LegBasisLine, labelsOf, type MovementBoardProps, MovementFinding } from './MovementFinding';

/**
 * Depends on no props, so one element made at load serves each approximate finding.
 */
const APPROXIMATE = (
  <Badge
    tone="warning"
    hint="One endpoint is positioned only on the globe, so its place on this map was folded down through the region's globe anchor — a planar approximation, not exact frame algebra. The contradiction is real; the exact numbers are not."
  >
    approx
  </Badge>
);

/** A map without a scale can still have legs that story time judged, and those are worth showing. */
const cannotBeJudged = ({ extentDiagonal, warnings, findings, legBasis }: FrameAuditResult): boolean =>
  extentDiagonal === null &&
  warnings.some((warning) => /no scale to measure/i.test(warning)) &&
  findings.length === 0 &&
  legBasis.storyTime + legBasis.sceneOrder === 0;

/** Where nobody's move was judged, and something is listed as not checked, nothing speaks for the map. */
function NoFindings({ audit: { legBasis, warnings } }: { audit: FrameAuditResult }) {
  // Asked first, because a reason why no leg was judged has to win over the success note.
  const whyNone = whyNoneJudged(legBasis);
  if (whyNone) return <Note tone="warning">{whyNone}</Note>;
  // With storyTime 0, sceneOrder 0 and two warnings this is false and no note is drawn; the two
  // warnings still appear in the "Not checked" group. With the same zero counts and no warnings it
  // is true.
  const isChecked = legBasis.storyTime + legBasis.sceneOrder > 0 || warnings.length === 0;
  return isChecked && <Note tone="success">No local continuity issues found ✓</Note>;
}

/**
 * A distanceLocal of 12.34, extentDiagonals of 1.5 and toScene of 7 read "12.3 frame units · 1.50×
 * map width · scene 7".
 */
const measuresOf = ({ distanceLocal, extentDiagonals, judgement }: FrameFinding): string =>
  `${distanceLocal.toFixed(1)} frame units · ${extentDiagonals.toFixed(2)}× map width · scene ${judgement.toScene}`;

/** The moves on one local map that can't have happened. The audit is null while the page reads it. */
export function FrameContinuityAuditPanel({
  audit,
  onFocusFinding,
  ...boardProps
}: MovementBoardProps<FrameFinding> & { audit: FrameAuditResult | null; onFocusFinding(finding: FrameFinding): void }) {
  // Taken from boardProps and not from the parameter list, so that boardProps stays whole and can
  // be spread into each MovementFinding.
  const { board, events } = boardProps;
  // The live findings fill the list, while total decides whether NoFindings is shown and what the
  // heading counts. This runs before the loading check, so frameBoardCounts is also called with a
  // null audit.
  const { live, total } = frameBoardCounts(audit, board.dismissedIds);
  // The null test has to come first, because cannotBeJudged destructures its argument and would
  // throw on null. TypeScript also follows the test through this constant, which is why the JSX
  // under isJudged reads audit without checking it again.
  const isJudged = audit !== null && !cannotBeJudged(audit);
  return (
    <AuditFrame
      title="Local continuity"
      aside={isJudged && <FindingCounts active={total} dismissed={board.dismissed.length} />}
      board={board}
      findingKind={KIND}
      labelFor={labelsOf(audit?.findings, events)}
    >
      {!audit && <Note>Running continuity checks…</Note>}
      {audit && !isJudged && (
        <Note tone="warning">
          This frame has no terrain and no placed members, so it has no extent — there is no scale to measure distance
          against, and no continuity verdict can honestly be given.
        </Note>
      )}
      {isJudged && (
        <>
          {total === 0 && <NoFindings audit={audit} />}
          <LegBasisLine legBasis={audit.legBasis} />
          <FindingsByReality
            findings={live}
            labels={KIND_LABEL}
            renderFinding={(finding) => (
              <MovementFinding
                {...boardProps}
                finding={finding}
                badge={finding.confidence === 'approximate' && APPROXIMATE}
                measures={measuresOf(finding)}
                onInvestigate={() => onFocusFinding(finding)}
              />
            )}
          />
          <NotChecked warnings={audit.warnings} />
          {audit.extentDiagonal !== null && (
            <FindingFact>
              {`Distances are EUCLIDEAN, in this frame’s own units (never degrees of arc). This map is ${Math.round(audit.extentDiagonal)} units across the diagonal.`}
            </FindingFact>
          )}
        </>
      )}
    </AuditFrame>
  );
}

/**
 * Each warning is paired with its index, which becomes the row key: two warnings may have the same
 * text and would clash if keyed by it. An empty list draws no group at all.
 */
const NotChecked = ({ warnings }: { warnings: readonly string[] }) =>
  warnings.length > 0 && (
    <FindingGroup caption="Not checked" count={warnings.length}>
      <VirtualList
        look="lines"
        label="Not checked"
        rows={[...warnings.entries()]}
        rowKey={([at]) => String(at)}
        renderRow={([, warning]) => <Note tone="warning">{warning}</Note>}
      />
    </FindingGroup>
  );
