/*
 * Turns one movement finding into a card with its facts, its actions and links to its ends, and
 * supplies the labels and basis line that go around such cards. A board spreads its own props into
 * MovementFinding and adds what differs, such as a badge or measures. Nothing is stored here:
 * dismissing goes to the board, and opening an end or investigating goes back through callbacks.
 */
import type { ReactNode } from 'react';
import { type FindingEnd, findingLabel } from '../../../../shared/audits/findingEnds';
import { legBasisWords } from '../../../../shared/audits/legJudgement';
import type {
  FrameFinding,
  LegBasisCounts,
  LegJudgement,
  SpatialFinding,
  SpatialFindingKind,
} from '../../../../shared/types/audits/audit';
import { MOVEMENT_FINDING_KIND_BY_MAP } from '../../../../shared/types/audits/findingDismissal';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import type { FindingDismissals } from '../../../hooks/useFindingDismissals';
import { FindingCard, FindingFact } from '../../audits/frame/FindingCard';
import { FindingActions } from '../../shared/findings/FindingActions';
import { FindingEndLinks } from './FindingEndLinks';

/** What the continuity audits of the globe and of a local map have in common. */

export const KIND = MOVEMENT_FINDING_KIND_BY_MAP.globe;

/**
 * Being a Record over the union, this fails to compile when a new SpatialFindingKind has no label.
 */
export const KIND_LABEL: Record<SpatialFindingKind, string> = {
  'impossible-travel': 'Impossible travel',
  'instantaneous-bilocation': 'Instantaneous bilocation',
};

/**
 * Code that takes this union can read only the fields that both kinds of finding have.
 */
type AnyFinding = SpatialFinding | FrameFinding;

/**
 * Generic, so that onOpenEnd hands a board its own type of finding and not the union.
 */
export interface MovementBoardProps<Finding> {
  /** The page holds it, because it counts the findings too. */
  board: FindingDismissals;
  /** In story order. */
  events: readonly StoryEvent[];
  /**
   * May be left out, and then FindingEndLinks receives undefined in place of a handler.
   */
  onOpenEnd?(finding: Finding, end: FindingEnd): void;
}

/** Names a finding that was set aside, as long as the audit still finds it. */
export const labelsOf =
  (findings: readonly AnyFinding[] | undefined, events: readonly StoryEvent[]) => (findingId: string) => {
    // While the audit is null there is no list to search, and a dismissed finding that the audit
    // no longer reports has no match. Both cases give undefined instead of a label.
    const finding = findings?.find(({ id }) => id === findingId);
    return finding && findingLabel(finding, events);
  };

function JudgementLine({ judgement: { paceLine, judgedFrom, carrierPace } }: { judgement: LegJudgement }) {
  // A judgedFrom of "Ann" and a carrierPace of "riding" add "Judged from Ann’s stop (riding)."
  // after the pace line. Without judgedFrom the carrier's pace is dropped too, since it only
  // qualifies that sentence.
  const pace = carrierPace ? ` (${carrierPace})` : '';
  return <FindingFact>{judgedFrom ? `${paceLine} Judged from ${judgedFrom}’s stop${pace}.` : paceLine}</FindingFact>;
}

export function LegBasisLine({ legBasis }: { legBasis: LegBasisCounts }) {
  // When there are no words for the counts, the falsy value is returned and React draws no line.
  const words = legBasisWords(legBasis);
  return words && <FindingFact>{words}</FindingFact>;
}

export function MovementFinding<Finding extends AnyFinding>({
  finding,
  board,
  events,
  onOpenEnd,
  onInvestigate,
  badge,
  measures,
}: MovementBoardProps<Finding> & { finding: Finding; onInvestigate(): void; badge?: ReactNode; measures?: string }) {
  const { id, title, detail, judgement, crossVariant, entityKind, entityRef } = finding;
  const facts = (
    <>
      {measures && <FindingFact>{measures}</FindingFact>}
      <JudgementLine judgement={judgement} />
    </>
  );
  // The end links know only which end was clicked, so the finding is bound to the callback here.
  // The check before it keeps a missing onOpenEnd missing, where a bare wrapper would look like a
  // working handler and throw on click.
  return (
    <FindingCard title={title} aside={badge} detail={detail} facts={facts} crossVariant={crossVariant}>
      <FindingActions
        intended
        finding={{ id, onInvestigate, subjectKind: entityKind, subjectRef: entityRef }}
        findingKind={KIND}
        busy={board.busy}
        onDismiss={board.dismiss}
      />
      <FindingEndLinks finding={finding} events={events} onOpenEnd={onOpenEnd && ((end) => onOpenEnd(finding, end))} />
    </FindingCard>
  );
}
