import { useEffect, useEffectEvent, useState } from 'react';
import { toldInChapter } from '../../../../shared/timeline/timelineFilters';
import type { TimelineAsOfEntry } from '../../../../shared/types/disclosure/storyAsOf';
import { ArrangementPicker, BookPicker } from '../../disclosure/Pickers';
import { Button } from '../../shared/buttons/Button';
import { Choice } from '../../shared/fields/Choice';
import { FloatingPanel } from '../../shared/layout/FloatingPanel';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Note } from '../../shared/status/Note';
import type { ToldOrderLens } from './useToldOrder';

const ALL_CHAPTERS = '__all__';

/** The book, the reading order and the chapter as of which the timeline is read. */
export function ReaderLensBar({
  toldLens,
  eventCount,
  hiddenIds,
  onFocus,
  onToggleUnplaceable,
}: {
  toldLens: ToldOrderLens;
  eventCount: number;
  /** The events of another reality. */
  hiddenIds: ReadonlySet<string>;
  onFocus(eventId: string): void;
  onToggleUnplaceable(): void;
}) {
  const { lens, toldOrder, asOfView, chapterFilter, notice } = toldLens;
  const { books, bookId, offering } = lens;
  const cutoffs = offering?.cutoffs ?? [];
  const bookTitle = books?.find(({ id }) => id === bookId)?.title;
  const shownIn = (chapterId: string): string[] =>
    toldOrder ? toldInChapter(toldOrder, chapterId).filter((id) => !hiddenIds.has(id)) : [];

  /** The chapter whose first event is still to be shown: it may be chosen before the told order is read. */
  const [chosen, setChosen] = useState<string | null>(null);
  const showFirstOf = useEffectEvent((chapterId: string) => {
    setChosen(null);
    const [eventId] = shownIn(chapterId);
    if (eventId) onFocus(eventId);
  });
  useEffect(() => {
    if (chosen !== null && toldOrder) showFirstOf(chosen);
  }, [chosen, toldOrder]);
  function choose(chapterId: string): void {
    toldLens.chooseChapter(chapterId === ALL_CHAPTERS ? null : chapterId);
    setChosen(chapterId);
  }
  if (books?.length === 0 && !notice) return null;

  const hasLimits = Boolean(asOfView?.tally.unordered || offering?.skipped);
  // The row keeps its height while it is read and when the tally grows, or the drawing would jump under the pointer.
  return (
    <div className="flex min-h-9 flex-wrap items-center gap-x-3 gap-y-1">
      <BookPicker small books={books ?? []} selectedId={bookId} onSelect={lens.chooseBook} />
      <ArrangementPicker
        small
        arrangements={lens.arrangements ?? []}
        selectedId={lens.arrangementId}
        onSelect={lens.chooseArrangement}
      />
      {cutoffs.length > 0 && (
        <div className="max-w-56" title={`Chapters come from “${bookTitle}”`}>
          <Choice
            label="Chapter"
            hideLabel
            small
            value={toldLens.pickedChapter ?? ALL_CHAPTERS}
            options={[
              { value: ALL_CHAPTERS, label: 'All chapters (no filter)' },
              ...cutoffs.map(({ chapterId, label }) => ({ value: chapterId, label })),
            ]}
            onChange={choose}
          />
        </div>
      )}
      {asOfView && (
        <p className={`grow text-sm leading-4 text-muted tabular-nums ${hasLimits ? '' : 'basis-32'}`}>
          {chapterFilter !== null && `${shownIn(chapterFilter).length} shown · `}
          <span
            className="inline-block"
            title={chapterFilter === null ? `By the end of “${bookTitle}”` : undefined}
          >{`${asOfView.tally.told.toLocaleString()} of ${eventCount.toLocaleString()} told by here`}</span>
          {asOfView.tally.unordered > 0 && (
            <>
              {' · '}
              <Button
                tone="link"
                className="border-0!"
                hint="These events could not be placed in the told order at all. Click to read why."
                onClick={onToggleUnplaceable}
              >
                {`${asOfView.tally.unordered} cannot be placed`}
              </Button>
            </>
          )}
          {offering && offering.skipped > 0 && (
            <span title={offering.skippedReason}>{` · ${offering.skipped} chapter(s) offer no cutoff`}</span>
          )}
        </p>
      )}
      {notice && (
        <p
          role="status"
          title={offering?.refusal ?? notice}
          className={`min-w-0 grow basis-48 text-sm ${offering?.refusal ? 'truncate text-muted' : 'text-warning-text'}`}
        >
          {notice}
        </p>
      )}
    </div>
  );
}

export function UnplaceableEvents({
  entries,
  onPick,
  onClose,
}: {
  entries: readonly TimelineAsOfEntry[];
  onPick(eventId: string): void;
  onClose(): void;
}) {
  function pick({ eventId }: TimelineAsOfEntry): void {
    onPick(eventId);
    onClose();
  }
  return (
    <FloatingPanel
      title={`${entries.length} event(s) cannot be placed in the told order`}
      corner="top-right"
      onClose={onClose}
    >
      <Note>
        These are neither told nor untold. Putting them in either would be a guess — one hides a scene your reader has
        already read, the other shows one they have not.
      </Note>
      <VirtualList
        label="Events that cannot be placed"
        rows={entries}
        rowKey={({ eventId }) => eventId}
        onOpen={pick}
        renderRow={({ title, reason }) => (
          <>
            <span className="block font-serif text-text-strong">{title.trim() || '(untitled event)'}</span>
            <span className="block text-sm text-muted">{reason}</span>
          </>
        )}
      />
    </FloatingPanel>
  );
}
