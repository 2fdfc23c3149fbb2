import type { Database } from 'better-sqlite3';
import type { SearchEntityType } from '../../../../shared/knowledge/searchLabels';
import { coalesceBody, reindex, removeFromIndexSql, type SearchedRows, type SearchTrigger, whenChanged } from './rows';

export interface SearchedTable {
  type: SearchEntityType;
  table: string;
  key: string;
  /** The index keeps every key as a text. */
  keyIsNumber?: true;
  /** What the title is made of, columns and quoted texts; else it is the key. */
  title?: readonly string[];
  /** The columns that can be searched, separated by blanks. */
  body: string;
}

export const SEARCHED_TABLES: readonly SearchedTable[] = [
  { type: 'draft', table: 'drafts', key: 'filename', body: 'content' },
  {
    type: 'character_profile',
    table: 'character_profiles',
    key: 'name',
    body: `aliases full_name role occupation core_motivation greatest_fear fatal_flaw moral_code defense_mechanisms
      psychology arc_start_state arc_growth_direction arc_end_state current_status secrets running_threads humor_style
      stress_response speech_patterns verbal_tics sample_lines`,
  },
  {
    type: 'series_bible',
    table: 'series_bible',
    key: 'id',
    title: ['title'],
    body: `logline synopsis genre central_theme secondary_themes world_rules tone visual_style dialog_style
      humor_approach technology_level violence_level language_level mature_content easter_eggs`,
  },
  { type: 'role', table: 'roles', key: 'name', body: 'content' },
  { type: 'reference', table: 'reference_notes', key: 'name', body: 'content' },
  {
    type: 'story_arc',
    table: 'story_arcs',
    key: 'name',
    body: 'summary setup crisis_point resolution current_status escalation_points',
  },
  { type: 'setup_payoff', table: 'setup_payoffs', key: 'setup', body: 'setup introduced payoff' },
  {
    type: 'chapter_state',
    table: 'chapter_states',
    key: 'chapter_number',
    keyIsNumber: true,
    title: ["'Chapter '", 'chapter_number'],
    body: 'character_states open_questions immediate_consequences',
  },
  {
    type: 'prop_profile',
    table: 'prop_profiles',
    key: 'name',
    body: `aliases prop_type description narrative_function symbolism origin first_appearance owner current_holder
      current_status last_known_location contents associated_characters tags`,
  },
  {
    type: 'secret',
    table: 'secret_profiles',
    key: 'name',
    body: `aliases secret_type content keeper known_by kept_from leverage stakes carrier first_hinted revelation
      current_status`,
  },
  {
    type: 'scene_profile',
    table: 'scene_profiles',
    key: 'name',
    body: 'synopsis setting time_of_day pov mood story_function participants',
  },
  {
    type: 'lexicon',
    table: 'lexicon_terms',
    key: 'name',
    body: `term_type definition ordinary_meaning literal_gloss part_of_speech usage coined_by first_appearance variants
      related_terms`,
  },
  {
    type: 'dialog',
    table: 'dialog_lines',
    key: 'id',
    title: ['character_name'],
    body: 'character_name text parenthetical',
  },
  {
    type: 'superseded',
    table: 'superseded_records',
    key: 'id',
    title: ['subject_ref', "' · '", 'field'],
    body: 'superseded_value reasoning',
  },
];

const columnsIn = (body: string): string[] => body.split(/\s+/);

const keyText = ({ key, keyIsNumber }: SearchedTable, row = ''): string =>
  keyIsNumber ? `CAST(${row}${key} AS TEXT)` : `${row}${key}`;

const contentsOf = (searched: SearchedTable): string => {
  const { table, key, title = [key], body } = searched;
  return `SELECT ${keyText(searched)} AS key, ${title.join(' || ')} AS title, ${coalesceBody(columnsIn(body))} AS body
   FROM ${table}`;
};

export function triggersOf(searched: SearchedTable): SearchTrigger[] {
  const { type, table, key, title = [], body } = searched;
  const remove = (row: 'old' | 'new') => removeFromIndexSql(type, keyText(searched, `${row}.`));
  const insert = `INSERT INTO search_index (entity_type, entity_key, title, body)
    SELECT '${type}', key, title, body FROM (${contentsOf(searched)} WHERE ${key} = new.${key});`;
  const columns = new Set([key, ...title.filter((part) => !part.startsWith("'")), ...columnsIn(body)]);
  return [
    { suffix: 'ai', when: 'AFTER INSERT', only: '', does: `${remove('new')} ${insert}` },
    { suffix: 'ad', when: 'AFTER DELETE', only: '', does: remove('old') },
    {
      suffix: 'au',
      when: 'AFTER UPDATE',
      only: whenChanged([...columns]),
      does: `${remove('old')} ${remove('new')} ${insert}`,
    },
  ].map(({ suffix, when, only, does }) => {
    const name = `${table}_${suffix}`;
    return { name, statement: `CREATE TRIGGER ${name} ${when} ON ${table} ${only} BEGIN ${does} END` };
  });
}

export const recordSearchTriggers = (): SearchTrigger[] => SEARCHED_TABLES.flatMap(triggersOf);

export const SEARCHED_RECORDS: readonly SearchedRows[] = SEARCHED_TABLES.map((searched) => ({
  type: searched.type,
  contents: contentsOf(searched),
}));

export function reindexRecords(raw: Database, only?: SearchEntityType): void {
  for (const rows of SEARCHED_RECORDS) if (!only || rows.type === only) reindex(raw, rows);
}

export const backfillSearchIndex = (raw: Database): void => reindexRecords(raw, 'dialog');
export const backfillSupersededSearchIndex = (raw: Database): void => reindexRecords(raw, 'superseded');
