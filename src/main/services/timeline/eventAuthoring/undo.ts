import { variantedKindOf } from '../../../../shared/audits/convergence';
import { eventDifferences } from '../../../../shared/timeline/eventDifferences';
import { participantKey } from '../../../../shared/timeline/sceneCast';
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
import { namesNowReader } from '../../history/namesNow';
import { createAuthoredEvent, deleteEventAndLinks, updateEvent } from './edits';
import { assertDatabase } from './guards';

const sceneOf = ({ occurredKind, occurredRef }: StoryEvent): string | null =>
  occurredKind === PLACEMENT_OCCURRED_KIND ? occurredRef : null;

/** Who was in a deleted event, by the names that they have now. Two who were merged since are there once. */
function participantsNow({ id, participants }: StoryEvent): EventParticipant[] {
  const deletion = latestRecordSave('event', id);
  if (!deletion) return participants;
  const nameNow = namesNowReader(deletion);
  const renamed = participants.map((participant): EventParticipant => {
    const kind = variantedKindOf(participant.entityKind);
    return kind ? { ...participant, entityRef: nameNow(kind, participant.entityRef) } : participant;
  });
  return [...new Map(renamed.map((one) => [participantKey(one), one])).values()];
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
    const back = { ...before, participants: participantsNow(before) };
    const result = createAuthoredEvent({ ...back, id: eventId, scene: sceneOf(before) }, back);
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
