import { CITATION_VERDICTS } from '../../../../shared/facts/citationReview';
import {
  alreadyScannedNote,
  rescanHint,
  VERDICT_ACTIONS,
  withdrawalForecast,
} from '../../../../shared/facts/citationWords';
import { Button } from '../../shared/buttons/Button';
import { ConfirmDialog } from '../../shared/dialogs/ConfirmDialog';
import { Choice, optionsOf } from '../../shared/fields/Choice';
import { BACK_TO_LIST } from '../../shared/lists/PinnedBar';
import { Failure } from '../../shared/status/Failure';
import { Code, Note } from '../../shared/status/Note';
import type { CitationReview } from './useCitationReview';
import { VerdictButtons } from './VerdictButtons';

const CHOICES = [
  ...optionsOf<string>({
    open: 'Not looked at',
    reviewed: 'Reviewed',
    resolved: 'Resolved',
    recovered: 'Found by the tool',
    all: 'All',
  }),
  ...CITATION_VERDICTS.map((value) => ({ value, label: VERDICT_ACTIONS[value].label })),
];

function countWords({ answer, choice, failure }: CitationReview): string {
  if (!answer) return failure ? '' : 'Loading…';
  const total = `${answer.total.toLocaleString()} shown`;
  return choice === 'open' ? total : `${total} · ${answer.openCount.toLocaleString()} of them not looked at`;
}

/** All that stays in view above the claims. */
export function ReviewBar({ review }: { review: CitationReview }) {
  const { choice, answer, selection, notice, refusal, failure } = review;
  const openCount = answer?.openCount ?? 0;
  return (
    <>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <Choice small hideLabel label="Which rows to show" value={choice} options={CHOICES} onChange={review.choose} />
        <p className="grow text-sm text-muted tabular-nums">{countWords(review)}</p>
        <Rescan review={review} />
      </div>
      <div className="flex flex-wrap gap-1.5">
        <VerdictButtons
          {...BACK_TO_LIST}
          count={selection.ids.size}
          disabled={selection.ids.size === 0}
          onFile={(verdict) => review.disposition([...selection.ids], verdict)}
        />
        <Button
          small
          tone="quiet"
          disabled={openCount === 0}
          hint="Select every row currently listed. This selects; it does not act."
          onClick={review.selectAllOpen}
        >
          {`Select all ${openCount.toLocaleString()}`}
        </Button>
      </div>
      <Failure sentence={refusal} />
      <Failure sentence={failure && `Could not read the review queue: ${failure}`} onRetry={review.retry} />
      {notice && (
        <Note role="status" tone="plain">
          {notice}
        </Note>
      )}
      <ConfirmDialog
        open={review.doomed !== null}
        title="Withdraw support?"
        description={withdrawalForecast(review.doomed?.length ?? 0)}
        confirmLabel="Withdraw support"
        onOpenChange={() => void review.answerDoomed(false)}
        onConfirm={() => void review.answerDoomed(true)}
      />
    </>
  );
}

function Rescan({ review: { preview, isRescanning, rescan, choice, choose } }: { review: CitationReview }) {
  if (!preview || preview.eligible + preview.alreadyScanned === 0) return null;
  const { eligible, alreadyScanned, model } = preview;
  return (
    <>
      <Button
        small
        disabled={eligible === 0 || model === ''}
        busy={isRescanning && 'Re-scanning…'}
        hint={rescanHint(preview)}
        onClick={rescan}
      >
        <span>
          {`Re-scan ${eligible.toLocaleString()} with `}
          <Code>{model || '(no model)'}</Code>
        </span>
      </Button>
      {alreadyScanned > 0 && (
        <p className="basis-full text-sm text-muted">
          {alreadyScannedNote(preview)}{' '}
          {choice !== 'rescan_requested' && (
            <Button tone="link" onClick={() => choose('rescan_requested')}>
              Show the answers
            </Button>
          )}
        </p>
      )}
    </>
  );
}
