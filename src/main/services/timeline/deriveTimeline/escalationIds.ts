import { groupBy } from '../../../../shared/common/groupBy';
import { isAuthoredEvent, type StoryEvent } from '../../../../shared/types/timeline/timeline';
import { type IdParts, nameKey } from './eventIds';

/**
 * Finds the stored events of an arc's points, both in story order: a point is known by its description, and a reworded one
 * by the point before it.
 */
function matchPoints(points: readonly IdParts[], events: readonly StoryEvent[]): Map<IdParts, StoryEvent> {
  const matches = new Map<IdParts, StoryEvent>();
  const free = new Set(events);
  function match(point: IdParts, event: StoryEvent | undefined): void {
    if (event && free.delete(event)) matches.set(point, event);
  }
  for (const point of points) {
    const isOfPoint = (event: StoryEvent) => free.has(event) && event.description === point.description;
    match(point, events.find(isOfPoint));
  }
  let next: StoryEvent | undefined = events[0];
  for (const point of points) {
    if (!matches.has(point)) match(point, next);
    const event = matches.get(point);
    next = event && events[events.indexOf(event) + 1];
  }
  return matches;
}

/**
 * The ids of the events of all arcs' points. They follow the rename of an arc, and a point that is added takes none from
 * its neighbours, whose dates hang on them.
 */
export function escalationIds(
  sources: readonly IdParts[],
  stored: ReadonlyMap<string, StoryEvent>,
): Map<IdParts, string> {
  const isPointEvent = ({ id, occurredKind }: StoryEvent) => occurredKind === 'arc' && !isAuthoredEvent(id);
  const eventsOf = groupBy([...stored.values()].filter(isPointEvent), ({ occurredRef }) => nameKey(occurredRef ?? ''));
  const points = sources.filter(({ idEnding }) => idEnding !== undefined);
  const ids = new Map<IdParts, string>();
  for (const [arc, itsPoints] of groupBy(points, ({ occurredRef }) => nameKey(occurredRef))) {
    for (const [point, { id }] of matchPoints(itsPoints, eventsOf.get(arc) ?? [])) ids.set(point, id);
  }
  const taken = new Set([...stored.keys()]);
  for (const point of points) {
    if (ids.has(point)) continue;
    let stem = point.idStem;
    while (taken.has(stem + point.idEnding)) stem += '+';
    taken.add(stem + point.idEnding);
    ids.set(point, stem + point.idEnding);
  }
  return ids;
}
