import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import { and, asc, eq, getTableColumns, type SQL, sql } from 'drizzle-orm';
import { decodeStrings } from '../../../../shared/common/storedValues';
import { castOfScene } from '../../../../shared/timeline/sceneCast';
import type { RecordSave } from '../../../../shared/types/facts/history';
import {
  DERIVED_EVENT_PREFIX,
  type EventOverride,
  type EventParticipant,
  type NamedOnlyMark,
  PLACEMENT_OCCURRED_KIND,
  SCENE_PROFILE_EVENT_PREFIX,
  type StoryEvent,
  type StoryEventWithChapter,
} from '../../../../shared/types/timeline/timeline';
import { getDatabase, getRawDatabase, type RawDatabase, schema } from '../../database';
import { keptUntilWritten } from '../../keptUntilWritten';
import { perConnection } from '../../perConnection';
import type { TransactionJob } from '../../transaction';
import { listRecordSaves } from '../history/recordSaves';
import { characterNameReader } from '../records/characters/characterRefs';
import { type EventActor, recordEventsWrite, UNNAMED_EVENT_ACTOR } from './eventHistory';

/** The events of the story. Every write here is kept in the History of the events it changes. */

const { chapters, eventParticipants, sceneProfiles, storyEvents } = schema;
const { createdAt, updatedAt, ...columns } = getTableColumns(storyEvents);
const { entityKind, entityRef, role } = eventParticipants;

/**
 * Who changes events. It travels with the work it was named for, so that what another request writes meanwhile isn't
 * credited to it.
 */
const currentActor = new AsyncLocalStorage<EventActor>();

export const withEventActor = <T>(actor: EventActor, job: () => T): T => currentActor.run(actor, job);

const recordManyEventsWrite = <T>(
  eventIds: readonly string[],
  write: TransactionJob<T>,
  positions?: ReadonlyMap<string, number>,
): T => recordEventsWrite(getRawDatabase(), eventIds, currentActor.getStore() ?? UNNAMED_EVENT_ACTOR, write, positions);

const recordEventWrite = <T>(eventId: string, write: TransactionJob<T>): T =>
  recordManyEventsWrite<T>([eventId], write);

export const listEventHistory = (eventId: string): RecordSave[] => listRecordSaves('event', eventId);

function listParticipants(where?: SQL): Map<string, EventParticipant[]> {
  const byEvent = new Map<string, EventParticipant[]>();
  const rows = getDatabase()
    .select({ eventId: eventParticipants.eventId, entityKind, entityRef, role })
    .from(eventParticipants)
    .where(where)
    // Tens of thousands of rows, read for almost every page: to make records of them would take three times as long.
    .values() as [string, EventParticipant['entityKind'], string, string | null][];
  for (const [eventId, entityKind, entityRef, role] of rows) {
    const participant = { entityKind, entityRef, role };
    const participants = byEvent.get(eventId);
    if (participants) participants.push(participant);
    else byEvent.set(eventId, [participant]);
  }
  return byEvent;
}

const allParticipants = keptUntilWritten(() => listParticipants());

/** The larger half of listing the events. Done in a step of its own, it leaves the next listing little to do. */
export const readParticipantsAhead = (): void => void allParticipants();

function eventsInOrder(...order: SQL[]): StoryEvent[] {
  const participants = allParticipants();
  return getDatabase()
    .select(columns)
    .from(storyEvents)
    .orderBy(asc(storyEvents.seqIndex), ...order)
    .all()
    .map((event) => Object.assign(event, { participants: participants.get(event.id) ?? [] }));
}

/** How two events at one place are ordered. */
export const DERIVED_FIRST = [sql`${storyEvents.id} LIKE ${`${DERIVED_EVENT_PREFIX}%`} DESC`, sql`rowid`];

/** What orders the author's events at one place. */
export const eventRank = (eventId: string): number | null =>
  getRawDatabase().prepare<[string], number>('SELECT rowid FROM story_events WHERE id = ?').pluck().get(eventId) ??
  null;

