import { isInertQuery } from '../../../../shared/common/listSearch';
import { TIMELINE_SEARCH_NOUN, timelineEventHaystack } from '../../../../shared/map/drawing/timelineTab';
import { sceneLabel } from '../../../../shared/map/movement/moverStops';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { Stack } from '../../shared/layout/Stack';
import { ListSearch } from '../../shared/lists/ListSearch';
import { useListSearch } from '../../shared/lists/useListSearch';
import { VirtualList } from '../../shared/lists/VirtualList';

/**
 * Over what stands beneath it, and seen only while a key has led there. Whoever doesn't see the drawing has no other way
 * to its scenes than a list.
 */
const UNSEEN =
  'absolute inset-x-0 z-raised h-px overflow-hidden rounded-md bg-surface-raised opacity-0 shadow-raised outline outline-transparent focus-within:h-auto focus-within:opacity-100';

export function TimelineEventSearch({
  events,
  onPick,
  pickTitle,
}: {
  events: readonly StoryEvent[];
  onPick(event: StoryEvent): void;
  /** What a press on a result does. */
  pickTitle: string;
}) {
  const { rows, query, box } = useListSearch(events, timelineEventHaystack, TIMELINE_SEARCH_NOUN);
  if (events.length === 0) return null;
  const isSearching = !isInertQuery(query);
  const list = rows.length > 0 && (
    <VirtualList
      key={query}
      label={isSearching ? 'Matching scenes' : 'All scenes'}
      look="plain"
      height="short"
      rows={rows}
      rowKey={({ id }) => id}
      onOpen={onPick}
      rowEvents={() => ({ title: pickTitle })}
      renderRow={({ timeAnchor, title, participants }) => (
        <>
          <span className="block font-serif text-sm text-text-strong">{sceneLabel(timeAnchor, title)}</span>
          <span className="block truncate text-xs text-muted">
            {participants.map(({ entityRef }) => entityRef).join(', ')}
          </span>
        </>
      )}
    />
  );
  return (
    <div className="relative">
      <Stack>
        <ListSearch label="Search the timeline" placeholder="Search scenes, people, places, dates…" {...box} />
        {isSearching && list}
      </Stack>
      {!isSearching && <div className={UNSEEN}>{list}</div>}
    </div>
  );
}
