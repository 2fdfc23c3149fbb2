import { groupBy } from '../../common/groupBy';
import type { Steps } from '../../common/steps';
import type { WhatIfs } from '../../timeline/whatIfs';
import type { EventPresence, MoverAtEvent, StopAside } from '../../types/map/movement';
import { isAuthoredEvent } from '../../types/timeline/timeline';
import { moverKeyOf } from './moverKeys';

/** Of several stops that a mover has at one moment, only some say where it is. */

type Presence = MoverAtEvent & Pick<EventPresence, 'carriedBy'>;
type Marked<One> = One & Pick<EventPresence, 'aside'>;

/** The author knows better than the manuscript, and whoever is named in a scene isn't elsewhere with her group. */
function weightOf({ carriedBy, eventId }: Presence): number {
  if (carriedBy) return 0;
  return isAuthoredEvent(eventId) ? 2 : 1;
}

function markAmong<One extends Presence>(
  stops: readonly One[],
  otherWay: (stop: One) => StopAside | undefined,
): Marked<One>[] {
  const standing = stops.filter((stop) => !otherWay(stop));
  const weight = Math.max(...standing.map(weightOf));
  function asideOf(stop: One): StopAside | undefined {
    const elsewhere = otherWay(stop);
    if (elsewhere) return stop.carriedBy ? 'overruled' : elsewhere;
    const isOneOfMany = stop.carriedBy !== undefined && stop !== standing[0];
    return weightOf(stop) < weight || isOneOfMany ? 'overruled' : undefined;
  }
  return stops.map((stop) => {
    const aside = asideOf(stop);
    return aside ? { ...stop, aside } : stop;
  });
}

/** Whoever is only in what might have happened is where that says. */
export function* markAsides<One extends Presence>(presences: readonly One[], whatIfs: WhatIfs): Steps<Marked<One>[]> {
  const isReal = ({ eventId }: One): boolean => !whatIfs.has(eventId);
  const inStory = whatIfs.size > 0 ? new Set(presences.filter(isReal).map(moverKeyOf)) : null;
  const otherWay = (stop: One): StopAside | undefined =>
    inStory?.has(moverKeyOf(stop)) ? whatIfs.get(stop.eventId) : undefined;
  const markedStops: Marked<One>[] = [];
  for (const moment of groupBy(presences, ({ seqIndex }) => seqIndex).values()) {
    yield;
    const isPlain = moment.every((stop) => stop.eventId === moment[0]?.eventId && isReal(stop));
    const among = (stops: readonly One[]) => markAmong(stops, otherWay);
    const stops = isPlain ? moment : [...groupBy(moment, moverKeyOf).values()].flatMap(among);
    // To join them all in the end would take longer than everything else here.
    for (const stop of stops) markedStops.push(stop);
  }
  return markedStops;
}

type Stop = Pick<EventPresence, 'aside'>;

/** Where a mover really is, one stop after the other. */
export const routeOf = <End extends Stop>(stops: readonly End[]): readonly End[] =>
  stops.some(({ aside }) => aside) ? stops.filter(({ aside }) => !aside) : stops;

export interface Step<End> {
  /** Where the mover was before it came to `from`. */
  previous: End | undefined;
  from: End;
  to: End;
}

/** Each way of a mover. One may lead into what might have happened, but the next begins where the mover really was. */
export function stepsOf<End extends Stop>(stops: readonly End[]): Step<End>[] {
  const steps: Step<End>[] = [];
  let previous: End | undefined;
  let from: End | undefined;
  for (const to of stops) {
    if (to.aside === 'overruled') continue;
    if (from) steps.push({ previous, from, to });
    if (to.aside) continue;
    previous = from;
    from = to;
  }
  return steps;
}
