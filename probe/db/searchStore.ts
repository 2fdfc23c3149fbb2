import type { Database } from 'better-sqlite3';
import { storedSql } from '../../src/main/db/upgrade/probes';
import { backfillProseSearchIndex } from '../../src/main/db/upgrade/search/prose';
import {
  backfillSearchIndex,
  backfillSupersededSearchIndex,
  SEARCHED_TABLES,
  type SearchedTable,
  triggersOf,
} from '../../src/main/db/upgrade/search/records';

/** The search store before aliases and the lexicon, when a place was indexed from its profile alone. */

const LOCATION_PROFILES: SearchedTable = {
  type: 'location',
  table: 'location_profiles',
  key: 'name',
  body: 'description atmosphere lighting sound mood key_features story_significance sub_locations short_form',
};

const withoutAliases = (searched: SearchedTable): SearchedTable =>
  searched.type === 'character_profile' ? { ...searched, body: searched.body.replace('aliases ', '') } : searched;

const TRIGGERS = [...SEARCHED_TABLES.filter(({ type }) => type !== 'lexicon').map(withoutAliases), LOCATION_PROFILES]
  .flatMap(triggersOf)
  .filter(({ name }) => name !== 'superseded_records_au');

/** A copy of a later series keeps its own triggers, which know more columns. Those of props are the same in both. */
export function bringSearchStoreInStep(raw: Database): void {
  for (const { name, statement } of TRIGGERS) {
    if (name.startsWith('prop_profiles_')) raw.exec(`DROP TRIGGER IF EXISTS ${name}`);
    if (!storedSql(raw, 'trigger', name)) raw.exec(statement);
  }
  backfillSearchIndex(raw);
  backfillSupersededSearchIndex(raw);
  backfillProseSearchIndex(raw);
}
