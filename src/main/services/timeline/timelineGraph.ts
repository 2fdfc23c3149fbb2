/*
 * Assembles the timeline: the events, a track for each participant with its appearances in story
 * order, and an audit of uncertain events and unknown names. Everything is read from the database
 * in one go, and generators then work on that reading and yield between small portions. The same
 * generators can thus be run to the end at once or in slices between other work. Participants
 * named in the events and those carried along by something on the map end up in the same tracks.
 */
import { inNameOrder } from '../../../shared/common/collator';
import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import type { EventPresence } from '../../../shared/types/map/movement';
import type { ParticipantKind, StoryEvent } from '../../../shared/types/timeline/timeline';
import type {
  AssembledTimeline,
  ParticipantOptions,
  TimelineTrack,
  TrackAppearance,
} from '../../../shared/types/timeline/timelineModel';
import { hasSeries } from '../../db/database';
import { keptUntilWritten } from '../../db/keptUntilWritten';
import { namesIn } from '../../db/queries/history/recordSnapshot';
import { countAssertedContainment } from '../../db/queries/map/containmentEdges';
import { listPlaceNames } from '../../db/queries/map/mapPlaces';
import { listEvents } from '../../db/queries/timeline/storyEvents';
import { presencesIn, readBook } from '../map/movement/movementGraph';
import { finishInSlices } from '../tasks/inSlices';
import { readEventsInSlices } from '../tasks/readEventsInSlices';

/** The exact names under which something may take part in an event. A place that only the map has is a location too. */
export const knownEntityNames = (): Record<ParticipantKind, Set<string>> => ({
  character: namesIn('character'),
  location: new Set([...namesIn('location'), ...listPlaceNames()]),
  item: namesIn('prop'),
});

/**
 * Without an open series there is nothing to query, so each list is empty.
 */
export function listParticipantOptions(): ParticipantOptions {
  if (!hasSeries()) return { character: [], location: [], item: [] };
  const { character, location, item } = knownEntityNames();
  const sorted = (names: Set<string>) => [...names].filter((name) => name !== '').sort(inNameOrder);
  return { character: sorted(character), location: sorted(location), item: sorted(item) };
}

type Participant = Omit<TimelineTrack, 'appearances'>;

/** So few because the maps of all who are always aboard grow at the same event, and that takes a while. */
const PRESENCES_PER_STEP = 10;

function* tracksOf(events: readonly StoryEvent[], presences: readonly EventPresence[]): Steps<TimelineTrack[]> {
  const trackByKey = new Map<string, Participant & { byEvent: Map<string, TrackAppearance> }>();
  function appear({ entityKind, entityRef }: Participant, appearance: TrackAppearance): void {
    // The kind is part of the key, so a character and a place of the same name get separate
    // tracks.
    const key = `${entityKind}:${entityRef}`;
    const track = trackByKey.get(key) ?? { entityKind, entityRef, byEvent: new Map() };
    trackByKey.set(key, track);
    // The first appearance at an event wins. Participants are entered before the map's presences,
    // so someone listed with a role keeps it even if the map also has them carried there.
    if (!track.byEvent.has(appearance.eventId)) track.byEvent.set(appearance.eventId, appearance);
  }

  for (const { id: eventId, seqIndex, participants } of events) {
    for (const participant of participants) appear(participant, { eventId, seqIndex, role: participant.role });
    yield;
  }
  for (const [at, presence] of presences.entries()) {
    if (at % PRESENCES_PER_STEP === 0) yield;
    // Only those who are carried add to the tracks; other presences are passed over.
    if (!presence.carriedBy) continue;
    const { eventId, seqIndex, carriedBy } = presence;
    const { frameId, frameName } = carriedBy;
    appear(presence, { eventId, seqIndex, role: null, carriedBy: { frameId, frameName } });
  }
  const tracks: TimelineTrack[] = [];
  for (const { entityKind, entityRef, byEvent } of trackByKey.values()) {
    // Carried appearances are added after all the listed ones. A track listed at 5 and carried at
    // 2 would otherwise run 5, 2.
    const appearances = [...byEvent.values()].sort((one, other) => one.seqIndex - other.seqIndex);
    tracks.push({ entityKind, entityRef, appearances });
    yield;
  }
  return tracks.sort(
    (one, other) => inNameOrder(one.entityKind, other.entityKind) || inNameOrder(one.entityRef, other.entityRef),
  );
}

/** All at one moment: the series may change while the rest is worked out. */
function readTimeline() {
  const events = listEvents();
  // The book is read only if some containment is asserted. Otherwise it is null, and the tracks
  // come from the listed participants alone.
  return { events, names: knownEntityNames(), book: countAssertedContainment() > 0 ? readBook(events) : null };
}

function* timelineOf({ events, names, book }: ReturnType<typeof readTimeline>): Steps<AssembledTimeline> {
  // Names must match exactly, so a difference in case is enough to be listed here. Someone unknown
  // in three events is listed three times, once with each event's id.
  const danglingParticipants = events.flatMap(({ id, participants }) =>
    participants
      .filter(({ entityKind, entityRef }) => !names[entityKind].has(entityRef))
      .map(({ entityKind, entityRef }) => ({ eventId: id, entityKind, entityRef })),
  );
  const uncertainCount = events.filter(({ uncertain }) => uncertain).length;
  const presences = book ? (yield* presencesIn(book)).presences : [];
  return { events, tracks: yield* tracksOf(events, presences), audit: { uncertainCount, danglingParticipants } };
}

export const assembleTimeline = (): AssembledTimeline => finishAtOnce(timelineOf(readTimeline()));

/**
 * The reading is made inside the callback, so whenever the timeline is worked out anew it starts
 * from the series as it then is.
 */
const keptTimeline = keptUntilWritten(() => finishInSlices(timelineOf(readTimeline())));

/** The same for the page, whose other requests are answered meanwhile. It is kept, so nobody may change it. */
export const assembleTimelineInSlices = async (): Promise<AssembledTimeline> =>
  (await readEventsInSlices(() => ({ timeline: keptTimeline() }))).timeline;
