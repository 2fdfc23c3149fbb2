import { groupBy } from '../../../../shared/common/groupBy';
import { isAuthoredEvent, type StoryEvent } from '../../../../shared/types/timeline/timeline';
import { type IdParts, nameKey } from './eventIds';

/**
 * Finds the stored events of an arc's points, both in story order: a point is known by its description, and a reworded one
 * by the point before it.
 */
function matchPoints(points: readonly IdParts[], events: readonly StoryEvent[]): Map<IdParts, StoryEvent> {
  const matches = new Map<IdParts, StoryEvent>();
  const freeEvents = new Set(events);
  function match(point: IdParts, event: StoryEvent | undefined): void {
    if (event && freeEvents.delete(event)) matches.set(point, event);
  }
  for (const point of points) {
    const isOfPoint = (event: StoryEvent) => freeEvents.has(event) && event.description === point.description;
    match(point, events.find(isOfPoint));
  }
  let nextEvent: StoryEvent | undefined = events[0];
  for (const point of points) {
    if (!matches.has(point)) match(point, nextEvent);
    const event = matches.get(point);
    nextEvent = event && events[events.indexOf(event) + 1];
  }
  return matches;
}

/**
 * The ids of the events of all arcs' points. They follow the rename of an arc, and a point that is added takes none from
 * its neighbours, whose dates hang on them.
 */
export function escalationIds(
  sources: readonly IdParts[],
  rowById: ReadonlyMap<string, StoryEvent>,
): Map<IdParts, string> {
  const isPointEvent = ({ id, occurredKind }: StoryEvent) => occurredKind === 'arc' && !isAuthoredEvent(id);
  const eventsOf = groupBy([...rowById.values()].filter(isPointEvent), ({ occurredRef }) => nameKey(occurredRef ?? ''));
  const points = sources.filter(({ idEnding }) => idEnding !== undefined);
  const ids = new Map<IdParts, string>();
  for (const [arc, itsPoints] of groupBy(points, ({ occurredRef }) => nameKey(occurredRef))) {
    for (const [point, { id }] of matchPoints(itsPoints, eventsOf.get(arc) ?? [])) ids.set(point, id);
  }
  const takenIds = new Set([...rowById.keys()]);
  for (const point of points) {
    if (ids.has(point)) continue;
    let stem = point.idStem;
    while (takenIds.has(stem + point.idEnding)) stem += '+';
    takenIds.add(stem + point.idEnding);
    ids.set(point, stem + point.idEnding);
  }
  return ids;
}
