import { groupBy } from '../common/groupBy';
import { closeGroups } from '../records/variantGroups';
import type { StoryEvent } from '../types/timeline/timeline';
import { DAY_MS, hasTimeOfDay, parseAnchor } from './timeAnchors';

type DatedEvent = Pick<StoryEvent, 'id' | 'seqIndex' | 'timeAnchor' | 'anchorKind' | 'participants'>;

/** A day alone says no more than that the two may have met. */
const statedTimeOf = ({ anchorKind, timeAnchor }: DatedEvent): number | null =>
  anchorKind === 'absolute_date' && hasTimeOfDay(timeAnchor) ? parseAnchor(timeAnchor) : null;

/** The events of each day that the story tells at one stretch. */
function stretchesOfDays<Event extends DatedEvent>(events: readonly Event[]): Event[][] {
  const stretches: { day: number; told: Event[] }[] = [];
  for (const event of events) {
    const instant = event.anchorKind === 'absolute_date' ? parseAnchor(event.timeAnchor) : null;
    if (instant === null) continue;
    const day = Math.floor(instant / DAY_MS);
    const last = stretches.at(-1);
    if (last?.day === day) last.told.push(event);
    else stretches.push({ day, told: [event] });
  }
  return stretches.map(({ told }) => told);
}

/** How often the stated time has run back, up to each of the events. */
function roundsIn(events: readonly DatedEvent[]): number[] {
  let [round, latest] = [0, Number.NEGATIVE_INFINITY];
  return events.map((event) => {
    const time = statedTimeOf(event);
    if (time === null) return round;
    if (time < latest) round += 1;
    latest = time;
    return round;
  });
}

/**
 * Of a day that somebody lives at least three times in a row, the round in which each event happens, by its id. A day that
 * runs back only once is a flashback or a slip, and one that several people live through in turn is told from each of them.
 * Takes the events in story order.
 */
export function roundsOfLoops(events: readonly DatedEvent[]): Map<string, string> {
  const loops = stretchesOfDays(events).filter((told) => {
    const lives = told.flatMap((event) =>
      event.participants.flatMap(({ entityKind, entityRef, role }) =>
        entityKind === 'character' && role !== 'mentioned' ? { entityRef, event } : [],
      ),
    );
    return [...groupBy(lives, ({ entityRef }) => entityRef).values()].some(
      (life) => (roundsIn(life.map(({ event }) => event)).at(-1) ?? 0) > 1,
    );
  });
  return new Map(
    loops.flatMap((told, loop) => {
      const rounds = roundsIn(told);
      return told.map(({ id }, at) => [id, `${loop}:${rounds[at]}`] as const);
    }),
  );
}

/**
 * The moments of the story that several events share: their position, or the date and the time that they state. Takes the
 * events in story order.
 */
export function sharedMoments<Event extends DatedEvent>(events: readonly Event[]): Event[][] {
  const rounds = roundsOfLoops(events);
  const timed = events.filter((event) => statedTimeOf(event) !== null);
  const alike = [
    ...groupBy(events, ({ seqIndex }) => seqIndex).values(),
    ...groupBy(timed, (event) => `${statedTimeOf(event)} ${rounds.get(event.id)}`).values(),
  ];
  const links = alike.flatMap(([first, ...others]) => others.map(({ id }) => ({ refA: first?.id ?? '', refB: id })));
  const momentOf = new Map(closeGroups(links).flatMap((ids) => ids.map((id) => [id, ids] as const)));
  return [
    ...groupBy(
      events.filter(({ id }) => momentOf.has(id)),
      ({ id }) => momentOf.get(id),
    ).values(),
  ];
}
