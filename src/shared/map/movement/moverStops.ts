/*
 * Describes a mover's stops at one scene, says what can be done with them, and gathers movers that
 * share a point into one marker. `stopsAt` lists the stops and flags the drawn one; a stop then
 * decides the verbs in `verbsFor` and, when something is dropped on the map, whether `dropIntent`
 * edits or creates. The helpers that change a cast return copies and leave the list they were
 * given as it was. `moverStacks` knows its movers only through the `describe` callback, so it
 * works for any type of mover.
 */
import { recordRoute } from '../../app/links';
import { byCodeUnits, inNameOrder } from '../../common/collator';
import { eventTitle } from '../../timeline/storyEvents';
import type { MovementWaypoint } from '../../types/map/movement';
import { type EventParticipant, isAuthoredEvent, type StoryEvent } from '../../types/timeline/timeline';
import { routeOf } from './asideStops';

/** What the author can do with a character or prop on a map, the globe or a local one. */

export interface MoverStop {
  eventId: string;
  title: string;
  placeName: string;
  placeId: string;
  authored: boolean;
  uncertain: boolean;
  /** Of several stops at one position the map draws only one. */
  drawn: boolean;
}

export type StopWaypoint = Pick<
  MovementWaypoint,
  'eventId' | 'seqIndex' | 'placeId' | 'placeName' | 'uncertain' | 'aside'
>;

/** Of those that say where the mover is, the last is drawn. */
export function stopsAt(
  waypoints: readonly StopWaypoint[],
  events: readonly StoryEvent[],
  seq: number,
  nameOfPlace?: (placeId: string) => string | null | undefined,
): MoverStop[] {
  const stops = waypoints.filter(({ seqIndex }) => seqIndex === seq);
  // The flag below compares by identity, so `drawn` is true only for the very object that comes
  // back from `routeOf`. If that leaves no stop, none is flagged.
  const drawnStop = routeOf(stops).at(-1);
  return stops.map((stop) => {
    const { eventId, placeId, placeName, uncertain } = stop;
    // The event may be gone from the list. Its id then serves as the title, and the waypoint's own
    // `uncertain` is used; otherwise the event's value takes precedence.
    const event = events.find(({ id }) => id === eventId);
    return {
      eventId,
      title: event ? eventTitle(event) : eventId,
      placeName: nameOfPlace?.(placeId) ?? placeName,
      placeId,
      authored: isAuthoredEvent(eventId),
      uncertain: event?.uncertain ?? uncertain,
      drawn: stop === drawnStop,
    };
  });
}

/**
 * The types below are derived from this table, so a verb added here must be handled wherever
 * `StopVerb` is.
 */
const VERBS = {
  yours: ['edit', 'retime', 'remove', 'confirm'],
  manuscript: ['place-elsewhere'],
  none: ['place-here'],
} as const;
export type StopKind = keyof typeof VERBS;
export type StopVerb = (typeof VERBS)[StopKind][number];

type StopOrNone = MoverStop | null | undefined;

function stopKind(stop: StopOrNone): StopKind {
  if (!stop) return 'none';
  return stop.authored ? 'yours' : 'manuscript';
}

/**
 * `confirm` is offered only while there is doubt: an authored stop that is certain gets edit,
 * retime and remove. The filter also makes a fresh array, so callers can't alter the table.
 */
export const verbsFor = (stop: StopOrNone): StopVerb[] =>
  VERBS[stopKind(stop)].filter((verb) => verb !== 'confirm' || stop?.uncertain === true);

export type DropIntent = { kind: 'edit'; eventId: string; placeName: string } | { kind: 'create'; placeName: string };

/** The manuscript's stop is never moved: a drop makes one of the author's own beside it. */
export const dropIntent = (drawnStop: StopOrNone, placeName: string): DropIntent =>
  drawnStop?.authored ? { kind: 'edit', eventId: drawnStop.eventId, placeName } : { kind: 'create', placeName };

const isLocation = ({ entityKind }: EventParticipant): boolean => entityKind === 'location';

/**
 * However many locations the cast had, it ends up with exactly one, placed last.
 */
