import { groupBy } from '../common/groupBy';
import { closeGroups } from '../records/variantGroups';
import { type DatedEvent, roundsOfLoops } from './loops';
import { hasTimeOfDay, parseAnchor } from './timeAnchors';

/** A day alone says no more than that the two may have met. */
const statedTimeOf = ({ anchorKind, timeAnchor }: DatedEvent): number | null =>
  anchorKind === 'absolute_date' && hasTimeOfDay(timeAnchor) ? parseAnchor(timeAnchor) : null;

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
