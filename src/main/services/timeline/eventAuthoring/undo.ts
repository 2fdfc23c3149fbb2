/*
 * Takes one edit back with the help of its receipt, which holds the event before and after.
 * `undoEventEdit` first compares the stored event with the state the edit left, then deletes,
 * recreates or updates it, depending on which of the two sides exist. People may have been merged
 * since, so the edit's entry in the History serves to translate the cast into today's names. Once
 * the event is written, those merges are told about the restored rows as well.
 */
import { randomUUID } from 'node:crypto';
import { variantedKindOf } from '../../../../shared/audits/convergence';
import { eventDifferences } from '../../../../shared/timeline/eventDifferences';
import { participantKey } from '../../../../shared/timeline/sceneCast';
import type { RecordSave } from '../../../../shared/types/facts/history';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import type { EventEditReceipt, EventWriteResult } from '../../../../shared/types/timeline/eventAuthoring';
import {
  type EventParticipant,
  isAuthoredEvent,
  PARTICIPANT_KINDS,
  PLACEMENT_OCCURRED_KIND,
  type StoryEvent,
} from '../../../../shared/types/timeline/timeline';
import { inTransaction } from '../../../db/database';
import { latestRecordSave, listRecordSaves } from '../../../db/queries/history/recordSaves';
import { getEvent, setEventRank } from '../../../db/queries/timeline/storyEvents';
import { tellMergesOfRows } from '../../history/mergesSince';
import { namesNowReader } from '../../history/namesNow';
import { takingShipsAlong } from '../../map/movement/vesselMovement';
import { createAuthoredEvent, deleteEventAndLinks, updateEvent } from './edits';
import { assertDatabase } from './guards';

const sceneOf = ({ occurredKind, occurredRef }: StoryEvent): string | null =>
  occurredKind === PLACEMENT_OCCURRED_KIND ? occurredRef : null;

/**
 * The form in which a History entry notes a participant: "character:Ann (present)", or
 * "location:Harbour" without a role. `castOf` takes it apart and `entryOfEdit` compares it as
 * text, so a change here must be made there too.
 */
const textOf = ({ entityKind, entityRef, role }: EventParticipant): string =>
  `${entityKind}:${entityRef}${role ? ` (${role})` : ''}`;

/** Who was in a deleted event. A merge that was undone since has given the note of the deletion its names back. */
function castOf({ snapshot }: RecordSave, { participants }: StoryEvent): EventParticipant[] {
  // An entry that holds no list of participants can't correct anything, so the receipt's cast
  // stands.
  if (!Array.isArray(snapshot.participants)) return participants;
  const [texts, eventTexts] = [snapshot.participants.map(String), participants.map(textOf)];
  const renamed = texts.flatMap((text): EventParticipant[] => {
    // The name is matched lazily, so that a role at the end is split off while other brackets stay
    // in the name: "character:Ann (the elder) (present)" gives "Ann (the elder)" and "present". A
    // text of another shape, or of an unknown kind, is left out.
    const [, kindText, entityRef = '', role = null] = /^(\w+):(.*?)(?: \((present|mentioned)\))?$/s.exec(text) ?? [];
    const entityKind = PARTICIPANT_KINDS.find((kind) => kind === kindText);
    return entityKind && !eventTexts.includes(text) ? [{ entityKind, entityRef, role }] : [];
  });
  // Where receipt and note agree, the receipt's member is kept. If the receipt has Bob and the
  // note has Robert, Bob goes and Robert is added from the note.
  return [...participants.filter((one) => texts.includes(textOf(one))), ...renamed];
}

/**
 * The cast to write, together with the step that has to follow once it is written.
 */
interface CastNow {
  participants: EventParticipant[];
  /** Tells the merges since of whoever is in the event again. */
  tellMerges(eventId: string): void;
}

/** Who was in an event at an entry of its History, as they are called now. Two who were merged since are in it once. */
function castNow(entry: RecordSave, participants: readonly EventParticipant[]): CastNow {
  const nameNow = namesNowReader(entry);
  const cast = participants.map((member) => {
    // Kinds that have no variants keep the name they were stored with.
    const kind = variantedKindOf(member.entityKind);
    return { kind, member, now: kind ? { ...member, entityRef: nameNow(kind, member.entityRef) } : member };
  });
  // For members that now share a key, the Map keeps the first one's position and the last one's
  // values.
  return {
    participants: [...new Map(cast.map(({ now }) => [participantKey(now), now])).values()],
    tellMerges(eventId) {
      for (const kind of MERGE_SUBJECT_KINDS) {
        // Goes through the full cast and not the list without duplicates, so that both halves of a
        // merged pair are told.
        const members = cast.filter((one) => one.kind === kind);
        // Each row is described under its old name, as it would have stood before the merge;
        // `names` pairs that name with the present one.
        const rows = members.map(({ member: { entityKind, entityRef, role } }) => ({
          column: 'entity_ref',
          key: { event_id: eventId, entity_kind: entityKind, entity_ref: entityRef },
          cells: { id: randomUUID(), role },
        }));
        const names = members.map(({ member, now }) => [member.entityRef, now.entityRef] as const);
        tellMergesOfRows({ entry, kind, names, record: eventId }, 'event_participants', rows);
      }
    },
  };
}