/** Does nothing where another event has the rank by now. */
export const setEventRank = (eventId: string, rank: number): void =>
  void getRawDatabase().prepare('UPDATE OR IGNORE story_events SET rowid = ? WHERE id = ?').run(rank, eventId);

/** One page asks for the events many times over, so they are read once. Each caller gets copies, which it may change. */
function keptEvents<Event extends StoryEvent>(readEvents: () => Event[]): () => Event[] {
  const readOnce = keptUntilWritten(readEvents);
  return () => readOnce().map((event) => ({ ...event, participants: event.participants.map((one) => ({ ...one })) }));
}

/** All events in story order. */
export const listEvents = keptEvents(() => eventsInOrder(...DERIVED_FIRST));

export const listEventsWithChapter = keptEvents(readEventsWithChapter);

function readEventsWithChapter(): StoryEventWithChapter[] {
  const scenes = getDatabase()
    .select({ name: sceneProfiles.name, chapterId: chapters.id, chapterTitle: chapters.title })
    .from(sceneProfiles)
    .innerJoin(chapters, eq(chapters.id, sceneProfiles.chapterId))
    .all();
  const chapterOf = new Map(scenes.map(({ name, ...chapter }) => [name, chapter]));
  return eventsInOrder().map((event) => {
    const isOfScene = event.occurredKind === 'scene' || event.occurredKind === PLACEMENT_OCCURRED_KIND;
    const chapter = isOfScene && event.occurredRef !== null ? chapterOf.get(event.occurredRef) : undefined;
    return Object.assign(event, chapter ?? { chapterId: null, chapterTitle: null });
  });
}

/** By the ids of the events. */
export const listEventTitles = (): Map<string, string> =>
  new Map(
    getDatabase()
      .select({ id: storyEvents.id, title: storyEvents.title })
      .from(storyEvents)
      .all()
      .map(({ id, title }) => [id, title]),
  );

function firstEvent(where: SQL | undefined): StoryEvent | null {
  const event = getDatabase()
    .select(columns)
    .from(storyEvents)
    .where(where)
    .orderBy(asc(storyEvents.seqIndex))
    .limit(1)
    .get();
  if (!event) return null;
  return { ...event, participants: listParticipants(eq(eventParticipants.eventId, event.id)).get(event.id) ?? [] };
}

export const getEvent = (eventId: string): StoryEvent | null => firstEvent(eq(storyEvents.id, eventId));

export const findSceneEvent = (sceneName: string): StoryEvent | null =>
  firstEvent(and(eq(storyEvents.occurredKind, 'scene'), eq(storyEvents.occurredRef, sceneName)));

/** An event as it is written: what isn't given is emptied, but for who set the date, which then stays as it stands. */
export type StoryEventInput = Pick<StoryEvent, 'id' | 'seqIndex'> & Partial<Omit<StoryEvent, 'participants'>>;

// A derivation writes every event of the series, which is why these statements are built once.
const eventUpsert = perConnection((raw: RawDatabase) =>
  raw.prepare(
    `INSERT INTO story_events (id, seq_index, title, description, time_anchor, anchor_kind, duration, uncertain,
       occurred_kind, occurred_ref, reveal_chapter, anchor_set_by, updated_at)
     VALUES (@id, @seqIndex, @title, @description, @timeAnchor, @anchorKind, @duration, @uncertain,
       @occurredKind, @occurredRef, @revealChapter, @anchorSetBy, @now)
     ON CONFLICT (id) DO UPDATE SET
       seq_index = excluded.seq_index, title = excluded.title, description = excluded.description,
       time_anchor = excluded.time_anchor, anchor_kind = excluded.anchor_kind, duration = excluded.duration,
       uncertain = excluded.uncertain, occurred_kind = excluded.occurred_kind, occurred_ref = excluded.occurred_ref,
       reveal_chapter = excluded.reveal_chapter, updated_at = excluded.updated_at,
       anchor_set_by = CASE WHEN @saysWhoSet THEN excluded.anchor_set_by ELSE anchor_set_by END`,
  ),
);

