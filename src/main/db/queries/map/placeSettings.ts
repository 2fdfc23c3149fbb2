import { eq, sql } from 'drizzle-orm';
import { DERIVED_EVENT_PREFIX } from '../../../../shared/types/timeline/timeline';
import { getDatabase, schema } from '../../database';

/** The words with which events and scenes say where they take place, without all else that they hold. */

const { eventParticipants, sceneProfiles, storyEvents } = schema;

/** In story order, once for each event that names them. */
export const listEventSettings = (): string[] =>
  getDatabase()
    .select({ ref: eventParticipants.entityRef })
    .from(eventParticipants)
    .innerJoin(storyEvents, eq(storyEvents.id, eventParticipants.eventId))
    .where(eq(eventParticipants.entityKind, 'location'))
    .orderBy(
      storyEvents.seqIndex,
      sql`${storyEvents.id} LIKE ${`${DERIVED_EVENT_PREFIX}%`} DESC`,
      sql`${storyEvents}.rowid`,
      sql`${eventParticipants}.rowid`,
    )
    .all()
    .map(({ ref }) => ref);

/** In the order in which the scenes were stored. */
export const listSceneSettings = (): { name: string; setting: string }[] =>
  getDatabase().select({ name: sceneProfiles.name, setting: sceneProfiles.setting }).from(sceneProfiles).all();
