import { groupBy } from '../common/groupBy';
import { finishAtOnce } from '../common/steps';
import { findingId } from '../identity/findingIds';
import { markAsides } from '../map/movement/asideStops';
import { norm } from '../map/movement/presenceLadder';
import { orderingConflicts } from '../timeline/glideParameter';
import { roundsOfLoops } from '../timeline/loops';
import { sharedMoments } from '../timeline/moments';
import { HOUR_MS, hasTimeOfDay, hasTimeZone, parseAnchor } from '../timeline/timeAnchors';
import { hoursBehind } from '../timeline/travelRates';
import type { WhatIfs } from '../timeline/whatIfs';
import { TEMPORAL_FINDING_KINDS, type TemporalAudit, type TemporalFinding } from '../types/audits/audit';
import type { MoverAtEvent } from '../types/map/movement';
import { clockEventsOf, type StoryEvent, type TimelineLayout } from '../types/timeline/timeline';
import type { RateContradiction } from '../types/timeline/voyage';
import { classifyCrossVariant, type VariantAxes, withCounts } from './crossVariant';

/** Contradictions in time. */

export interface TimelineSnapshot {
  /** In story order. */
  events: readonly StoryEvent[];
  whatIfs: WhatIfs;
  /** By the ids of the events whose scene lies in a chapter. */
  bookNumbers: ReadonlyMap<string, number>;
  bookCount: number;
  /** Where the author has dragged events to, by their ids. */
  layout: TimelineLayout;
  rateContradictions: readonly RateContradiction[];
  axes: VariantAxes;
  /** The normalised names of a place and of all that it lies in. Asked only where two scenes share a moment. */
  placesAround: (place: string) => ReadonlySet<string>;
  /** Where an event happens; NaN off the globe. Asked only where dates run back. */
  longitudeOf: (event: StoryEvent) => number;
}

const eventLabel = ({ id, title }: StoryEvent): string => title.trim() || id;

/** Whoever flies west may land at an earlier hour than she left at, since the clocks are behind there. */
function isByClocks(event: StoryEvent, previous: StoryEvent, longitudeOf: TimelineSnapshot['longitudeOf']): boolean {
  const anchors = [previous.timeAnchor, event.timeAnchor];
  if (!anchors.every(hasTimeOfDay) || anchors.every(hasTimeZone)) return false;
  const [time = 0, previousTime = 0] = anchors.map((anchor) => parseAnchor(anchor) ?? 0);
  return (time - previousTime) / HOUR_MS <= hoursBehind(longitudeOf(previous), longitudeOf(event));
}

/** Where the author has dragged a flashback to its date, the two agree; in a time loop a day begins anew. */
function datesAgainstOrder({ events, layout, axes, longitudeOf }: TimelineSnapshot): TemporalFinding[] {
  const placeOf = ({ id, seqIndex }: StoryEvent): number => layout[id] ?? seqIndex;
  const eventWithId = new Map(events.map((event) => [event.id, event]));
  const rounds = roundsOfLoops(events);
  return orderingConflicts(clockEventsOf(events)).flatMap(({ eventId, relatedEventId }) => {
    const [current, previous] = [eventWithId.get(eventId), eventWithId.get(relatedEventId)];
    if (!current || !previous || placeOf(current) < placeOf(previous)) return [];
    if (rounds.has(eventId) && rounds.has(relatedEventId)) return [];
    if (isByClocks(current, previous, longitudeOf)) return [];
    return {
      id: findingId('ordering-conflict', eventId, relatedEventId),
      kind: 'ordering-conflict',
      title: `${eventLabel(current)} dated before ${eventLabel(previous)}`,
      detail: `"${eventLabel(current)}" (${current.timeAnchor}) is placed AFTER "${eventLabel(previous)}" (${previous.timeAnchor}) on the story spine, but its stated date is earlier — the fabula order and the absolute dates disagree.`,
      eventId,
      relatedEventId,
      crossVariant: classifyCrossVariant(axes, [eventId, relatedEventId], []),
    };
  });
}

/** A character in a scene. Whoever is only mentioned there isn't. */
interface Appearance extends MoverAtEvent {
  places: string[];
}

const appearancesIn = ({ id: eventId, seqIndex, participants }: StoryEvent): Appearance[] => {
  const places = participants.filter(({ entityKind }) => entityKind === 'location').map(({ entityRef }) => entityRef);
  return participants
    .filter(({ entityKind, role }) => entityKind === 'character' && role !== 'mentioned')
    .map(({ entityRef }) => ({ eventId, seqIndex, entityKind: 'character', entityRef, places }));
};

/** A scene may name several places. Two that share one are no contradiction, and whoever is in a room is in its house. */
function areApart(stay: Appearance, otherStay: Appearance, placesAround: TimelineSnapshot['placesAround']): boolean {
  const isIn = (inner: Appearance, outer: Appearance): boolean =>
    inner.places.some((place) => outer.places.some((around) => placesAround(place).has(norm(around))));
  return stay.places.length > 0 && otherStay.places.length > 0 && !isIn(stay, otherStay) && !isIn(otherStay, stay);
}

