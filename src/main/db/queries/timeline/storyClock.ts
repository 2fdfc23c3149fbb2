/*
 * Reads what dating the story needs from the series database: the story year, the document texts,
 * each event's date fields, and a map of the absolute dates alone, filtered from that same event
 * listing. The one write goes back through the event history, under an actor fixed here, whatever
 * actor the surrounding work was given.
 */
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { getRawDatabase } from '../../database';
import { type EventActor, recordEventsWrite } from './eventHistory';

/** What the story clock and the voyages read, and the clock's one write. */

const CLOCK_ACTOR: EventActor = { who: 'tool', method: 'derived', act: 'clock' };

export type EventDate = Pick<StoryEvent, 'timeAnchor' | 'anchorKind' | 'anchorSetBy' | 'duration'>;
export type DatedEvent = EventDate & Pick<StoryEvent, 'id' | 'title'>;

export function hasColumns(table: string, columns: readonly string[]): boolean {
  const present = getRawDatabase().prepare('SELECT name FROM pragma_table_info(?)').pluck().all(table);
  return columns.every((column) => present.includes(column));
}

export function readStoryYear(): number | null {
  // Preparing a SELECT on a column that isn't there would throw, so the check comes first.
  if (!hasColumns('series_bible', ['story_year'])) return null;
  const year = getRawDatabase().prepare('SELECT story_year FROM series_bible').pluck().get();
  // No row, null, text or a fraction such as 12.5 all end as null.
  return Number.isInteger(year) ? Number(year) : null;
}

/** One at a time, since each may be a novel. */
export function* documentTexts(): Generator<{ id: string; content: string }> {
  const raw = getRawDatabase();
  const contentOf = raw.prepare<[string], string | null>('SELECT content FROM documents WHERE id = ?').pluck();
  for (const id of raw.prepare<[], string>('SELECT id FROM documents ORDER BY rowid').pluck().all()) {
    const content = contentOf.get(id);
    if (content) yield { id, content };
  }
}

export const listEventDates = (): DatedEvent[] =>
  getRawDatabase()
    .prepare<[], DatedEvent>(
      `SELECT id, title, time_anchor AS timeAnchor, anchor_kind AS anchorKind, anchor_set_by AS anchorSetBy, duration
       FROM story_events`,
    )
    .all();

/** By event id. Dates that were worked out are left out: a voyage is never measured against its own arithmetic. */
export const readAbsoluteAnchors = (): Map<string, string> =>
  new Map(
    listEventDates().flatMap(({ id, anchorKind, timeAnchor }) =>
      anchorKind === 'absolute_date' && timeAnchor ? [[id, timeAnchor] as const] : [],
    ),
  );

/**
 * Writes all four fields together, so a null clears what stood there: to change one, pass the
 * other three as they stand.
 */
export function writeClockRow(id: string, { timeAnchor, anchorKind, anchorSetBy, duration }: EventDate): void {
  const raw = getRawDatabase();
  recordEventsWrite(raw, [id], CLOCK_ACTOR, () =>
    raw
      .prepare(
        `UPDATE story_events SET time_anchor = ?, anchor_kind = ?, anchor_set_by = ?, duration = ?,
           updated_at = datetime('now') WHERE id = ?`,
      )
      .run(timeAnchor, anchorKind, anchorSetBy, duration, id),
  );
}
