import { groupBy } from '../common/groupBy';
import { orderingConflicts } from '../timeline/glideParameter';
import { TEMPORAL_FINDING_KINDS, type TemporalAudit, type TemporalFinding } from '../types/audits/audit';
import { clockEventsOf, type StoryEvent } from '../types/timeline/timeline';
import type { RateContradiction } from '../types/timeline/voyage';
import { classifyCrossVariant, type VariantAxes, withCounts } from './crossVariant';

/** Contradictions in time. */

export interface TimelineSnapshot {
  /** In story order. */
  events: readonly StoryEvent[];
  /** By the ids of the events whose scene lies in a chapter. */
  bookNumbers: ReadonlyMap<string, number>;
  rateContradictions: readonly RateContradiction[];
  axes: VariantAxes;
}

const eventLabel = ({ id, title }: StoryEvent): string => title.trim() || id;

function datesAgainstOrder({ events, axes }: TimelineSnapshot): TemporalFinding[] {
  const eventWithId = new Map(events.map((event) => [event.id, event]));
  return orderingConflicts(clockEventsOf(events)).flatMap(({ eventId, relatedEventId }) => {
    const [current, previous] = [eventWithId.get(eventId), eventWithId.get(relatedEventId)];
    if (!current || !previous) return [];
    return {
      id: `ordering-conflict|${eventId}|${relatedEventId}`,
      kind: 'ordering-conflict',
      title: `${eventLabel(current)} dated before ${eventLabel(previous)}`,
      detail: `"${eventLabel(current)}" (${current.timeAnchor}) is placed AFTER "${eventLabel(previous)}" (${previous.timeAnchor}) on the story spine, but its stated date is earlier — the fabula order and the absolute dates disagree.`,
      eventId,
      relatedEventId,
      crossVariant: classifyCrossVariant(axes, [eventId, relatedEventId], []),
    };
  });
}

const distinctSorted = (texts: readonly string[]): string[] => [...new Set(texts)].sort();

/** Whoever is only mentioned in a scene isn't there. */
function overlapsAmong(simultaneous: readonly StoryEvent[], axes: VariantAxes): TemporalFinding[] {
  const presences = simultaneous.flatMap(({ id, participants }) => {
    const places = participants.filter(({ entityKind }) => entityKind === 'location').map(({ entityRef }) => entityRef);
    return participants
      .filter(({ entityKind, role }) => entityKind === 'character' && role !== 'mentioned')
      .map(({ entityRef }) => ({ name: entityRef, id, places }));
  });
  return [...groupBy(presences, ({ name }) => name)].flatMap(([name, scenes]) => {
    const eventIds = distinctSorted(scenes.map(({ id }) => id));
    const locations = distinctSorted(scenes.flatMap(({ places }) => places));
    if (eventIds.length < 2 || locations.length < 2) return [];
    const [eventId = ''] = eventIds;
    return {
      id: `presence-overlap|${name}|${eventId}`,
      kind: 'presence-overlap',
      title: `${name} in two places at once`,
      detail: `"${name}" is present at ${eventIds.length} simultaneous events (same story moment) naming different locations: ${locations.join(', ')}.`,
      eventId,
      crossVariant: classifyCrossVariant(axes, eventIds, locations),
    };
  });
}

const presenceOverlaps = ({ events, axes }: TimelineSnapshot): TemporalFinding[] =>
  [...groupBy(events, ({ seqIndex }) => seqIndex).values()]
    .filter((moment) => moment.length > 1)
    .flatMap((moment) => overlapsAmong(moment, axes));

/**
 * When the reader learns of each of the two, in words, if that is sooner for `event`. Every book counts its chapters
 * from 1, so the books decide where they are known and differ.
 */
function revealedSooner(
  event: StoryEvent,
  introduction: StoryEvent,
  bookNumbers: TimelineSnapshot['bookNumbers'],
): [string, string] | null {
  const [chapter, introChapter] = [event.revealChapter, introduction.revealChapter];
  if (chapter === null || introChapter === null) return null;
  const [book, introBook] = [bookNumbers.get(event.id), bookNumbers.get(introduction.id)];
  if (book === undefined || introBook === undefined || book === introBook) {
    return chapter < introChapter ? [`chapter ${chapter}`, `chapter ${introChapter}`] : null;
  }
  return book < introBook
    ? [`chapter ${chapter} of book ${book}`, `chapter ${introChapter} of book ${introBook}`]
    : null;
}

function revealsBeforeSetup({ events, bookNumbers, axes }: TimelineSnapshot): TemporalFinding[] {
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
  return [...subjects].flatMap(([key, { name, appearances }]) => {
    const [introduction, ...later] = appearances;
    return later.flatMap((event) => {
      const when = introduction && revealedSooner(event, introduction, bookNumbers);
      if (!when) return [];
      return {
        id: `reveal-before-setup|${key}|${event.id}`,
        kind: 'reveal-before-setup',
        title: `${name} revealed before introduction`,
        detail: `"${name}" appears in "${eventLabel(event)}" (revealed ${when[0]}), which is disclosed BEFORE its introduction "${eventLabel(introduction)}" (revealed ${when[1]}).`,
        eventId: event.id,
        relatedEventId: introduction.id,
        crossVariant: classifyCrossVariant(axes, [event.id, introduction.id], []),
      };
    });
  });
}

export const auditTimeline = (snapshot: TimelineSnapshot): TemporalAudit =>
  withCounts(TEMPORAL_FINDING_KINDS, [
    ...datesAgainstOrder(snapshot),
    ...presenceOverlaps(snapshot),
    ...revealsBeforeSetup(snapshot),
    ...snapshot.rateContradictions,
  ]);
