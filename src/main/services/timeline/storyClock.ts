/*
 * Finds dates and durations in the text of the documents and decides which of them should stand on
 * the events whose scenes hold them. The story's year is read first, the clues are then grouped by
 * event, and each event is decided in memory. One report is handed down through these steps and
 * filled in as they go. Rows are written only at the very end, so a dry run takes the same path
 * and stops just before.
 */
import { type IndexedText, indexCodePoints } from '../../../shared/common/codePoints';
import { citedAtOf, type SceneSpan } from '../../../shared/identity/citedRanges';
import {
  classifyDateClue,
  pickEventDate,
  pickEventDateFirstInScene,
  scanClues,
} from '../../../shared/timeline/clockClues';
import { formatTimeAnchor, isCalendarDay } from '../../../shared/timeline/timeAnchors';
import type { ClockClue, ClockReport, ClueTally, DateValue } from '../../../shared/types/timeline/storyClock';
import { inTransaction } from '../../db/database';
import {
  type DatedEvent,
  documentTexts,
  type EventDate,
  hasColumns,
  listEventDates,
  readStoryYear,
  writeClockRow,
} from '../../db/queries/timeline/storyClock';

/** Writes the prose's own dates onto the events of their scenes. Only a date of its own does it change or take back. */

interface SceneClues {
  prose: IndexedText;
  clues: ClockClue[];
}

const NO_DATE_LEFT = 'its scene no longer holds a date';
/**
 * The setter stays 'clock' while the kind becomes null. A later run therefore no longer sees a
 * clock's date here: it doesn't clear or report the event twice, and it can still set a new date.
 */
const CLEARED = { timeAnchor: null, anchorKind: null, anchorSetBy: 'clock' } as const;

const noClues = (): ClueTally => ({ date: 0, rate: 0, duration: 0 });

const emptyReport = (storyYear: number | null): ClockReport => ({
  found: noClues(),
  resolved: noClues(),
  unresolved: noClues(),
  eventsDated: 0,
  eventsDurationed: 0,
  rowsWritten: 0,
  storyYear,
  set: [],
  cleared: [],
  keptAuthors: [],
  impossible: [],
});

/** By event id. A clue outside every scene is only counted, however near one lies. */
function gatherClues(spans: readonly SceneSpan[], report: ClockReport): Map<string, SceneClues> {
  const scenes = new Map<string, SceneClues>();
  for (const { id, content } of documentTexts()) {
    const prose = indexCodePoints(content);
    const ownSpans = spans.filter(({ documentId }) => documentId === id);
    for (const clue of scanClues(prose)) {
      const eventId = citedAtOf(ownSpans, id, clue.charStart, clue.charEnd)?.eventId;
      report.found[clue.kind] += 1;
      report[eventId ? 'resolved' : 'unresolved'][clue.kind] += 1;
      if (!eventId) continue;
      // A clue of any kind opens the entry, so a scene that holds only a duration is in the map
      // too.
      const scene = scenes.get(eventId) ?? { prose, clues: [] };
      scene.clues.push(clue);
      scenes.set(eventId, scene);
    }
  }
  return scenes;
}

function requireUpgradedSeries(): void {
  const refuse = (consequence: string) => {
    throw new Error(
      `This series has not been opened since Taleweft was updated, so ${consequence}. Open the series in the app once, close it, and run the clock again.`,
    );
  };
  if (!hasColumns('story_events', ['anchor_set_by'])) refuse('the clock cannot tell its own dates from yours');
  if (!hasColumns('record_saves', ['who', 'who_name', 'method'])) refuse('its History cannot record who changed what');
}

const anchorIn = (year: number | null, date: DateValue | null): string | null =>
  date && formatTimeAnchor({ ...date, year });

/** A date from before setters were kept is the clock's when it is what the clock of that time would have written. */
function isClocksDate({ timeAnchor, anchorKind, anchorSetBy }: EventDate, clues: ClockClue[], year: number | null) {
  if (anchorKind !== 'absolute_date') return false;
  if (anchorSetBy !== null) return anchorSetBy === 'clock';
  // With no setter on record, the date is worked out again from just those clues that have "of"
  // between spaces: "the 3rd of May" counts, "May 3" doesn't. If the result equals the stored
  // anchor, the date is the clock's. Otherwise it is kept as the author's.
  return anchorIn(year, pickEventDateFirstInScene(clues.filter(({ text }) => /\sof\s/i.test(text)))) === timeAnchor;
}

function whyUndated({ prose, clues }: SceneClues, storyYear: number | null): string[] {
  const lines = clues
    .filter((clue) => clue.kind === 'date')
    .map((clue) => {
      const { cls, why } = classifyDateClue(prose, clue, storyYear);
      return `"${clue.text.replace(/\s+/g, ' ')}" — ${cls}${why && ` (${why})`}`;
    });
  return lines.length > 0 ? lines : [NO_DATE_LEFT];
}

