/*
 * Offers the buttons under a finding, the message for a ruling that failed, and the line that
 * counts findings. Both rulings go through the one `onDismiss`, and differ only in the reason sent
 * with it. Whether a ruling is under way and whether it failed are told from outside, as nothing
 * here keeps state.
 */
import type { MouseEvent } from 'react';
import { counted } from '../../../../shared/common/counted';
import { INTENDED_REASON } from '../../../../shared/types/audits/findingDismissal';
import type { FindingDismissals } from '../../../hooks/useFindingDismissals';
import { Button } from '../buttons/Button';
import { Note } from '../status/Note';

interface Finding {
  id: string;
  /** Opens what the finding is about. */
  onInvestigate?(): void;
  /**
   * This and `subjectRef` are passed on to `onDismiss` as they are, and play no part in what is
   * drawn.
   */
  subjectKind?: string;
  subjectRef?: string;
}

/**
 * The keys are also the words on the buttons, so a new button needs its hint here before it
 * compiles.
 */
const HINTS = {
  Investigate: 'Open the thing this finding is about, so you can see it in context.',
  'Not relevant':
    'Not something you need to act on. Nothing is deleted and nothing about your story changes — the finding simply stops asking for attention, and you can bring it back from “Not relevant” below.',
  Intended:
    'You meant this. Nothing is deleted and nothing about your story changes — the finding stops asking for attention, is listed below as intended, and you can put it back.',
};

/** What the author can do with a finding, of whichever audit. */
export function FindingActions({
  finding: { id, onInvestigate, subjectKind, subjectRef },
  findingKind,
  busy,
  onDismiss,
  intended = false,
}: {
  finding: Finding;
  findingKind: string;
  busy: boolean;
  onDismiss: FindingDismissals['dismiss'];
  /** For what she may have written on purpose. */
  intended?: boolean;
}) {
  // `busy && label` gives false while idle and the button's own label while busy. `void` drops
  // whatever the action returns, so a promise is not awaited here.
  const button = (label: keyof typeof HINTS, act: () => unknown) => (
    <Button small className="px-2!" hint={HINTS[label]} busy={busy && label} onClick={() => void act()}>
      {label}
    </Button>
  );
  // The row around them may have a click of its own.
  const keepFromRow = (event: MouseEvent): void => event.stopPropagation();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only hears its buttons
    <div onClick={keepFromRow} className="relative flex flex-wrap gap-1.5">
      {onInvestigate && button('Investigate', onInvestigate)}
      {button('Not relevant', () => onDismiss(id, subjectKind, subjectRef))}
      {intended && button('Intended', () => onDismiss(id, subjectKind, subjectRef, INTENDED_REASON))}
      <span className="sr-only">{findingKind}</span>
    </div>
  );
}

/**
 * The sentence brings its own full stop, so one at the end of the error is cut: "Disk full."
 * becomes "… — Disk full. Nothing was changed." Only null hides the note; an empty error would
 * still show it.
 */
export const FindingActionsError = ({ error }: { error: string | null }) =>
  error !== null && (
    <Note role="alert" tone="warning">
      {`Could not record that ruling — ${error.replace(/\.$/, '')}. Nothing was changed.`}
    </Note>
  );

/**
 * The active count is shown even at 0, the other only above it.
 */
export const FindingCounts = ({ active, dismissed }: { active: number; dismissed: number }) => (
  <span className="text-sm tabular-nums">
    {counted(active, 'finding')}
    {dismissed > 0 && <span className="text-muted">{` · ${dismissed} set aside`}</span>}
  </span>
);
