import { finishAtOnce, type Steps } from '../../../../shared/common/steps';
import { PROFILE_TABLE } from '../../../../shared/identity/nameSites';
import { survivingNames } from '../../../../shared/identity/survivingNames';
import { markAsides } from '../../../../shared/map/movement/asideStops';
import { foldCarriers } from '../../../../shared/map/movement/carrierFold';
import { type StoryMovement, visitedPlaces } from '../../../../shared/map/movement/frameMovement';
import { movementOf } from '../../../../shared/map/movement/movementModel';
import { joinPresences } from '../../../../shared/map/movement/presenceLadder';
import { waypointAt } from '../../../../shared/map/movement/vesselPositions';
import { closeGroups } from '../../../../shared/records/variantGroups';
import { type WhatIfs, whatIfsAmong } from '../../../../shared/timeline/whatIfs';
import type { MapPlace } from '../../../../shared/types/map/map';
import type { AssembledMovement, CarriedJoin, PresenceJoin } from '../../../../shared/types/map/movement';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { keptUntilWritten } from '../../../db/keptUntilWritten';
import { hasRow } from '../../../db/queries/identity/tableRows';
import { listMemberships, listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { listFrames } from '../../../db/queries/map/mapFrames';
import { listPlaces } from '../../../db/queries/map/mapPlaces';
import { listVariantLinks } from '../../../db/queries/records/variants/entityVariants';
import { listEvents } from '../../../db/queries/timeline/storyEvents';
import { finishInSlices } from '../../tasks/inSlices';
import { readEventsInSlices } from '../../tasks/readEventsInSlices';
import { openVesselLens } from './vesselMovement';

/** Of each location that was merged away, its name by now. A record that has been given the name since is another one. */
export const mergedLocations = (): ReadonlyMap<string, string> =>
  new Map(
    [...survivingNames(listMergeCanonicals('location'))].filter(([name]) => !hasRow(PROFILE_TABLE.location, { name })),
  );

/**
 * The names under which one location may stand on the map. After a merge it is there by the name that was merged, until
 * the map is derived anew.
 */
const locationGroups = (): string[][] =>
  closeGroups([...listVariantLinks('location'), ...Array.from(mergedLocations(), ([refA, refB]) => ({ refA, refB }))]);

/** Where the scenes themselves put everybody, without what carriers add. */
export const joinBookPresences = (
  events: readonly StoryEvent[] = listEvents(),
  places: readonly MapPlace[] = listPlaces(),
): PresenceJoin => joinPresences(events, places, locationGroups());

export const whatIfsOf = (events: readonly StoryEvent[]): WhatIfs =>
  whatIfsAmong(events, closeGroups(listVariantLinks('event')), closeGroups(listVariantLinks('character')));

/** All at one moment: the series may change while the rest is worked out. */
export const readBook = (events: readonly StoryEvent[] = listEvents()) => ({
  events,
  places: listPlaces(),
  linkedGroups: locationGroups(),
  whatIfs: whatIfsOf(events),
  memberships: listMemberships(),
  frames: listFrames(),
  lens: openVesselLens(),
  merges: [
    ...listMergeCanonicals('character').map((merge) => ({ ...merge, kind: 'character' as const })),
    ...listMergeCanonicals('prop').map((merge) => ({ ...merge, kind: 'item' as const })),
  ],
});

export type Book = ReturnType<typeof readBook>;

export function* presencesIn({ places, linkedGroups, lens, ...book }: Book): Steps<CarriedJoin> {
  const join = joinPresences(book.events, places, linkedGroups);
  yield;
  const carriedJoin = yield* foldCarriers({
    ...book,
    join,
    placeById: new Map(places.map((place) => [place.id, place])),
    vesselPlaceIdAt: (frameId, seqIndex) => waypointAt(lens.voyages.get(frameId) ?? [], seqIndex)?.placeId ?? null,
  });
  return { ...carriedJoin, presences: yield* markAsides(carriedJoin.presences, book.whatIfs) };
}

export function* storyMovementIn(book: Book): Steps<StoryMovement> {
  const join = yield* presencesIn(book);
  const { frames, lens } = book;
  const movement = yield* movementOf(join, book.events, lens);
  yield;
  return { movement, frames, lens, carriers: join.carrierRoster, visited: visitedPlaces(join, book.places, lens) };
}

/** Where everybody is, carried or not. Whoever has read the events, in story order, may hand them over. */
export const resolvePresences = (events?: readonly StoryEvent[]): CarriedJoin =>
  finishAtOnce(presencesIn(readBook(events)));

/** Everybody gets the same answer until something is written, so nobody may change it. */
export const assembleMovement = keptUntilWritten(() => finishAtOnce(storyMovementIn(readBook())).movement);

/** After each write a map asks for its movement, its audit and its worklist: all three are made from this one reading. */
export const movementSnapshot = keptUntilWritten(() => {
  const book = readBook();
  return { book, story: finishInSlices(storyMovementIn(book)) };
});

/** For the page, whose other requests are answered meanwhile. */
export const assembleMovementInSlices = async (): Promise<AssembledMovement> =>
  (await (await readEventsInSlices(movementSnapshot)).story).movement;
