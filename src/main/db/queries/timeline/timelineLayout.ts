/*
 * Stores one position per event in a table of its own, apart from the events' own order. Saving
 * adds or overwrites the positions given and leaves others alone; clearing drops them all.
 */
import type { EventOverride, TimelineLayout } from '../../../../shared/types/timeline/timeline';
import { getDatabase, inTransaction, schema } from '../../database';

/** Where the author dragged events to on the timeline. Nothing of the story changes with it. */

const { timelineLayout } = schema;

export function getTimelineLayout(): TimelineLayout {
  const rows = getDatabase().select().from(timelineLayout).all();
  return Object.fromEntries(rows.map(({ eventId, seqIndex }) => [eventId, seqIndex]));
}

export function saveEventPositions(overrides: readonly EventOverride[]): void {
  const updatedAt = new Date().toISOString();
  // One transaction, so a failure partway stores none of them. An id given twice keeps the later
  // position.
  inTransaction(() => {
    for (const { eventId, seqIndex } of overrides) {
      getDatabase()
        .insert(timelineLayout)
        .values({ eventId, seqIndex, updatedAt })
        .onConflictDoUpdate({ target: timelineLayout.eventId, set: { seqIndex, updatedAt } })
        .run();
    }
  });
}

export function clearTimelineLayout(): void {
  getDatabase().delete(timelineLayout).run();
}
