import Database from 'better-sqlite3';
import type { TableRow } from '../../../../shared/types/identity/identityLedger';
import { identifier } from '../../identifier';
import { matching, statement, tableExists } from './tableRows';

/** Counts over whole tables. A census reads the file of an older series as it is, so any table may be missing. */

/** For a read that the tables of an older series may not fit. That no series is open is still an error. */
export function readOr<T>(fallback: T, query: () => T): T {
  try {
    return query();
  } catch (failure) {
    if (failure instanceof Database.SqliteError) return fallback;
    throw failure;
  }
}

/** How many rows hold each value of the column, the values in the database's order. */
export function countByValue(table: string, column: string, where: TableRow = {}): Map<string, number> {
  if (!tableExists(table)) return new Map();
  const query = `SELECT ${identifier(column)}, count(*) FROM ${identifier(table)} WHERE ${matching(where)}
    GROUP BY 1 ORDER BY 1`;
  return new Map(statement(query).raw().all(Object.values(where)) as [string, number][]);
}

/** For each name of the kind, how many story events name it. */
export const stampsByName = (participantKind: string): Map<string, number> =>
  countByValue('event_participants', 'entity_ref', { entity_kind: participantKind });

export const countOrphanCharacterFacts = (): number =>
  statement(
    `SELECT count(*) FROM bible_facts AS fact WHERE subject_kind = 'character'
     AND NOT EXISTS (SELECT 1 FROM character_profiles WHERE name = fact.subject_ref)`,
  )
    .pluck()
    .get() as number;

/** The statement that made the table; empty when there is none. */
export const tableDefinition = (table: string): string =>
  String(statement("SELECT sql FROM sqlite_master WHERE type = 'table' AND name = ?").pluck().get(table) ?? '');

/** The places in story order of the events in which a character takes part, ascending. */
export function listStampedPositions(name: string): number[] {
  if (!tableExists('event_participants') || !tableExists('story_events')) return [];
  return statement(
    `SELECT event.seq_index FROM event_participants AS stamp JOIN story_events AS event ON event.id = stamp.event_id
     WHERE stamp.entity_kind = 'character' AND stamp.entity_ref = ? ORDER BY 1`,
  )
    .pluck()
    .all(name) as number[];
}
