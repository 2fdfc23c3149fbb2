import { randomUUID } from 'node:crypto';
import { orderedPair } from '../../../../shared/records/variantGroups';
import type {
  AuthoredEventInput,
  EventDeleteResult,
  EventPatch,
  EventWriteResult,
} from '../../../../shared/types/timeline/eventAuthoring';
import {
  AUTHORED_EVENT_PREFIX,
  DERIVED_EVENT_PREFIX,
  isAuthoredEvent,
  PLACEMENT_OCCURRED_KIND,
  SCENE_PROFILE_EVENT_PREFIX,
  type StoryEvent,
} from '../../../../shared/types/timeline/timeline';
import {
  deleteEventVariantLink,
  listEventVariantLinksFor,
  upsertEventVariantLink,
} from '../../../db/queries/timeline/eventVariants';
import { isSceneOutdated, setSceneOffTimeline } from '../../../db/queries/timeline/sceneProfiles';
import { deleteEvent, eventRank, getEvent, writeWholeEvent } from '../../../db/queries/timeline/storyEvents';
import { takingShipsAlong } from '../../map/movement/vesselMovement';
import {
  assertDatabase,
  assertParticipantsWritable,
  assertRevealChapter,
  assertSceneOnSpine,
  assertSeqIndex,
  assertTitle,
  requireEvent,
} from './guards';

const occurrenceIn = (scene: string | null): Pick<StoryEvent, 'occurredKind' | 'occurredRef'> => ({
  occurredKind: scene === null ? 'manual' : PLACEMENT_OCCURRED_KIND,
  occurredRef: scene,
});

const givenOr = <Value>(given: Value | undefined, stored: Value): Value => (given === undefined ? stored : given);

/**
 * What an undo brings back although nobody types it anew: participants whom the bible may have lost, and who set the date.
 */
export type BroughtBack = Pick<StoryEvent, 'participants' | 'anchorSetBy'>;

export function createAuthoredEvent(input: AuthoredEventInput, broughtBack?: BroughtBack): EventWriteResult {
  const action = 'create an event';
  assertDatabase(action);
  const title = assertTitle(input.title, action);
  const seqIndex = assertSeqIndex(input.seqIndex, action);
  const id = input.id ?? AUTHORED_EVENT_PREFIX + randomUUID();
  if (!isAuthoredEvent(id)) {
    throw new Error(
      `Cannot create an event with the id "${id}": the "${DERIVED_EVENT_PREFIX}" prefix is reserved for the timeline derivation, and a re-derive would delete this scene without warning.`,
    );
  }
  if (getEvent(id)) {
    throw new Error(`Cannot create an event: "${id}" already exists. Edit that scene, or create a variant of it.`);
  }
  const participants = input.participants ?? [];
  assertParticipantsWritable(participants, broughtBack?.participants);
  const { timeAnchor, anchorKind, duration } = input;
  const setsDate = Boolean(timeAnchor || anchorKind);
  writeWholeEvent({
    id,
    title,
    seqIndex,
    timeAnchor,
    anchorKind,
    duration,
    participants,
    ...occurrenceIn(assertSceneOnSpine(input.scene, action)),
    description: input.description ?? '',
    uncertain: input.uncertain ?? false,
    revealChapter: assertRevealChapter(input.revealChapter),
    anchorSetBy: broughtBack ? broughtBack.anchorSetBy : setsDate ? 'author' : null,
  });
  return { id, volatile: false };
}

/** A derived event can be edited too, until the next derivation. */
export function updateEvent(eventId: string, patch: EventPatch, broughtBack?: BroughtBack): EventWriteResult {
  const action = 'edit an event';
  const event = requireEvent(eventId, action);
  const title = patch.title === undefined ? event.title : assertTitle(patch.title, action);
  const seqIndex = assertSeqIndex(givenOr(patch.seqIndex, event.seqIndex), action);
  if (patch.scene !== undefined && !isAuthoredEvent(eventId)) {
    throw new Error(
      `Cannot edit an event: "${event.title}" comes from the manuscript, so it cannot be moved into another scene. Create a new scene that happens in it instead.`,
    );
  }
  const { occurredKind, occurredRef } =
    patch.scene === undefined ? event : occurrenceIn(assertSceneOnSpine(patch.scene, action));
  const participants = patch.participants === null ? [] : patch.participants;
  if (participants) {
    assertParticipantsWritable(participants, [...event.participants, ...(broughtBack?.participants ?? [])]);
  }
  // The author's "no date" is hers too: the story clock doesn't fill it.
  const setsDate = patch.timeAnchor !== undefined || patch.anchorKind !== undefined;
  takingShipsAlong(() =>
    writeWholeEvent({
      id: eventId,
      title,
      seqIndex,
      occurredKind,
      occurredRef,
      participants,
      description: givenOr(patch.description, event.description) ?? '',
      timeAnchor: givenOr(patch.timeAnchor, event.timeAnchor),
      anchorKind: givenOr(patch.anchorKind, event.anchorKind),
      anchorSetBy: broughtBack ? broughtBack.anchorSetBy : setsDate ? 'author' : event.anchorSetBy,
      duration: givenOr(patch.duration, event.duration),
      uncertain: givenOr(patch.uncertain, event.uncertain) ?? false,
      revealChapter: assertRevealChapter(givenOr(patch.revealChapter, event.revealChapter)),
    }),
  );
  return { id: eventId, volatile: !isAuthoredEvent(eventId) };
}

/**
 * The events that it was linked to stay, and go on as variants of one scene. A derivation brings back what comes from the
 * bible, but for a scene that the author has taken out of her text.
 */
export function deleteEventAndLinks(eventId: string): EventDeleteResult {
  const { occurredRef } = requireEvent(eventId, 'delete an event');
  const scene = eventId.startsWith(SCENE_PROFILE_EVENT_PREFIX) ? occurredRef : null;
  const staysAway = scene !== null && isSceneOutdated(scene);
  const [partners, rank] = [listEventVariantLinksFor(eventId), eventRank(eventId)];
  takingShipsAlong(() => {
    for (const [at, partner] of partners.entries()) {
      deleteEventVariantLink(...orderedPair(eventId, partner));
      const nextPartner = partners[at + 1];
      if (nextPartner !== undefined) upsertEventVariantLink(...orderedPair(partner, nextPartner), 'human');
    }
    if (staysAway) setSceneOffTimeline(scene, true);
    deleteEvent(eventId);
  });
  return { id: eventId, linksRemoved: partners.length, rank, volatile: !isAuthoredEvent(eventId) && !staysAway };
}
