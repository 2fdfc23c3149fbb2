import { randomUUID } from 'node:crypto';
import { variantedKindOf } from '../../../../shared/audits/convergence';
import { groupBy } from '../../../../shared/common/groupBy';
import { eventDifferences } from '../../../../shared/timeline/eventDifferences';
import { participantKey } from '../../../../shared/timeline/sceneCast';
import type { RecordSave } from '../../../../shared/types/facts/history';
import type { EventEditReceipt, EventWriteResult } from '../../../../shared/types/timeline/eventAuthoring';
import {
  type EventParticipant,
  isAuthoredEvent,
  PARTICIPANT_KINDS,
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

const textOf = ({ entityKind, entityRef, role }: EventParticipant): string =>
  `${entityKind}:${entityRef}${role ? ` (${role})` : ''}`;

/** Who was in a deleted event. A merge that was undone since has given the note of the deletion its names back. */
function castOf({ snapshot }: RecordSave, { participants }: StoryEvent): EventParticipant[] {
  if (!Array.isArray(snapshot.participants)) return participants;
  const [texts, known] = [snapshot.participants.map(String), participants.map(textOf)];
  const renamed = texts.flatMap((text): EventParticipant[] => {
    const [, stored, entityRef = '', role = null] = /^(\w+):(.*?)(?: \((present|mentioned)\))?$/s.exec(text) ?? [];
    const entityKind = PARTICIPANT_KINDS.find((kind) => kind === stored);
    return entityKind && !known.includes(text) ? [{ entityKind, entityRef, role }] : [];
  });
  return [...participants.filter((one) => texts.includes(textOf(one))), ...renamed];
}

/** Brings a deleted event back. Two who were merged since are in it once, until the merge is undone. */
function recreateEvent(before: StoryEvent): EventWriteResult {
  const scene = sceneOf(before);
  const deletion = latestRecordSave('event', before.id);
  if (!deletion) return createAuthoredEvent({ ...before, scene }, before);
  const nameNow = namesNowReader(deletion);
  const cast = castOf(deletion, before).map((then) => {
    const kind = variantedKindOf(then.entityKind);
    return { kind, then, now: kind ? { ...then, entityRef: nameNow(kind, then.entityRef) } : then };
  });
  const back = { ...before, participants: [...new Map(cast.map(({ now }) => [participantKey(now), now])).values()] };
  const result = createAuthoredEvent({ ...back, scene }, back);
  for (const [kind, some] of groupBy(cast, (one) => one.kind)) {
    const rows = some.map(({ then: { entityKind, entityRef, role } }) => ({
      column: 'entity_ref',
      key: { event_id: before.id, entity_kind: entityKind, entity_ref: entityRef },
      rest: { id: randomUUID(), role },
    }));
    const names = some.map(({ then, now }) => [then.entityRef, now.entityRef] as const);
    if (kind) tellMergesOfRows({ entry: deletion, kind, names }, 'event_participants', rows);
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