export const swapLocation = (participants: readonly EventParticipant[], placeName: string): EventParticipant[] => [
  ...participants.filter((participant) => !isLocation(participant)).map((participant) => ({ ...participant })),
  { entityKind: 'location', entityRef: placeName, role: null },
];

/** `emptied` says that nobody and nothing is left but the place. */
export function removeMover(
  participants: readonly EventParticipant[],
  mover: { entityKind: string; entityRef: string },
): { participants: EventParticipant[]; emptied: boolean } {
  // Kind and name must both match for a participant to go, so an item that shares a character's
  // name stays.
  const otherParticipants = participants
    .filter(({ entityKind, entityRef }) => entityKind !== mover.entityKind || entityRef !== mover.entityRef)
    .map((participant) => ({ ...participant }));
  // `every` is true for an empty list, so a cast with nobody and no place left counts as emptied
  // too.
  return { participants: otherParticipants, emptied: otherParticipants.every(isLocation) };
}

/**
 * Names are compared exactly, capitals and spaces included, and a name that occurs twice is
 * returned twice.
 */
export const charactersNotInBible = (
  participants: readonly EventParticipant[],
  bibleCharacters: readonly string[],
): string[] =>
  participants
    .filter(({ entityKind, entityRef }) => entityKind === 'character' && !bibleCharacters.includes(entityRef))
    .map(({ entityRef }) => entityRef);

/** The movers that are drawn at one point, as one marker. */
export interface MoverStack<Mover> {
  members: Mover[];
  /** The member whose name the marker bears. */
  shownKey: string;
  label: string;
  selected: boolean;
}

export interface DrawnMover {
  key: string;
  name: string;
  point: readonly [number, number];
}

export const pointKey = ([x, y]: readonly [number, number]): string => `${x},${y}`;

/** In the order of their first movers. Points are compared as numbers: writing thousands out takes much of a frame. */
export function moverStacks<Mover>(
  movers: readonly Mover[],
  selectedKey: string | null | undefined,
  describe: (mover: Mover) => DrawnMover,
): MoverStack<Mover>[] {
  const groups: Mover[][] = [];
  // Finds a group by its exact x and then searches the few that share it for the same y. Points
  // that differ by the smallest fraction stay apart.
  const groupsAtX = new Map<number, { y: number; members: Mover[] }[]>();
  for (const mover of movers) {
    const [x, y] = describe(mover).point;
    const atX = groupsAtX.get(x) ?? [];
    const group = atX.find((each) => each.y === y);
    if (group) {
      group.members.push(mover);
      continue;
    }
    // The same array goes into both structures, so a mover pushed through the lookup later also
    // shows up in `groups`.
    const members = [mover];
    groups.push(members);
    atX.push({ y, members });
    groupsAtX.set(x, atX);
  }

  function byNameAndKey(mover: Mover, otherMover: Mover): number {
    const [a, b] = [describe(mover), describe(otherMover)];
    return inNameOrder(a.name, b.name) || byCodeUnits(a.key, b.key);
  }
  const isSelected = (mover: Mover): boolean => describe(mover).key === selectedKey;
  return groups.map((members) => {
    // A lone mover needs no sorting. The key breaks ties between equal names, so the order doesn't
    // depend on how the movers came in.
    if (members.length > 1) members.sort(byNameAndKey);
    const selected = members.find(isSelected);
    // The selected member lends the marker its name, else the first by name. With Ann, Ben and Cy
    // at one point the label is "Ann +2", or "Cy +2" while Cy is selected.
    const { key, name } = describe(selected ?? (members[0] as Mover));
    const label = members.length === 1 ? name : `${name} +${members.length - 1}`;
    return { members, shownKey: key, label, selected: selected !== undefined };
  });
}

/**
 * Any kind other than `character` leads to the prop profile.
 */
export const moverDetailsRoute = (entityKind: string, entityRef: string): string =>
  recordRoute(entityKind === 'character' ? 'character_profile' : 'prop_profile', entityRef);

/**
 * An anchor of nothing but spaces counts as none, which leaves the quoted title alone.
 */
export const sceneLabel = (timeAnchor: string | null | undefined, title: string): string =>
  timeAnchor?.trim() ? `${timeAnchor.trim()}, "${title}"` : `"${title}"`;
