import { inNameOrder } from '../common/collator';
import { groupBy } from '../common/groupBy';
import type {
  AssembledMovement,
  CarriedJoin,
  EventPresence,
  Movement,
  MovementWaypoint,
  MoverAtEvent,
  UnplacedMover,
  VesselLens,
} from '../types/movement';
import type { StoryEvent } from '../types/timeline';
import { isOnGlobe } from './presenceLadder';
import { vesselCoordFor } from './vesselPositions';

/** What the globe draws when it plays the story through, and what it can't. */

type DatedEvent = Pick<StoryEvent, 'id' | 'timeAnchor' | 'anchorKind'>;
type Mover = Pick<Movement, 'entityKind' | 'entityRef'>;

const byKindAndName = (one: Mover, other: Mover): number =>
  inNameOrder(one.entityKind, other.entityKind) || inNameOrder(one.entityRef, other.entityRef);

function stopOf(presence: EventPresence, event: DatedEvent | undefined, lens: VesselLens): MovementWaypoint {
  const { eventId, seqIndex, place, carriedBy } = presence;
  const { lat, lon } = vesselCoordFor(lens, place.id, seqIndex) ?? place;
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
  if (carriedBy) stop.carriedBy = carriedBy;
  return stop;
}

function movementsOf(presences: readonly EventPresence[], stopAt: (presence: EventPresence) => MovementWaypoint) {
  return [...groupBy(presences, ({ entityKind }) => entityKind)]
    .flatMap(([entityKind, ofKind]) =>
      [...groupBy(ofKind, ({ entityRef }) => entityRef)].map(
        ([entityRef, own]): Movement => ({ entityKind, entityRef, waypoints: own.map(stopAt) }),
      ),
    )
    .sort(byKindAndName);
}

function unplacedOf(join: CarriedJoin, offGlobe: readonly EventPresence[]): UnplacedMover[] {
  const unplaced = (mover: MoverAtEvent, reason: UnplacedMover['reason'], settingRef: string): UnplacedMover => {
    const { eventId, seqIndex, entityKind, entityRef } = mover;
    return { eventId, seqIndex, entityKind, entityRef, settingRef, reason };
  };
  return [
    ...join.unlocatedPresence.map((mover) => unplaced(mover, 'no-location', '')),
    ...join.unresolvedPresence.map((mover) => unplaced(mover, 'no-place-row', mover.settingRef)),
    ...offGlobe.map((mover) => unplaced(mover, 'row-unpositioned', mover.stampedName)),
  ].sort((one, other) => one.seqIndex - other.seqIndex || byKindAndName(one, other));
}

function countScenes(...lists: (readonly MoverAtEvent[])[]): number {
  const eventIds = new Set<string>();
  for (const movers of lists) for (const { eventId } of movers) eventIds.add(eventId);
  return eventIds.size;
}

/** The presences of `join` are in story order. */
export function movementOf(join: CarriedJoin, events: readonly DatedEvent[], lens: VesselLens): AssembledMovement {
  const { presences, unlocatedPresence, ambiguousLocation, unresolvedPlaces, inheritedPositions } = join;
  const eventWithId = new Map(events.map((event) => [event.id, event]));
  const offGlobe = presences.filter(({ place }) => !isOnGlobe(place));
  const undrawn = offGlobe.filter(({ place, seqIndex }) => !vesselCoordFor(lens, place.id, seqIndex));
  const unpositionedPlaces = [...new Set(undrawn.map(({ stampedName }) => stampedName))];
  const [first, last] = [presences[0], presences.at(-1)];
  return {
    movements: movementsOf(presences, (presence) => stopOf(presence, eventWithId.get(presence.eventId), lens)),
    seqRange: first && last ? { min: first.seqIndex, max: last.seqIndex } : null,
    audit: { unlocatedPresence, ambiguousLocation, unresolvedPlaces, inheritedPositions, unpositionedPlaces },
    unplaced: unplacedOf(join, offGlobe),
    placement: {
      scenesWithMovers: countScenes(presences, unlocatedPresence, join.unresolvedPresence),
      scenesPlaced: countScenes(presences.filter(({ place }) => isOnGlobe(place))),
    },
    ...(join.carrierFindings.length > 0 && { carrierFindings: join.carrierFindings }),
    ...(join.carrierRoster && { carriers: join.carrierRoster }),
  };
}
