import { count, eq } from 'drizzle-orm';
import type { Steps } from '../../../../shared/common/steps';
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

const CHARACTERS_OF_STEP = 250;

/** How many events have both the character and the location in them. */
export function* countSharedEvents(): Steps<Presence[]> {
  // In database order, so that two of them mark a range.
  const characters = getRawDatabase()
    .prepare<[], string>(
      `SELECT DISTINCT entity_ref FROM event_participants WHERE entity_kind = 'character' ORDER BY 1`,
    )
    .pluck()
    .all();
  const presences: Presence[][] = [];
  for (let start = 0; start < characters.length; start += CHARACTERS_OF_STEP) {
    const names = characters.slice(start, start + CHARACTERS_OF_STEP);
    const counting = getRawDatabase().prepare<unknown[], Presence>(
      `SELECT someone.entity_ref AS character, somewhere.entity_ref AS location, count(*) AS events
       FROM event_participants someone
       JOIN event_participants somewhere ON somewhere.event_id = someone.event_id AND somewhere.entity_kind = 'location'
       WHERE someone.entity_kind = 'character' AND someone.entity_ref BETWEEN ? AND ?
       GROUP BY character, location`,
    );
    presences.push(counting.all(names[0], names.at(-1)));
    yield;
  }
  return presences.flat();
}
