import { asText, isOneOf } from '../../../../shared/common/unknownValues';
import { participantKey } from '../../../../shared/timeline/sceneCast';
import { type EventParticipant, PARTICIPANT_KINDS, type StoryEvent } from '../../../../shared/types/timeline/timeline';
import { hasSeries } from '../../../db/database';
import { requireFinite } from '../../../db/queries/common/writtenFields';
import { findSceneEvent, getEvent } from '../../../db/queries/timeline/storyEvents';
import { knownEntityNames } from '../timelineGraph';

/** What is checked before an event is written. An `action` goes on from "Cannot", such as "edit an event". */

export function assertDatabase(action: string): void {
  if (!hasSeries()) throw new Error(`Cannot ${action}: no series database is open.`);
}

export function requireEvent(eventId: string, action: string): StoryEvent {
  assertDatabase(action);
  const event = getEvent(eventId);
  if (!event) throw new Error(`Cannot ${action}: no story event with id "${eventId}".`);
  return event;
}

/** Answers the title trimmed. */
export function assertTitle(title: unknown, action: string): string {
  const trimmed = asText(title).trim();
  if (trimmed === '') throw new Error(`Cannot ${action}: the title is empty.`);
  return trimmed;
}

export function assertSeqIndex(seqIndex: unknown, action: string): number {
  if (typeof seqIndex === 'number' && Number.isFinite(seqIndex)) return seqIndex;
  throw new Error(`Cannot ${action}: seqIndex must be a finite number (got ${seqIndex}).`);
}

export const assertRevealChapter = (chapter: unknown): number | null =>
  chapter === null || chapter === undefined ? null : requireFinite(chapter, 'the chapter');

function assertNoDuplicateParticipants(participants: readonly EventParticipant[]): void {
  const keys = participants.map(participantKey);
  const repeats = [...new Set(keys.filter((key, at) => keys.indexOf(key) < at))].map((key) => `"${key}"`);
  if (repeats.length === 0) return;
  throw new Error(
    `Cannot stamp presence: ${repeats.join(', ')} listed more than once. An entity is present at a scene once.`,
  );
}

/** A name from the manuscript that the bible lacks can be carried through an edit, but not newly typed. */
export function assertParticipantsWritable(
  participants: readonly EventParticipant[],
  alreadyThere: readonly EventParticipant[] = [],
): void {
  assertNoDuplicateParticipants(participants);
  const keysBefore = new Set(alreadyThere.map(participantKey));
  const newParticipants = participants.filter((participant) => !keysBefore.has(participantKey(participant)));
  if (newParticipants.length === 0) return;
  const names = knownEntityNames();
  const misses = newParticipants
    .filter(
      ({ entityKind, entityRef }) => !(isOneOf(PARTICIPANT_KINDS, entityKind) && names[entityKind].has(entityRef)),
    )
    .map(({ entityKind, entityRef }) => `${entityKind} "${entityRef}"`);
  if (misses.length === 0) return;
  throw new Error(
    `Cannot stamp presence: the bible has no ${misses.join(', and no ')}. Create the entity first, or pick an existing name.`,
  );
}

/** Answers the scene's name trimmed, or null for no scene. */
export function assertSceneOnSpine(scene: string | null | undefined, action: string): string | null {
  const name = scene?.trim();
  if (!name) return null;
  if (findSceneEvent(name)) return name;
  throw new Error(
    `Cannot ${action}: "${name}" is not a scene on the timeline. An event can only happen in a scene the timeline already has.`,
  );
}
