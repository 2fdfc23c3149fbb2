/*
 * Changes who counts as being in an event, along two paths. Stamping and unstamping hand the
 * event's participant list back with one member more or fewer, and report the write as volatile
 * when the next derivation would drop it. Marking goes through `writeMention`, which changes the
 * character's role in the event and the scene's own list of mentioned names together, so that its
 * result is never volatile. Every refusal comes before the first write.
 */
import type { EventWriteResult } from '../../../../shared/types/timeline/eventAuthoring';
import {
  isAuthoredEvent,
  type NamedOnlyMark,
  type ParticipantKind,
  SCENE_PROFILE_EVENT_PREFIX,
} from '../../../../shared/types/timeline/timeline';
import { hasSeries, inTransaction } from '../../../db/database';
import { characterNameReader } from '../../../db/queries/records/characters/characterRefs';
import { getScenePresenceRow, markScenePresenceAuthored } from '../../../db/queries/timeline/sceneProfiles';
import {
  getEvent,
  listNamedOnlyMarks,
  setParticipants,
  writeSceneMention,
} from '../../../db/queries/timeline/storyEvents';
import { assertDatabase, assertParticipantsWritable, requireEvent } from './guards';

/** A derivation carries the props of its events over, and writes everybody else anew. */
export const presenceIsVolatile = (eventId: string, kind: ParticipantKind): boolean =>
  kind !== 'item' && !isAuthoredEvent(eventId);

/**
 * Passes the whole list on, with the new member at its end. The check gets the old list beside the
 * new one, and when it throws nothing has been written.
 */
export function stampSubjectPresence(
  eventId: string,
  entityKind: ParticipantKind,
  entityRef: string,
): EventWriteResult {
  const { participants } = requireEvent(eventId, 'record a presence');
  const stamped = [...participants, { entityKind, entityRef, role: 'present' }];
  assertParticipantsWritable(stamped, participants);
  setParticipants(eventId, stamped);
  return { id: eventId, volatile: presenceIsVolatile(eventId, entityKind) };
}

/**
 * Kind and name must both match exactly, while the role is not looked at. When nobody matches, the
 * same list is written back and no error is raised.
 */
export function unstampSubjectPresence(eventId: string, kind: ParticipantKind, name: string): EventWriteResult {
  const { participants } = requireEvent(eventId, 'remove a presence');
  const otherCast = participants.filter(({ entityKind, entityRef }) => entityKind !== kind || entityRef !== name);
  setParticipants(eventId, otherCast);
  return { id: eventId, volatile: presenceIsVolatile(eventId, kind) };
}

/** The ruling is kept with the scene, from where every derivation takes it, and no model's reading changes it. */
function writeMention(eventId: string, characterName: string, namedOnly: boolean): EventWriteResult {
  const action = namedOnly ? 'mark a character only named' : 'mark a character here';
  const refusal = (why: string) => new Error(`Cannot ${action}: ${why}`);
  assertDatabase(action);
  const name = characterName.trim();
  const event = getEvent(eventId);
  if (!event) throw refusal('that scene is no longer on the Timeline. The map will update when it is re-read.');
  const { title, occurredRef: sceneName, participants } = event;
  if (isAuthoredEvent(eventId)) {
    throw refusal(`"${title}" is your own event. Open it in the event editor and change who is in it there.`);
  }
  // The ruling needs a scene to be kept with, so only an event made from a scene and still naming
  // it gets past here.
  if (!eventId.startsWith(SCENE_PROFILE_EVENT_PREFIX) || !sceneName) {
    throw refusal(`"${title}" has no list of who is only named. Add your own stop instead.`);
  }
  const scene = getScenePresenceRow(sceneName);
  if (!scene) throw refusal(`the scene "${sceneName}" is no longer in the book.`);
  // The scene may call the character by another name than the event made from it.
  const nameOf = characterNameReader();
  const isMeant = (called: string): boolean => nameOf(called) === nameOf(name);
  // Every spelling by which the scene lists this character, once each. If "Bob" and "Robert" both
  // resolve to "Robert", marking either one collects both.
  const calls = new Set(scene.participants.map((listed) => listed.trim()).filter(isMeant));
  const member = participants.find(({ entityKind, entityRef }) => entityKind === 'character' && isMeant(entityRef));
  if (calls.size === 0 || !member) throw refusal(`"${title}" does not list ${name}.`);

  // The character is taken out first in both directions, so marking twice adds no duplicate. With
  // "Ann" and "Bob" mentioned, marking Bob present leaves "Ann", and marking him only named gives
  // "Ann", "Bob" again.
  const otherNames = scene.mentioned.map((other) => other.trim()).filter((other) => other !== '' && !isMeant(other));
  // The role, the list of the scene and the mark that the author has ruled change together. A mark
  // without its list would shield the old reading from later ones.
  inTransaction(() => {
    writeSceneMention(
      eventId,
      sceneName,
      member.entityRef,
      namedOnly ? [...otherNames, ...calls] : otherNames,
      namedOnly ? 'mentioned' : 'present',
    );
    markScenePresenceAuthored(sceneName);
  });
  return { id: eventId, volatile: false };
}

export const markNamedOnly = (eventId: string, name: string): EventWriteResult => writeMention(eventId, name, true);
export const markPresent = (eventId: string, name: string): EventWriteResult => writeMention(eventId, name, false);

/**
 * Without an open series the answer is an empty list, and the database is not asked.
 */
export const listNamedOnly = (): NamedOnlyMark[] => (hasSeries() ? listNamedOnlyMarks() : []);
