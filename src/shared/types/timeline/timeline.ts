import { groupBy } from '../../common/groupBy';

/** How the date of an event is known: the prose states it, it is told from other events, or it was worked out. */
export const ANCHOR_KINDS = ['absolute_date', 'relative_label', 'solved_date'] as const;
export type AnchorKind = (typeof ANCHOR_KINDS)[number];

/** Who set the date of an event. */
export const ANCHOR_SETTERS = ['clock', 'author'] as const;
export type AnchorSetter = (typeof ANCHOR_SETTERS)[number];

export const PARTICIPANT_KINDS = ['character', 'location', 'item'] as const;
export type ParticipantKind = (typeof PARTICIPANT_KINDS)[number];

/** Events worked out from the manuscript carry this prefix; every other event is the author's. */
export const DERIVED_EVENT_PREFIX = 'derived:';
/** The derived events whose participants may be marked as only named. */
export const SCENE_PROFILE_EVENT_PREFIX = `${DERIVED_EVENT_PREFIX}sceneprofile:`;
export const AUTHORED_EVENT_PREFIX = 'authored:';
/** An author's event that places figures in a scene; it belongs to that scene's chapter. */
export const PLACEMENT_OCCURRED_KIND = 'placement';

export interface EventParticipant {
  entityKind: ParticipantKind;
  entityRef: string;
  /** "present", or "mentioned" for one who is only named. */
  role: string | null;
}

export interface StoryEvent {
  id: string;
  /** Its place in the story; lower comes first. */
  seqIndex: number;
  title: string;
  description: string;
  timeAnchor: string | null;
  anchorKind: AnchorKind | null;
  anchorSetBy: AnchorSetter | null;
  duration: string | null;
  uncertain: boolean;
  /** What the event comes from, such as a scene, and its name. */
  occurredKind: string | null;
  occurredRef: string | null;
  /** The chapter in which the reader learns of it. */
  revealChapter: number | null;
  participants: EventParticipant[];
}

/** An event with the chapter of the scene in which it occurs. */
export interface StoryEventWithChapter extends StoryEvent {
  chapterId: string | null;
  chapterTitle: string | null;
}

/** A character whom a scene lists among its participants and only names. */
export interface NamedOnlyMark {
  eventId: string | null;
  sceneName: string;
  entityRef: string;
}

export const isAuthoredEvent = (eventId: string): boolean => !eventId.startsWith(DERIVED_EVENT_PREFIX);

/** An event as far as the story clock needs it. */
export interface StoryClockPoint {
  eventId: string;
  seqIndex: number;
  timeAnchor: string | null;
  anchorKind: AnchorKind | null;
  authored: boolean;
}

export const clockEventsOf = (events: readonly StoryEvent[]): StoryClockPoint[] =>
  events.map(({ id, seqIndex, timeAnchor, anchorKind }) => ({
    eventId: id,
    seqIndex,
    timeAnchor,
    anchorKind,
    authored: isAuthoredEvent(id),
  }));

/** Spreads items that stand at one position around it, always in the same way. */
export function coResidentOffsets(items: readonly { id: string; pos: number }[]): Map<string, number> {
  return new Map(
    [...groupBy(items, ({ pos }) => pos).values()].flatMap((group) =>
      group
        .map(({ id }) => id)
        .sort()
        .map((id, place) => [id, place - (group.length - 1) / 2] as const),
    ),
  );
}

/** Where the author dragged an event to, on the scale of the story order. Its own place in that order stays. */
export interface EventOverride {
  eventId: string;
  seqIndex: number;
}

/** Those positions by the ids of the events. */
export type TimelineLayout = Record<string, number>;
