import { isInertQuery } from '../../../../shared/common/listSearch';
import { TIMELINE_SEARCH_NOUN, timelineEventHaystack } from '../../../../shared/map/drawing/timelineTab';
import { sceneLabel } from '../../../../shared/map/movement/moverStops';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { Stack } from '../../shared/layout/Stack';
import { ListSearch } from '../../shared/lists/ListSearch';
import { useListSearch } from '../../shared/lists/useListSearch';
import { VirtualList } from '../../shared/lists/VirtualList';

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
  return (
    <Stack>
      <ListSearch label="Search the timeline" placeholder="Search scenes, people, places, dates…" {...box} />
      {!isInertQuery(query) && rows.length > 0 && (
        <VirtualList
          key={query}
          label="Matching scenes"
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
      )}
    </Stack>
  );
}
