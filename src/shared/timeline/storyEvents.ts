import { groupBy } from '../common/groupBy';
import type { EventEditReceipt } from '../types/timeline/eventAuthoring';
import { type EventParticipant, isAuthoredEvent, type StoryEvent } from '../types/timeline/timeline';

/** A scene of the manuscript in which the author can place an event of her own. */
export interface SceneOption {
  ref: string;
  label: string;
  seqIndex: number;
}

/** What an event is called in a list: one without a title goes by its id. */
export const eventTitle = ({ id, title }: Pick<StoryEvent, 'id' | 'title'>): string => title.trim() || id;

/** Whoever is only named in a scene takes no part in what happens there. */
export const whoIsPresent = ({ participants }: Pick<StoryEvent, 'participants'>): EventParticipant[] =>
  participants.filter(({ role }) => role !== 'mentioned');

export const undoLabel = ({ verb, eventId, before, after }: EventEditReceipt): string =>
  `Undo ${verb} "${after?.title ?? before?.title ?? eventId}"`;

/**
 * The event that a group of linked ones are variants of: its first in story order. A variant begins at the position of
 * what it was made from, so there the manuscript's event comes first, and then the one that `events` has first.
 */
export function originalOf<Event extends Pick<StoryEvent, 'id' | 'seqIndex'>>(
  linkedIds: readonly string[],
  events: readonly Event[],
): Event | undefined {
  const [original] = events
    .filter(({ id }) => linkedIds.includes(id))
    .sort((a, b) => a.seqIndex - b.seqIndex || Number(isAuthoredEvent(a.id)) - Number(isAuthoredEvent(b.id)));
  return original;
}

/** In story order. Scenes that are titled alike are told apart by their positions. */
export function sceneOptionsOf(events: readonly StoryEvent[]): SceneOption[] {
  const byRef = new Map<string, SceneOption>();
  const inStoryOrder = [...events].sort((one, other) => one.seqIndex - other.seqIndex);
  for (const { occurredKind, occurredRef: ref, title, seqIndex } of inStoryOrder) {
    if (occurredKind === 'scene' && ref && !byRef.has(ref))
      byRef.set(ref, { ref, label: title.trim() || ref, seqIndex });
  }
  const byLabel = groupBy(byRef.values(), ({ label }) => label);
  return [...byRef.values()].map((scene) =>
    byLabel.get(scene.label)?.length === 1 ? scene : { ...scene, label: `${scene.label} (at ${scene.seqIndex})` },
  );
}
