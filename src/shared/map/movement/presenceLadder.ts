/*
 * Settles where the cast of each event stands by matching the event's location names to the map's
 * places. `nameResolver` builds its lookups once, and `castOf` splits each event's participants
 * into movers, mere mentions and locations. `joinPresences` then sends the movers to one of three
 * lists: no location named, no place found for it, or a presence at a place. It appends as it
 * goes, so those lists keep the story order of the events.
 */
import type { FrameRef, MapPlace } from '../../types/map/map';
import type { EventPresence, MoverAtEvent, PresenceJoin } from '../../types/map/movement';
import type { StoryEvent } from '../../types/timeline/timeline';
import { isPositioned as isOnGlobe } from '../places/placePositions';

/** Where the characters and items of each event stand, and why some stand nowhere. */

/** The key by which the maps compare names. */
export const norm = (name: string): string => name.trim().toLowerCase();

/**
 * Imported under this name because `isPositioned` here is the wider test, which accepts a point on
 * a local map as well.
 */
export { isOnGlobe };

/**
 * Compared with null and not by truth, since 0 is a valid coordinate.
 */
const hasPoint = ({ frameX, frameY }: FrameRef): boolean => frameX !== null && frameY !== null;

/** A point on a local map counts too. */
export const isPositioned = (place: MapPlace): boolean => isOnGlobe(place) || place.frames.some(hasPoint);

type Standing = Pick<EventPresence, 'place' | 'stampedName' | 'inheritedFrom'>;
type LadderEvent = Pick<StoryEvent, 'id' | 'seqIndex' | 'uncertain' | 'participants'>;
type LinkedGroups = readonly (readonly string[])[];

/** A name stands at its own place if that has a position, else at a variant that has one, else at its own without. */
function nameResolver(places: readonly MapPlace[], linkedGroups: LinkedGroups): (name: string) => Standing | null {
  // Where two places share a key, the later one is kept.
  const placeOf = new Map(places.map((place) => [norm(place.name), place]));
  const lenderOf = new Map<string, MapPlace | undefined>();
  for (const group of linkedGroups) {
    // The first positioned place in the group's own order lends its position to the whole group. A
    // name in two groups takes the result of the later one.
    const lender = group.map((name) => placeOf.get(norm(name))).find((place) => place && isPositioned(place));
    for (const name of group) lenderOf.set(norm(name), lender);
  }
  return (name) => {
    const ownPlace = placeOf.get(norm(name));
    const lender = ownPlace && isPositioned(ownPlace) ? undefined : lenderOf.get(norm(name));
    // The name the scene uses is kept beside the lender. If "Old Mill" has no point and its
    // variant "The Mill" has one, the place is The Mill, stamped "Old Mill" and inherited from
    // "The Mill".
    if (lender) return { place: lender, stampedName: ownPlace?.name ?? name, inheritedFrom: lender.name };
    return ownPlace ? { place: ownPlace, stampedName: ownPlace.name, inheritedFrom: null } : null;
  };
}

function castOf({ id: eventId, seqIndex, participants }: LadderEvent) {
  const movers: MoverAtEvent[] = [];
  const mentioned: MoverAtEvent[] = [];
  const locations: string[] = [];
  for (const { entityKind, entityRef, role } of participants) {
    // The kind is tested before the role, so a location that is only mentioned still counts as a
    // setting.
    if (entityKind === 'location') locations.push(entityRef);
    else (role === 'mentioned' ? mentioned : movers).push({ eventId, seqIndex, entityKind, entityRef });
  }
  // Sorted so that the setting chosen later doesn't depend on the order of the participants.
  return { movers, mentioned, locations: locations.sort() };
}

/** `events` come in story order; `linkedGroups` are the location names that are variants of one place. */
export function joinPresences(
  events: readonly LadderEvent[],
  places: readonly MapPlace[],
  linkedGroups: LinkedGroups,
): PresenceJoin {
  const resolve = nameResolver(places, linkedGroups);
  const join: Omit<PresenceJoin, 'unresolvedPlaces' | 'inheritedPositions'> = {
    presences: [],
    unlocatedPresence: [],
    ambiguousLocation: [],
    unresolvedPresence: [],
    namedOnly: [],
  };
  const borrowed = new Map<string, string>();

  for (const event of events) {
    const { movers, mentioned, locations } = castOf(event);
    join.namedOnly.push(...mentioned);
    // An event without movers has nobody to place, so it isn't reported even if its location is
    // missing or unknown. Its mentions are already kept.
    if (movers.length === 0) continue;
    const [chosen] = locations;
    if (chosen === undefined) {
      join.unlocatedPresence.push(...movers);
      continue;
    }
    // With "Harbour" and "Annex" the sorted list makes Annex the choice, and both are reported as
    // candidates.
    if (locations.length > 1) join.ambiguousLocation.push({ eventId: event.id, chosen, candidates: locations });
    const standing = resolve(chosen);
    if (!standing) {
      join.unresolvedPresence.push(...movers.map((mover) => ({ ...mover, settingRef: chosen })));
      continue;
    }
    const { place, stampedName, inheritedFrom } = standing;
    // Keyed by the stamped name, so a place that borrows its position in many events is listed
    // once.
    if (inheritedFrom !== null) borrowed.set(stampedName, inheritedFrom);
    // Doubt about either the event or the place makes the presence uncertain.
    const uncertain = event.uncertain || place.uncertain;
    for (const { eventId, seqIndex, entityKind, entityRef } of movers) {
      join.presences.push({ eventId, seqIndex, entityKind, entityRef, place, stampedName, inheritedFrom, uncertain });
    }
  }
  return {
    ...join,
    unresolvedPlaces: [...new Set(join.unresolvedPresence.map(({ settingRef }) => settingRef))],
    inheritedPositions: Array.from(borrowed, ([placeName, inheritedFrom]) => ({ placeName, inheritedFrom })),
  };
}