/** The anchor that the scene gives, or else why it gives none. */
function proposeAnchor(event: DatedEvent, scene: SceneClues, report: ClockReport) {
  const year = report.storyYear;
  const date = pickEventDate(scene.clues, scene.prose, year);
  if (!date) return { proposed: null, why: whyUndated(scene, year) };
  // A picked date can still be impossible, such as 30 February. It is then proposed as no date at
  // all, so an earlier date of the clock's is taken back with this reason.
  if (isCalendarDay({ ...date, year })) return { proposed: anchorIn(year, date), why: [] };
  const why = `its scene stands on ${anchorIn(year, date)}, a day that the calendar does not have`;
  report.impossible.push({ eventId: event.id, title: event.title, why });
  return { proposed: null, why: [why] };
}

/**
 * Handing back the very same `event` object means "no change", and decideChanges tests for exactly
 * that. A copy with equal values would be written as a change.
 */
function decideDate(event: DatedEvent, scene: SceneClues, report: ClockReport): EventDate {
  const { id: eventId, title, timeAnchor, anchorKind, anchorSetBy } = event;
  const { proposed, why } = proposeAnchor(event, scene, report);
  const isClocks = isClocksDate(event, scene.clues, report.storyYear);
  if (anchorSetBy === 'author' || (anchorKind === 'absolute_date' && !isClocks)) {
    // The scene may also propose nothing, and then `clockWould` is null.
    if (proposed !== timeAnchor) report.keptAuthors.push({ eventId, title, anchor: timeAnchor, clockWould: proposed });
    return event;
  }
  if (anchorKind === 'solved_date' || anchorKind === 'relative_label') return event;
  if (proposed !== null) {
    if (proposed !== timeAnchor) report.set.push({ eventId, title, was: timeAnchor, anchor: proposed });
    else if (isClocks) return event;
    // Reached with an equal anchor too, when the event had no absolute kind yet. It then gets its
    // kind and setter without an entry in `set`.
    return { ...event, timeAnchor: proposed, anchorKind: 'absolute_date', anchorSetBy: 'clock' };
  }
  if (!isClocks) return event;
  report.cleared.push({ eventId, title, was: timeAnchor, why });
  return { ...event, ...CLEARED };
}

/** The new dates of the events that change, by event id. */
function decideChanges(scenes: Map<string, SceneClues>, report: ClockReport): Map<string, EventDate> {
  const events = new Map(listEventDates().map((event) => [event.id, event]));
  const changes = new Map<string, EventDate>();
  for (const [eventId, scene] of scenes) {
    const event = events.get(eventId);
    if (!event) continue;
    // The first duration clue decides: a magnitude of 3 with the unit "hours" is stored as "3
    // hours". Without one the event keeps the duration it had.
    const lasts = scene.clues.find((clue) => clue.kind === 'duration')?.value;
    const duration = lasts ? `${lasts.magnitude} ${lasts.unit}` : event.duration;
    const date = decideDate(event, scene, report);
    if (date === event && duration === event.duration) continue;
    if (lasts) report.eventsDurationed += 1;
    changes.set(eventId, { ...date, duration });
  }
  // Events whose scenes gave no clue didn't come up in the loop above. Here the setter must be on
  // record as the clock, because without clues there is nothing to compare an older date with.
  for (const { id: eventId, title, timeAnchor, anchorKind, anchorSetBy, duration } of events.values()) {
    if (anchorKind !== 'absolute_date' || anchorSetBy !== 'clock' || scenes.has(eventId)) continue;
    report.cleared.push({ eventId, title, was: timeAnchor, why: [NO_DATE_LEFT] });
    changes.set(eventId, { ...CLEARED, duration });
  }
  report.eventsDated = report.set.length;
  return changes;
}

export function applyStoryClock(spans: readonly SceneSpan[], { dryRun = false } = {}): ClockReport {
  const report = emptyReport(readStoryYear());
  // Comes before the check for an upgraded series, so a database without these columns gets an
  // empty report and not a refusal.
  const hasEvents = hasColumns('story_events', ['id', 'time_anchor', 'anchor_kind', 'duration']);
  if (!hasEvents || !hasColumns('documents', ['id', 'content'])) return report;
  requireUpgradedSeries();
  const changes = decideChanges(gatherClues(spans, report), report);
  if (dryRun) return report;
  // One transaction for all the rows, so that a failure halfway doesn't leave some events on new
  // dates and others on old ones.
  inTransaction(() => {
    for (const [eventId, date] of changes) writeClockRow(eventId, date);
  });
  return { ...report, rowsWritten: changes.size };
}