function upsertEventRow(event: StoryEventInput): void {
  eventUpsert(getRawDatabase()).run({
    id: event.id,
    seqIndex: event.seqIndex,
    title: event.title ?? '',
    description: event.description ?? '',
    timeAnchor: event.timeAnchor ?? null,
    anchorKind: event.anchorKind ?? null,
    duration: event.duration ?? null,
    uncertain: Number(event.uncertain ?? false),
    occurredKind: event.occurredKind ?? null,
    occurredRef: event.occurredRef ?? null,
    revealChapter: event.revealChapter ?? null,
    anchorSetBy: event.anchorSetBy ?? null,
    saysWhoSet: Number(event.anchorSetBy !== undefined),
    now: new Date().toISOString(),
  });
}

export const upsertEvent = (event: StoryEventInput): void => recordEventWrite(event.id, () => upsertEventRow(event));

/** Says in which chapter the reader learns of the event; null says that it is open. */
export function setRevealChapter(eventId: string, revealChapter: number | null): void {
  recordEventWrite(eventId, () =>
    getDatabase()
      .update(storyEvents)
      .set({ revealChapter, updatedAt: new Date().toISOString() })
      .where(eq(storyEvents.id, eventId))
      .run(),
  );
}

type NewParticipant = Omit<EventParticipant, 'role'> & Partial<Pick<EventParticipant, 'role'>>;

const participantsRemoval = perConnection((raw: RawDatabase) =>
  raw.prepare('DELETE FROM event_participants WHERE event_id = ?'),
);
const participantInsertion = perConnection((raw: RawDatabase) =>
  raw.prepare(
    `INSERT INTO event_participants (id, event_id, entity_kind, entity_ref, role)
     VALUES (@id, @eventId, @entityKind, @entityRef, @role)`,
  ),
);

function replaceParticipants(eventId: string, participants: readonly NewParticipant[]): void {
  const raw = getRawDatabase();
  participantsRemoval(raw).run(eventId);
  // Ids that begin alike share a page of the index, and a commit writes every page that it touched.
  const stem = randomUUID();
  participants.forEach(({ entityKind, entityRef, role = null }, place) => {
    participantInsertion(raw).run({ id: `${stem}-${place}`, eventId, entityKind, entityRef, role });
  });
}

/** Makes these the participants of the event, and no others. */
export const setParticipants = (eventId: string, participants: readonly NewParticipant[]): void =>
  recordEventWrite(eventId, () => replaceParticipants(eventId, participants));

/** An event and, where they are given, its participants, as one entry of its History. */
export function writeWholeEvent({
  participants,
  ...event
}: StoryEventInput & { participants?: readonly NewParticipant[] }): void {
  recordEventWrite(event.id, () => {
    upsertEventRow(event);
    if (participants) replaceParticipants(event.id, participants);
  });
}

/** What a derivation decides about an event. Without a list of participants they stay as they are. */
export interface DerivedEvent extends Pick<StoryEvent, 'id' | 'seqIndex' | 'title' | 'description'> {
  occurredKind: string;
  occurredRef: string;
  participants: EventParticipant[] | null;
}

const derivedStatements = perConnection((raw: RawDatabase) => ({
  upsert: raw.prepare(
    `INSERT INTO story_events (id, seq_index, title, description, occurred_kind, occurred_ref, updated_at)
     VALUES (@id, @seqIndex, @title, @description, @occurredKind, @occurredRef, @now)
     ON CONFLICT (id) DO UPDATE SET
       seq_index = excluded.seq_index, title = excluded.title, description = excluded.description,
       occurred_kind = excluded.occurred_kind, occurred_ref = excluded.occurred_ref, updated_at = excluded.updated_at`,
  ),
  move: raw.prepare('UPDATE story_events SET seq_index = @seqIndex, updated_at = @now WHERE id = @eventId'),
  items: raw.prepare<[string], EventParticipant>(
    `SELECT entity_kind AS entityKind, entity_ref AS entityRef, role FROM event_participants
     WHERE event_id = ? AND entity_kind = 'item'`,
  ),
}));

