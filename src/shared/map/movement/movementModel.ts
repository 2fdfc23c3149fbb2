/*
 * Turns joined presences into one track of waypoints per mover, with an account of what could not
 * be put on the globe. `movementOf` walks the presences once: `stopOf` settles the coordinates of
 * each stop through the vessel lens, and the stop is filed under its mover. Presences that end up
 * without a position go to `unplacedOf`, which merges them with those the join had already given
 * up on. The work is a generator that pauses between batches, and the result is its return value,
 * so it has to be run to the end.
 */
import { inNameOrder } from '../../common/collator';
import type { Steps } from '../../common/steps';
import type {
  AssembledMovement,
  CarriedJoin,
  EventPresence,
  Movement,
  MovementWaypoint,
  MoverAtEvent,
  MoverKind,
  UnplacedMover,
  VesselLens,
} from '../../types/map/movement';
import type { StoryEvent } from '../../types/timeline/timeline';
import { isOnGlobe } from './presenceLadder';
import { berthAt, isAfloat, rosterAshore } from './vesselPositions';

/** What the globe draws when it plays the story through, and what it can't. */

type DatedEvent = Pick<StoryEvent, 'id' | 'timeAnchor' | 'anchorKind'>;
type Mover = Pick<Movement, 'entityKind' | 'entityRef'>;

const STOPS_A_STEP = 1_000;
const UNKNOWN = { lat: null, lon: null };

/**
 * The names are compared only when the kinds tie, because a comparison of 0 falls through `||`.
 */
const byKindAndName = (mover: Mover, otherMover: Mover): number =>
  inNameOrder(mover.entityKind, otherMover.entityKind) || inNameOrder(mover.entityRef, otherMover.entityRef);

function stopOf(presence: EventPresence, event: DatedEvent | undefined, lens: VesselLens): MovementWaypoint {
  const { eventId, seqIndex, place, carriedBy, aside } = presence;
  const berth = berthAt(lens, place.id, seqIndex);
  // The berth of the vessel wins over the place's own coordinates. A place aboard a vessel with a
  // voyage, but without a berth at this scene, gets nulls: if the voyage starts at 5 and no
  // carrier helps, a cabin at 3 has no position, not the one where the voyage ended.
  const { lat, lon } = berth ?? (isAfloat(lens, place.id) ? UNKNOWN : place);
  const stop: MovementWaypoint = {
    eventId,
    seqIndex,
    placeName: presence.stampedName,
    placeId: place.id,
    lat,
    lon,
    uncertain: presence.uncertain,
    timeAnchor: event?.timeAnchor ?? null,
    anchorKind: event?.anchorKind ?? null,
    positionInheritedFrom: presence.inheritedFrom,
  };
  // These keys are set only when there is a value, so a stop ashore has no `berthId` key at all.
  if (berth) stop.berthId = berth.placeId;
  if (carriedBy) stop.carriedBy = carriedBy;
  if (aside) stop.aside = aside;
  return stop;
}

function unplacedOf(join: CarriedJoin, offGlobe: readonly EventPresence[]): UnplacedMover[] {
  const unplaced = (mover: MoverAtEvent, reason: UnplacedMover['reason'], settingRef: string): UnplacedMover => {
    const { eventId, seqIndex, entityKind, entityRef } = mover;
    return { eventId, seqIndex, entityKind, entityRef, settingRef, reason };
  };
  // Three lists, each with its own reason, become one in story order, with ties settled by kind
  // and name.
  return [
    ...join.unlocatedPresence.map((mover) => unplaced(mover, 'no-location', '')),
    ...join.unresolvedPresence.map((mover) => unplaced(mover, 'no-place-row', mover.settingRef)),
    ...offGlobe.map((mover) => unplaced(mover, 'row-unpositioned', mover.stampedName)),
  ].sort((one, other) => one.seqIndex - other.seqIndex || byKindAndName(one, other));
}

/** The presences of `join` are in story order. */
export function* movementOf(
  join: CarriedJoin,
  events: readonly DatedEvent[],
  lens: VesselLens,
): Steps<AssembledMovement> {
  const { presences, unlocatedPresence, ambiguousLocation, unresolvedPlaces, inheritedPositions } = join;
  const eventWithId = new Map(events.map((event) => [event.id, event]));
  const movements: Record<MoverKind, Map<string, Movement>> = { character: new Map(), item: new Map() };
  const offGlobe: EventPresence[] = [];
  const undrawn = new Set<string>();
  const scenesPlaced = new Set<string>();

  for (const [at, presence] of presences.entries()) {
    // With 2,500 presences this pauses before numbers 0, 1,000 and 2,000, and once more after the
    // loop, before the sorting.
    if (at % STOPS_A_STEP === 0) yield;
    const { eventId, entityKind, entityRef } = presence;
    const stop = stopOf(presence, eventWithId.get(eventId), lens);
    const movement = movements[entityKind].get(entityRef);
    if (movement) movement.waypoints.push(stop);
    else movements[entityKind].set(entityRef, { entityKind, entityRef, waypoints: [stop] });
    // The two tests differ on purpose of the counts: a cabin with a position of its own, on a ship
    // not yet under way, is listed as undrawn, yet its scene counts as placed and its mover isn't
    // unplaced.
    if (!isOnGlobe(stop)) undrawn.add(stop.placeName);
    if (isOnGlobe(presence.place) || isOnGlobe(stop)) scenesPlaced.add(eventId);
    else offGlobe.push(presence);
  }

  yield;
  const unplaced = unplacedOf(join, offGlobe);
  // A union, since one scene can have both placed and unplaced movers and must count once.
  const scenesWithMovers = new Set([...scenesPlaced, ...unplaced.map(({ eventId }) => eventId)]);
  // The ends of the list are the range only because the presences come in story order. Without
  // presences the range is null.
  const [first, last] = [presences[0], presences.at(-1)];
  const unpositionedPlaces = [...undrawn];
  return {
    movements: [...movements.character.values(), ...movements.item.values()].sort(byKindAndName),
    seqRange: first && last ? { min: first.seqIndex, max: last.seqIndex } : null,
    audit: { unlocatedPresence, ambiguousLocation, unresolvedPlaces, inheritedPositions, unpositionedPlaces },
    unplaced,
    placement: { scenesWithMovers: scenesWithMovers.size, scenesPlaced: scenesPlaced.size },
    ...(join.carrierFindings.length > 0 && { carrierFindings: join.carrierFindings }),
    ...(join.carrierRoster && { carriers: rosterAshore(join.carrierRoster, lens) }),
  };
}