const distinctSorted = (texts: readonly string[]): string[] => [...new Set(texts)].sort();

/** Of the places that differ only in how they are written, the first. */
function placesOf(appearances: readonly Appearance[]): string[] {
  const places = appearances.flatMap((one) => one.places);
  return distinctSorted([...groupBy(places, norm).values()].flatMap(([first]) => first ?? []));
}

function presenceOverlaps({ events, whatIfs, axes, placesAround }: TimelineSnapshot): TemporalFinding[] {
  function overlapOf(name: string, appearances: readonly Appearance[]): TemporalFinding[] {
    const placed = appearances.filter(({ places }) => places.length > 0);
    const overruled = finishAtOnce(markAsides(placed, whatIfs)).flatMap(({ aside, eventId }) =>
      aside === 'overruled' ? eventId : [],
    );
    const standing = appearances.filter(({ eventId }) => !overruled.includes(eventId));
    if (!standing.some((one) => standing.some((other) => areApart(one, other, placesAround)))) return [];
    const eventIds = distinctSorted(standing.map(({ eventId }) => eventId));
    const locations = placesOf(standing);
    const [eventId = ''] = eventIds;
    const finding: TemporalFinding = {
      id: findingId('presence-overlap', name, eventId),
      kind: 'presence-overlap',
      title: `${name} in two places at once`,
      detail: `"${name}" is present at ${eventIds.length} simultaneous events (same story moment) naming different locations: ${locations.join(', ')}.`,
      eventId,
      crossVariant: classifyCrossVariant(axes, eventIds, locations),
    };
    return [finding];
  }
  return sharedMoments(events).flatMap((moment) =>
    [...groupBy(moment.flatMap(appearancesIn), ({ entityRef }) => entityRef)].flatMap(([name, appearances]) =>
      overlapOf(name, appearances),
    ),
  );
}

/**
 * When the reader learns of each of the two, in words, if that is sooner for `event`. Every book counts its chapters
 * from 1, so the books decide where they differ. Of several books, an event outside all scenes names none.
 */
function revealedSooner(
  event: StoryEvent,
  introduction: StoryEvent,
  { bookNumbers, bookCount }: TimelineSnapshot,
): [string, string] | null {
  const [chapter, introChapter] = [event.revealChapter, introduction.revealChapter];
  if (chapter === null || introChapter === null) return null;
  const [book, introBook] = [bookNumbers.get(event.id), bookNumbers.get(introduction.id)];
  if (book === undefined || introBook === undefined) {
    if (bookCount > 1) return null;
  } else if (book !== introBook) {
    return book < introBook
      ? [`chapter ${chapter} of book ${book}`, `chapter ${introChapter} of book ${introBook}`]
      : null;
  }
  return chapter < introChapter ? [`chapter ${chapter}`, `chapter ${introChapter}`] : null;
}

/** One for each introduction: a flashback that is told late would otherwise be found once for everybody in it. */
function revealsBeforeSetup(snapshot: TimelineSnapshot): TemporalFinding[] {
  const { events, axes } = snapshot;
  const subjects = new Map<string, { name: string; appearances: Set<StoryEvent> }>();
  for (const event of events) {
    for (const { entityKind, entityRef } of event.participants) {
      if (entityKind === 'location') continue;
      const key = `${entityKind}:${entityRef}`;
      const subject = subjects.get(key) ?? { name: entityRef, appearances: new Set() };
      subjects.set(key, subject);
      subject.appearances.add(event);
    }
  }
  const findings = [...subjects].flatMap(([key, { name, appearances }]): TemporalFinding[] => {
    const [introduction, ...laterEvents] = appearances;
    return laterEvents.flatMap((event) => {
      const chapters = introduction && revealedSooner(event, introduction, snapshot);
      if (!chapters) return [];
      return {
        id: findingId('reveal-before-setup', key, event.id),
        kind: 'reveal-before-setup',
        title: `${name} revealed before introduction`,
        detail: `"${name}" appears in "${eventLabel(event)}" (revealed ${chapters[0]}), which is disclosed BEFORE its introduction "${eventLabel(introduction)}" (revealed ${chapters[1]}).`,
        eventId: event.id,
        relatedEventId: introduction.id,
        crossVariant: classifyCrossVariant(axes, [event.id, introduction.id], []),
      };
    });
  });
  return [...groupBy(findings, ({ relatedEventId }) => relatedEventId).values()].flatMap(([first]) => first ?? []);
}

export function auditTimeline(snapshot: TimelineSnapshot): TemporalAudit {
  // Another way through the story has dates and an order of its own.
  const mainStory = { ...snapshot, events: snapshot.events.filter(({ id }) => !snapshot.whatIfs.has(id)) };
  return withCounts(TEMPORAL_FINDING_KINDS, [
    ...datesAgainstOrder(mainStory),
    ...presenceOverlaps(snapshot),
    ...revealsBeforeSetup(mainStory),
    ...snapshot.rateContradictions,
  ]);
}