function recreateEvent(event: StoryEvent): EventWriteResult {
  const scene = sceneOf(event);
  // Read before the event is created again, since the creation is an entry of the History too and
  // would then be the latest.
  const deletion = latestRecordSave('event', event.id);
  if (!deletion) return createAuthoredEvent({ ...event, scene }, event);
  const { participants, tellMerges } = castNow(deletion, castOf(deletion, event));
  const restoredEvent = { ...event, participants };
  const result = createAuthoredEvent({ ...restoredEvent, scene }, restoredEvent);
  tellMerges(event.id);
  return result;
}

/** The entry that an edit has left in the History of its event. A merge or an undo may have left a later one like it. */
function entryOfEdit({ verb, eventId }: EventEditReceipt, eventAfter: StoryEvent): RecordSave | undefined {
  // Sorted on both sides, so that the order of the participants doesn't matter.
  const cast = JSON.stringify(eventAfter.participants.map(textOf).sort());
  const saves = listRecordSaves('event', eventId);
  if (verb === 'create') return saves.find(({ act }) => act === 'created');
  // Takes the last edit that left exactly this cast. When none fits, the caller goes on with the
  // names in the receipt.
  return saves.findLast(
    ({ act, snapshot: { participants } }) =>
      act === 'edited' && Array.isArray(participants) && JSON.stringify(participants.toSorted()) === cast,
  );
}

function undoDelete({ eventId, linksRemoved = 0, rank }: EventEditReceipt, event: StoryEvent): EventWriteResult {
  // Both refusals come before anything is written. Links to other realities are not in the receipt
  // beyond their number, so they could not be put back.
  if (linksRemoved > 0) {
    throw new Error(
      `Cannot undo: deleting "${event.title}" also removed ${linksRemoved} link(s) to the same scene in other realities, and bringing it back would not restore them.`,
    );
  }
  if (!isAuthoredEvent(eventId)) {
    throw new Error(`Cannot undo: "${event.title}" came from the manuscript. Re-derive the timeline to bring it back.`);
  }
  return takingShipsAlong(() => {
    const result = recreateEvent(event);
    // The event has to exist again before its rank can be set. A receipt without a rank leaves the
    // one that the creation gave.
    if (rank) setEventRank(eventId, rank);
    return result;
  });
}

/** Puts an event back as it was before an edit, as long as nothing has changed it since. */
export function undoEventEdit(receipt: EventEditReceipt): EventWriteResult {
  assertDatabase('undo an edit');
  const { eventId, before, after } = receipt;
  const live = getEvent(eventId);
  const edit = after && live ? entryOfEdit(receipt, after) : undefined;
  // A merge since the edit must not pass for a newer change. If the edit left Bob and he is now
  // merged into Robert, the expected cast says Robert too and matches the stored one.
  const expected = after && edit ? { ...after, participants: castNow(edit, after.participants).participants } : after;
  const differences = eventDifferences(live, expected);
  if (differences.length > 0) {
    throw new Error(
      `Cannot undo: "${after?.title ?? before?.title ?? eventId}" has changed since that edit (${differences.join(', ')}). Undoing now would erase the newer change.`,
    );
  }
  // With no state before it, the edit was the creation, and deleting the event undoes it.
  if (!before) return deleteEventAndLinks(eventId);
  // The comparison has passed with no stored event, so the edit was a deletion.
  if (!live) return undoDelete(receipt, before);
  // The scene goes into the patch only for an authored event that changed scenes; otherwise it
  // stays undefined.
  const wasMoved = isAuthoredEvent(eventId) && sceneOf(before) !== sceneOf(live);
  // Where the edit left the date alone, the story clock may have claimed it since.
  const anchorSetBy = before.anchorSetBy === after?.anchorSetBy ? live.anchorSetBy : before.anchorSetBy;
  // Without an entry the names are used as the receipt has them, and there are no merges to tell.
  const { participants, tellMerges } = edit
    ? castNow(edit, before.participants)
    : { participants: before.participants };
  const restoredEvent = { ...before, participants };
  const patch = { ...restoredEvent, scene: wasMoved ? sceneOf(before) : undefined };
  // The event and what the merges are told stand or fall together.
  return inTransaction(() => {
    const result = updateEvent(eventId, patch, { ...restoredEvent, anchorSetBy });
    tellMerges?.(eventId);
    return result;
  });
}
