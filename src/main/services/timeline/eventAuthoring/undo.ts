import { randomUUID } from 'node:crypto';
import { variantedKindOf } from '../../../../shared/audits/convergence';
import { eventDifferences } from '../../../../shared/timeline/eventDifferences';
import { participantKey } from '../../../../shared/timeline/sceneCast';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import type { EventEditReceipt, EventWriteResult } from '../../../../shared/types/timeline/eventAuthoring';
import {
  type EventParticipant,
  isAuthoredEvent,
  PLACEMENT_OCCURRED_KIND,
  type StoryEvent,
} from '../../../../shared/types/timeline/timeline';
import { inTransaction } from '../../../db/database';
import { latestRecordSave } from '../../../db/queries/history/recordSaves';
import { getEvent, setEventRank } from '../../../db/queries/timeline/storyEvents';
import { tellMergesOfRows } from '../../history/mergesSince';
import { namesNowReader } from '../../history/namesNow';
import { createAuthoredEvent, deleteEventAndLinks, updateEvent } from './edits';
import { assertDatabase } from './guards';

const sceneOf = ({ occurredKind, occurredRef }: StoryEvent): string | null =>
  occurredKind === PLACEMENT_OCCURRED_KIND ? occurredRef : null;

/** Everybody who was in a deleted event, as they were called then and as they are now. */
function participantsThenAndNow({ id, participants }: StoryEvent): { then: EventParticipant; now: EventParticipant }[] {
  const deletion = latestRecordSave('event', id);
  const nameNow = deletion && namesNowReader(deletion);
  return participants.map((then) => {
    const kind = variantedKindOf(then.entityKind);
    return { then, now: kind && nameNow ? { ...then, entityRef: nameNow(kind, then.entityRef) } : then };
  });
}

/** Brings a deleted event back. Two who were merged since are in it once, until the merge is undone. */
function recreateEvent(before: StoryEvent): EventWriteResult {
  const cast = participantsThenAndNow(before);
  const participants = [...new Map(cast.map(({ now }) => [participantKey(now), now])).values()];
  const back = { ...before, participants };
  const result = createAuthoredEvent({ ...back, scene: sceneOf(before) }, back);
  for (const kind of MERGE_SUBJECT_KINDS) {
    const ofKind = cast.filter(({ then }) => variantedKindOf(then.entityKind) === kind);
    const rows = ofKind.map(({ then: { entityKind, entityRef, role } }) => ({
      column: 'entity_ref',
      key: { event_id: before.id, entity_kind: entityKind, entity_ref: entityRef },
      rest: { id: randomUUID(), role },
    }));
    const names = ofKind.map(({ then, now }) => [then.entityRef, now.entityRef] as const);
    tellMergesOfRows('event_participants', kind, rows, names);
  }
  return result;
}

function undoDelete({ eventId, linksRemoved = 0, rank }: EventEditReceipt, before: StoryEvent): EventWriteResult {
  if (linksRemoved > 0) {
    throw new Error(
      `Cannot undo: deleting "${before.title}" also removed ${linksRemoved} link(s) to the same scene in other realities, and bringing it back would not restore them.`,
    );
  }
  if (!isAuthoredEvent(eventId)) {
    throw new Error(
      `Cannot undo: "${before.title}" came from the manuscript. Re-derive the timeline to bring it back.`,
    );
  }
  return inTransaction(() => {
    const result = recreateEvent(before);
    if (rank) setEventRank(eventId, rank);
    return result;
  });
}

/** Puts an event back as it was before an edit, as long as nothing has changed it since. */
export function undoEventEdit(receipt: EventEditReceipt): EventWriteResult {
  assertDatabase('undo an edit');
  const { eventId, before, after } = receipt;
  const live = getEvent(eventId);
  const differences = eventDifferences(live, after);
  if (differences.length > 0) {
    throw new Error(
      `Cannot undo: "${after?.title ?? before?.title ?? eventId}" has changed since that edit (${differences.join(', ')}). Undoing now would erase the newer change.`,
    );
  }
  if (!before) return deleteEventAndLinks(eventId);
  if (!live) return undoDelete(receipt, before);
  const wasMoved = isAuthoredEvent(eventId) && sceneOf(before) !== sceneOf(live);
  // Where the edit left the date alone, the story clock may have claimed it since.
  const anchorSetBy = before.anchorSetBy === after?.anchorSetBy ? live.anchorSetBy : before.anchorSetBy;
  const patch = { ...before, scene: wasMoved ? sceneOf(before) : undefined };
  return updateEvent(eventId, patch, { ...before, anchorSetBy });
}
