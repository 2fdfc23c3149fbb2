import { and, eq, sql } from 'drizzle-orm';
import type { EventAnnotation, GatherKind } from '../../../../shared/types/audits/gather';
import type { ParticipantKind } from '../../../../shared/types/timeline/timeline';
import { getDatabase, schema } from '../../database';

/** What the author pinned to scenes. That is no part of the bible, and keeps no History. */

const { eventAnnotations: pins, eventParticipants, storyEvents } = schema;
const kind = sql<GatherKind>`${pins.kind}`;
const scene = { title: storyEvents.title, seqIndex: storyEvents.seqIndex };

export const listEventAnnotations = (): EventAnnotation[] =>
  getDatabase().select({ eventId: pins.eventId, kind, ref: pins.ref }).from(pins).orderBy(sql`rowid`).all();

export function attachAnnotation({ eventId, kind, ref }: EventAnnotation): void {
  const createdAt = new Date().toISOString();
  getDatabase().insert(pins).values({ eventId, kind, ref, createdAt }).onConflictDoNothing().run();
}

export function detachAnnotation({ eventId, kind, ref }: EventAnnotation): void {
  getDatabase()
    .delete(pins)
    .where(and(eq(pins.eventId, eventId), eq(pins.kind, kind), eq(pins.ref, ref)))
    .run();
}

/** The pins of every kind under a name. Title and index are null where the scene is gone. */
export const listPinnedScenes = (ref: string) =>
  getDatabase()
    .select({ kind, eventId: pins.eventId, ...scene })
    .from(pins)
    .leftJoin(storyEvents, eq(storyEvents.id, pins.eventId))
    .where(eq(pins.ref, ref))
    .all();

/** The scenes that list somebody among their participants, in whatever role. */
export const listScenesWith = (entityKind: ParticipantKind, ref: string) =>
  getDatabase()
    .select({ eventId: storyEvents.id, ...scene, role: eventParticipants.role })
    .from(eventParticipants)
    .innerJoin(storyEvents, eq(storyEvents.id, eventParticipants.eventId))
    .where(and(eq(eventParticipants.entityKind, entityKind), eq(eventParticipants.entityRef, ref)))
    .all();
