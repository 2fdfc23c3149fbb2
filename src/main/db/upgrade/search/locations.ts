import type { Database } from 'better-sqlite3';
import { coalesceBody, reindex, removeFromIndexSql, type SearchedRows, type SearchTrigger, whenChanged } from './rows';

const LOCATION_SEARCH_COLS = [
  'aliases',
  'description',
  'atmosphere',
  'lighting',
  'sound',
  'mood',
  'key_features',
  'story_significance',
  'sub_locations',
  'short_form',
] as const;
const PLACE_SEARCH_COLS = ['description', 'place_kind'] as const;

interface LocationBodySource {
  table: string;
  contributes: string;
  keyedBy: readonly string[];
  /** The columns read for the body beside the names above. */
  reads: readonly string[];
  /** A row adds nothing to the body while this column is empty, as it mostly is: to renew thousands takes a second. */
  addsOnly?: string;
}

/** A location is known by one name in up to five tables. All of them make up what it is found by, in this order. */
export const LOCATION_BODY_SOURCES: readonly LocationBodySource[] = [
  {
    table: 'location_profiles',
    contributes: 'what the bible says of the place',
    keyedBy: ['name'],
    reads: LOCATION_SEARCH_COLS,
  },
  {
    table: 'map_places',
    contributes: "the place's description on the map and the word for its kind",
    keyedBy: ['name'],
    reads: PLACE_SEARCH_COLS,
  },
  {
    table: 'place_relations',
    contributes: 'the name of every place related to this one, in both directions',
    keyedBy: ['from_ref', 'to_ref'],
    reads: [],
  },
  {
    table: 'location_containments',
    contributes: 'the names of what contains this place and of what it contains',
    keyedBy: ['child_ref', 'parent_ref'],
    reads: [],
  },
  {
    table: 'place_sources',
    contributes: "the name of the place from which this one's position was worked out",
    keyedBy: ['place_name'],
    reads: ['anchor_name'],
    addsOnly: 'anchor_name',
  },
];

/** The SQL of everything that the location whose name `nameExpr` gives is found by. */
export function locationBodySql(nameExpr: string): string {
  const profileBody = coalesceBody(LOCATION_SEARCH_COLS);
  const parts = [
    `SELECT ${profileBody} FROM location_profiles WHERE name = ${nameExpr}`,
    `SELECT ${coalesceBody(PLACE_SEARCH_COLS)} FROM map_places WHERE name = ${nameExpr}`,
    `SELECT group_concat(ref, ' ') FROM (
       SELECT to_ref AS ref FROM place_relations WHERE from_ref = ${nameExpr}
       UNION ALL SELECT from_ref FROM place_relations WHERE to_ref = ${nameExpr} ORDER BY ref)`,
    `SELECT group_concat(ref, ' ') FROM (
       SELECT parent_ref AS ref FROM location_containments WHERE child_ref = ${nameExpr}
       UNION ALL SELECT child_ref FROM location_containments WHERE parent_ref = ${nameExpr} ORDER BY ref)`,
    `SELECT anchor_name FROM place_sources WHERE place_name = ${nameExpr}`,
  ];
  return coalesceBody(parts.map((part) => `(${part})`));
}

/** Refreshes the row of one name, which exists while the bible or the map has a place of that name. */
export const locationUnionSql = (nameExpr: string): string => `
  ${removeFromIndexSql('location', nameExpr)}
  INSERT INTO search_index (entity_type, entity_key, title, body)
    SELECT 'location', ${nameExpr}, ${nameExpr}, ${locationBodySql(nameExpr)}
    WHERE EXISTS (SELECT 1 FROM location_profiles WHERE name = ${nameExpr})
       OR EXISTS (SELECT 1 FROM map_places WHERE name = ${nameExpr});`;

const TIMINGS = [
  { timing: 'INSERT', suffix: 'ai', rows: ['new'] },
  { timing: 'DELETE', suffix: 'ad', rows: ['old'] },
  { timing: 'UPDATE', suffix: 'au', rows: ['old', 'new'] },
] as const;

const whenFilled = (row: string, column?: string): string => (column ? `WHEN ${row}.${column} <> ''` : '');

export const LOCATION_SEARCH_TRIGGERS = LOCATION_BODY_SOURCES.flatMap(({ table, keyedBy, reads, addsOnly }) =>
  TIMINGS.map(({ timing, suffix, rows }) => ({
    name: `${table}_${suffix}`,
    timing,
    table,
    rows: rows.flatMap((row) => keyedBy.map((column) => `${row}.${column}`)),
    when: timing === 'UPDATE' ? whenChanged([...keyedBy, ...reads]) : whenFilled(rows[0], addsOnly),
  })),
);

export const locationSearchTriggers = (): SearchTrigger[] =>
  LOCATION_SEARCH_TRIGGERS.map(({ name, timing, table, rows, when }) => ({
    name,
    statement: `CREATE TRIGGER ${name} AFTER ${timing} ON ${table} ${when}
      BEGIN ${rows.map(locationUnionSql).join('')} END`,
  }));

export const SEARCHED_LOCATIONS: SearchedRows = {
  type: 'location',
  contents: `SELECT name AS key, name AS title, ${locationBodySql('n.name')} AS body
     FROM (SELECT name FROM location_profiles UNION SELECT name FROM map_places) n`,
};

export const backfillLocationSearchIndex = (raw: Database): void => reindex(raw, SEARCHED_LOCATIONS);
