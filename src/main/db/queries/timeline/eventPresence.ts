import { count, eq } from 'drizzle-orm';
import { getDatabase, getRawDatabase, schema } from '../../database';

/** Who takes part in the events of the story, and who is where with that. */

/** In how many events each character takes part. */
export function countEventsByCharacter(): Map<string, number> {
  const { entityKind, entityRef } = schema.eventParticipants;
  const counted = getDatabase()
    .select({ entityRef, events: count() })
    .from(schema.eventParticipants)
    .where(eq(entityKind, 'character'))
    .groupBy(entityRef)
    .all();
  return new Map(counted.map(({ entityRef, events }) => [entityRef, events]));
}

export interface Presence {
  character: string;
  location: string;
  events: number;
}

/** How many events have both the character and the location in them. */
export const countSharedEvents = (): Presence[] =>
  getRawDatabase()
    .prepare<[], Presence>(
      `SELECT someone.entity_ref AS character, somewhere.entity_ref AS location, count(*) AS events
       FROM event_participants someone
       JOIN event_participants somewhere ON somewhere.event_id = someone.event_id AND somewhere.entity_kind = 'location'
       WHERE someone.entity_kind = 'character'
       GROUP BY character, location`,
    )
    .all();
