import { randomUUID } from 'node:crypto';
import { inNameOrder } from '../../../../shared/common/collator';
import type { Provenance } from '../../../../shared/types/facts/bible';
import type { SavedForm } from '../../../../shared/types/facts/history';
import type { RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';
import { inTransactionOn, type TransactionJob } from '../../transaction';
import { insertRecordSaveRow } from '../history/recordSaves';

/** The History of story events. It works on the connection it is handed, so that copies keep theirs too. */

/** Who changes story events, and by which act. */
export interface EventActor {
  who: Provenance['who'];
  whoName?: string;
  method: string;
  act: string;
}

/** Stands for a writer that gave no name: its change is kept all the same. */
export const UNNAMED_EVENT_ACTOR: EventActor = { who: 'tool', method: 'derived', act: 'unnamed' };

export const AUTHOR_ON_TIMELINE: EventActor = { who: 'author', method: 'timeline', act: 'edited' };

interface StoredEvent {
  title: string | null;
  seq_index: number | null;
  description: string | null;
  time_anchor: string | null;
  anchor_kind: string | null;
  anchor_set_by: string | null;
  duration: string | null;
  uncertain: number;
  occurred_kind: string | null;
  occurred_ref: string | null;
  reveal_chapter: number | null;
}

const eventWithId = perConnection((raw: RawDatabase) => raw.prepare('SELECT * FROM story_events WHERE id = ?'));
const participantsOf = perConnection((raw: RawDatabase) =>
  raw
    .prepare(
      `SELECT entity_kind || ':' || entity_ref || CASE WHEN role <> '' THEN ' (' || role || ')' ELSE '' END
       FROM event_participants WHERE event_id = ?`,
    )
    .pluck(),
);

/** An event with its participants, as its History keeps it; null when there is no such event. */
function eventSnapshot(raw: RawDatabase, eventId: string): SavedForm | null {
  const event = eventWithId(raw).get(eventId) as StoredEvent | undefined;
  if (!event) return null;
  return {
    title: event.title ?? '',
    seqIndex: event.seq_index ?? 0,
    description: event.description ?? '',
    timeAnchor: event.time_anchor,
    anchorKind: event.anchor_kind,
    anchorSetBy: event.anchor_set_by,
    duration: event.duration,
    uncertain: event.uncertain !== 0,
    occurredKind: event.occurred_kind,
    occurredRef: event.occurred_ref,
    revealChapter: event.reveal_chapter,
    participants: (participantsOf(raw).all(eventId) as string[]).sort(inNameOrder),
  };
}

/** Notes what became of an event; says whether anything did. */
function writeEventEntry(
  raw: RawDatabase,
  eventId: string,
  formBefore: SavedForm | null,
  formAfter: SavedForm | null,
  { who, whoName, method, act }: EventActor,
): boolean {
  const snapshot = formAfter ?? formBefore;
  if (!snapshot) return false;
  const changedFields =
    formBefore && formAfter
      ? Object.keys(formAfter).filter((field) => JSON.stringify(formBefore[field]) !== JSON.stringify(formAfter[field]))
      : [];
  if (formBefore && formAfter && changedFields.length === 0) return false;
  insertRecordSaveRow(raw, {
    id: randomUUID(),
    subjectKind: 'event',
    subjectRef: eventId,
    snapshot: { ...snapshot, by: act },
    changedFields,
    source: who === 'author' ? 'yours' : 'tool',
    savedAt: new Date().toISOString(),
    act: !formAfter ? 'deleted' : !formBefore ? 'created' : act,
    who,
    whoName: whoName ?? null,
    method,
  });
  return true;
}

/**
 * Runs a write to the event tables and keeps what it did to the events it is told of, all in one transaction. When they
 * were renumbered ahead of it, `positions` tells where they stood before; an event that it lacks is new.
 */
export function recordEventsWrite<T>(
  raw: RawDatabase,
  eventIds: readonly string[],
  actor: EventActor,
  write: TransactionJob<T>,
  positions?: ReadonlyMap<string, number>,
): T {
  function snapshotBefore(id: string): SavedForm | null {
    const snapshot = eventSnapshot(raw, id);
    if (!snapshot || !positions) return snapshot;
    const seqIndex = positions.get(id);
    return seqIndex === undefined ? null : { ...snapshot, seqIndex };
  }
  return inTransactionOn<T>(raw, () => {
    const snapshotsBefore = new Map(eventIds.map((id) => [id, snapshotBefore(id)]));
    const outcome = write();
    for (const [id, snapshot] of snapshotsBefore) writeEventEntry(raw, id, snapshot, eventSnapshot(raw, id), actor);
    return outcome;
  });
}
