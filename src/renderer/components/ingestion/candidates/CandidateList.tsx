import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { inWords, isFinished, RULINGS, titleOf } from '../../../../shared/ingestion/reviewWords';
import {
  CANDIDATES_A_PAGE,
  type CandidateListing,
  type CandidateRow,
} from '../../../../shared/types/ingestion/candidate';
import { Button, IconButton } from '../../shared/buttons/Button';
import { RowText } from '../../shared/lists/RowText';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Empty } from '../../shared/status/Loaded';
import { Note } from '../../shared/status/Note';
import { currentRowIn } from './rulingKeys';
import { StatusBadge } from './StatusBadge';
import type { CandidateReview } from './useCandidateReview';

interface ListProps {
  review: CandidateReview;
  listing: CandidateListing;
}

/** The rows scroll above the bar that acts on the ticked ones. */
export function CandidateList({ review, listing }: ListProps) {
  const { selected, select, ticks, tickedCount } = review;
  const isAllTicked = listing.selectable > 0 && tickedCount >= listing.selectable;
  const scroller = useRef<HTMLDivElement>(null);
  const shownFilter = review.listing.data?.filter;
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows begin at the top, and the same ones stay put
  useEffect(() => {
    scroller.current?.scrollTo(0, 0);
  }, [shownFilter, listing.page]);
  // The buttons for the ticks go with them, and the author goes on in the row where she was.
  const backToList = () => currentRowIn(scroller.current)?.focus({ preventScroll: true });

  return (
    <div className="flex h-full flex-col">
      <div ref={scroller} data-takes-rulings className="@container/rows min-h-32 grow basis-0 overflow-y-auto">
        {listing.matching === 0 && (
          <div className="p-3">
            <Empty>No candidate matches these filters.</Empty>
          </div>
        )}
        <VirtualList
          label="Candidates"
          rows={listing.rows}
          rowKey={({ id }) => id}
          chosen={selected?.id}
          followsChosen
          onOpen={select}
          rowEvents={(row) => ({ onFocus: () => select(row) })}
          ticks={{ of: ticks, labelOf: (row) => `Tick ${titleOf(row)}` }}
          renderRow={(row) => <RowText title={titleOf(row)} muted={isFinished(row)} aside={<RowFacts row={row} />} />}
        />
      </div>
      <div className="space-y-2 border-t border-border px-3 py-2 text-sm">
        {tickedCount > 0 && <TickActions review={review} onPress={backToList} />}
        <div className="flex flex-wrap items-center gap-2">
          <Button small disabled={listing.selectable === 0} onClick={isAllTicked ? ticks.clear : review.tickAll}>
            {isAllTicked ? 'Clear these' : `Select all ${listing.selectable.toLocaleString()} shown`}
          </Button>
          <Pager review={review} listing={listing} />
        </div>
      </div>
    </div>
  );
}

/** Most candidates are graded high for both, which tells her nothing. */
const RowFacts = ({ row }: { row: CandidateRow }) => (
  <span className="flex items-baseline gap-3">
    <span title={`Quality ${row.qualityGrade}, relevance ${row.relevanceGrade}`}>
      {inWords(row.candidateType)}
      {(row.qualityGrade !== 'high' || row.relevanceGrade !== 'high') && (
        <span className="@max-lg/rows:hidden">{` · ${row.qualityGrade} / ${row.relevanceGrade}`}</span>
      )}
    </span>
    <span className="min-w-16 text-right">
      <StatusBadge candidate={row} muted={isFinished(row)} />
    </span>
  </span>
);

function TickActions({ review, onPress }: { review: CandidateReview; onPress(): void }) {
  const { ticks, tickedCount, doBulkStatus } = review;
  return (
    <fieldset aria-label="The ticked candidates" onClickCapture={onPress} className="flex flex-wrap items-center gap-2">
      <Note role="status" tone="plain">
        <span className="pr-1 font-medium">{`${tickedCount.toLocaleString()} selected:`}</span>
      </Note>
      {RULINGS.map(({ status, label, hint }) => (
        <Button small key={status} hint={hint} onClick={() => doBulkStatus(status)}>
          {label}
        </Button>
      ))}
      <Button small tone="quiet" onClick={ticks.clear}>
        Clear
      </Button>
    </fieldset>
  );
}

function Pager({ review: { turnTo }, listing: { page, rows, matching } }: ListProps) {
  if (matching <= CANDIDATES_A_PAGE) return null;
  const first = page * CANDIDATES_A_PAGE + 1;
  const last = first + rows.length - 1;
  return (
    <div className="ml-auto flex items-center gap-1 text-muted tabular-nums">
      <IconButton
        small
        icon={ChevronLeft}
        label="Previous page"
        disabled={page === 0}
        onClick={() => turnTo(page - 1)}
      />
      {`${first.toLocaleString()}–${last.toLocaleString()} of ${matching.toLocaleString()}`}
      <IconButton
        small
        icon={ChevronRight}
        label="Next page"
        disabled={last >= matching}
        onClick={() => turnTo(page + 1)}
      />
    </div>
  );
}