/**
 * Gives all events their new positions at once, and new ones a row. Thousands of entries of History would take too long
 * for one step, so those of the derived events are left to `writeDerivedEvents`.
 */
export function renumberEvents(derived: readonly DerivedEvent[], authored: readonly EventOverride[]): void {
  const { upsert, move } = derivedStatements(getRawDatabase());
  const now = new Date().toISOString();
  const ids = authored.map(({ eventId }) => eventId);
  recordManyEventsWrite(ids, () => {
    for (const { participants, ...event } of derived) {
      const { id: eventId, seqIndex } = event;
      if (move.run({ eventId, seqIndex, now }).changes === 0) upsert.run({ ...event, now });
    }
    for (const override of authored) move.run({ ...override, now });
  });
}

/**
 * Leaves each event's date, duration, doubt, reveal chapter and props as they stand at this moment. `positions` are those
 * of the events before they were renumbered.
 */
export function writeDerivedEvents(events: readonly DerivedEvent[], positions: ReadonlyMap<string, number>): void {
  const { upsert, items } = derivedStatements(getRawDatabase());
  const [ids, now] = [events.map(({ id }) => id), new Date().toISOString()];
  const write = (): void => {
    for (const { participants, ...event } of events) {
      upsert.run({ ...event, now });
      if (participants) replaceParticipants(event.id, [...participants, ...items.all(event.id)]);
    }
  };
  recordManyEventsWrite(ids, write, positions);
}

/** Keeps whom a scene only names, and what that makes of one character's part in its event. */
export function writeSceneMention(
  eventId: string,
  sceneName: string,
  characterName: string,
  mentioned: readonly string[],
  role: string,
): void {
  recordEventWrite(eventId, () => {
    getDatabase()
      .update(sceneProfiles)
      .set({ mentioned: JSON.stringify(mentioned), updatedAt: new Date().toISOString() })
      .where(eq(sceneProfiles.name, sceneName))
      .run();
    getDatabase()
      .update(eventParticipants)
      .set({ role })
      .where(and(eq(eventParticipants.eventId, eventId), eq(entityKind, 'character'), eq(entityRef, characterName)))
      .run();
  });
}

/** The characters whom a scene lists as participants although it only names them. */
export function listNamedOnlyMarks(): NamedOnlyMark[] {
  const { name, participants, mentioned } = sceneProfiles;
  const nameOf = characterNameReader();
  const eventOfScene = new Map<string | null, string>();
  const derived = getDatabase()
    .select({ id: storyEvents.id, sceneName: storyEvents.occurredRef })
    .from(storyEvents)
    .where(eq(storyEvents.occurredKind, 'scene'))
    .all();
  for (const { id, sceneName } of derived) {
    if (id.startsWith(SCENE_PROFILE_EVENT_PREFIX) && !eventOfScene.has(sceneName)) eventOfScene.set(sceneName, id);
  }
  return getDatabase()
    .select({ name, participants, mentioned })
    .from(sceneProfiles)
    .all()
    .flatMap((scene) =>
      castOfScene(
        { participants: decodeStrings(scene.participants), mentioned: decodeStrings(scene.mentioned) },
        nameOf,
      )
        .filter(({ namedOnly }) => namedOnly)
        .map(({ name: entityRef }) => ({
          eventId: eventOfScene.get(scene.name) ?? null,
          sceneName: scene.name,
          entityRef,
        })),
    );
}

/** What others keep about the event, such as its place on a page, is theirs to remove. */
export function deleteEvent(eventId: string): void {
  recordEventWrite(eventId, () => {
    participantsRemoval(getRawDatabase()).run(eventId);
    getDatabase().delete(storyEvents).where(eq(storyEvents.id, eventId)).run();
  });
}
