import { useLayoutEffect, useRef } from 'react';
import { isSettledReviewState } from '../../shared/facts/citationReview';
import { fieldLabel } from '../../shared/history/fieldLabels';
import { ListEnd } from '../components/facts/citations/ListEnd';
import { ReviewBar } from '../components/facts/citations/ReviewBar';
import { ReviewRow } from '../components/facts/citations/ReviewRow';
import { useCitationReview } from '../components/facts/citations/useCitationReview';
import { QueueList } from '../components/facts/QueueList';
import { Page } from '../components/shared/layout/Page';
import { PinnedBar } from '../components/shared/lists/PinnedBar';

/** The words that a reading gave as quotations and that the book doesn't hold, each beside what the book says there. */
export function CitationReviewPage() {
  const review = useCitationReview();
  const { choice, answer, selection } = review;
  const newestReview = useRef(review);
  useLayoutEffect(() => {
    newestReview.current = review;
  });
  const advice =
    choice === 'open'
      ? 'Every claim the tool made has either been found in your book or already looked at.'
      : 'Try a different filter.';
  return (
    <Page
      title="Quotes to check"
      purpose={
        <>
          The tool attributed these words to your book and could not find them on the page, or found them more than
          once. Nothing here is shown anywhere else as a quotation — that is already handled. This is where you can see
          what it claimed beside what the book says, and decide whether anything needs doing.
          <span className="block pt-1">
            Most of them will need nothing — accepting a quote as-is is the usual answer. Every option here keeps the
            claim; nothing on this page ever deletes anything.
          </span>
        </>
      }
    >
      <PinnedBar bar={<ReviewBar review={review} />}>
        {answer && (answer.total > 0 || !review.failure) && (
          <QueueList
            label="Claims"
            rows={answer.rows}
            selection={selection}
            labelOf={({ subjectKind, subjectRef, field }) => `Select ${subjectRef} ${fieldLabel(subjectKind, field)}`}
            isLocked={({ state }) => isSettledReviewState(state)}
            renderRow={(row) => <ReviewRow row={row} review={newestReview} />}
            empty={['Nothing to check here.', advice]}
          />
        )}
        {answer && answer.rows.length < answer.total && <ListEnd key={answer.rows.length} onNear={review.readMore} />}
      </PinnedBar>
    </Page>
  );
}
