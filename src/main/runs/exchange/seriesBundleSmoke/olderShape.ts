/*
 * Builds an old-shaped series in memory, applies the present schema to it and checks that this
 * succeeds, adds the missing column and keeps the rows. The column lists below feed the SQL that
 * makes the old tables.
 */
import Database from 'better-sqlite3';
import { messageOf } from '../../../../shared/common/unknownValues';
import { applySchema } from '../../../db/database';
import { columnsOf, rowCount } from '../../../db/upgrade/probes';
import { factsTableSql } from '../../kit/olderBibleTables';
import { pairs, type Recorder } from '../../kit/selfCheck';

/**
 * Splits on any run of whitespace, so a list may wrap over lines: 'sound mood' becomes "sound TEXT
 * NOT NULL DEFAULT '', mood TEXT NOT NULL DEFAULT ''".
 */
const textColumns = (names: string): string =>
  names
    .split(/\s+/)
    .map((name) => `${name} TEXT NOT NULL DEFAULT ''`)
    .join(', ');

/**
 * Must not contain `aliases`: its absence is what makes this table older than the trigger that
 * reads it.
 */
const CHARACTER_COLUMNS = `full_name role occupation core_motivation greatest_fear fatal_flaw moral_code
  defense_mechanisms psychology arc_start_state arc_growth_direction arc_end_state current_status secrets
  running_threads humor_style stress_response speech_patterns verbal_tics sample_lines`;
const LOCATION_COLUMNS =
  'description atmosphere lighting sound mood key_features story_significance sub_locations short_form';

/** Its trigger names a column that only the upgrade adds, and its facts know two kinds of subject. */
const OLDER_SERIES = `
  CREATE TABLE character_profiles (name TEXT PRIMARY KEY, ${textColumns(CHARACTER_COLUMNS)});
  CREATE TABLE location_profiles (name TEXT PRIMARY KEY, ${textColumns(LOCATION_COLUMNS)});
  CREATE VIRTUAL TABLE search_index USING fts5(entity_type, entity_key, title, body);
  ${factsTableSql(['character', 'location'])}
  INSERT INTO character_profiles (name) VALUES ('Maren Tolvey');
  CREATE TRIGGER character_profiles_ai AFTER INSERT ON character_profiles BEGIN
    INSERT INTO search_index VALUES ('character_profile', new.name, new.name, new.aliases || ' ' || new.full_name);
  END;
  INSERT INTO bible_facts (id, subject_kind, subject_ref, field, asserted_value, origin)
    VALUES ('f1', 'character', 'Maren Tolvey', 'role', 'pilot', 'authored');`;

export function checkOlderShapeOpens({ ok }: Recorder): void {
  // The character is inserted before the trigger exists; afterwards the insert would fail on the
  // missing column. `exec` returns the database, so it can be assigned directly.
  const legacy = new Database(':memory:').exec(OLDER_SERIES);
  let threw = '';
  // A throw is kept as text rather than passed on, so check 20 can report it and the two later
  // checks still run.
  try {
    applySchema(legacy);
  } catch (failure) {
    threw = `threw: ${messageOf(failure)}`;
  }
  const columns = [...columnsOf(legacy, 'character_profiles')];
  const [facts, characters] = ['bible_facts', 'character_profiles'].map((table) => rowCount(legacy, table));
  // Everything the checks need has been read by now; closing discards an in-memory database.
  legacy.close();
  ok('20. ★★ an older corpus (no `aliases`, trigger names it, CHECK behind) OPENS', threw === '', threw);
  ok(
    '21. ★ …and the migration it was blocked on actually LANDED (`aliases` is there)',
    columns.includes('aliases'),
    columns,
  );
  ok(
    '22. ★★ …and it brought the DATA with it — an empty migration is not a successful one',
    facts === 1 && characters === 1,
    pairs({ facts, characters }),
  );
}
