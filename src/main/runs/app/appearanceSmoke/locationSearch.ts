/*
 * Checks that the search index of locations cannot fall behind the tables it is made from. The
 * declared triggers are compared with the declared sources of the body as data, while the upgrade,
 * the place store and the graph rebuild are searched as text for the calls that create, backfill
 * and refresh. Both exported checks use `keyGapsOf`, one for the two tables that supply names and
 * one for all sources of the body. Gaps and silent writers are written into the names of the
 * conditions, so a failure tells which they are.
 */
import { LOCATION_BODY_SOURCES, LOCATION_SEARCH_TRIGGERS, locationBodySql } from '../../../db/database';
import type { Recorder } from '../../kit/selfCheck';
import { findModule } from '../../kit/sourceText';
import { allHold } from './conditions';

/** How a location comes to be found: one row for each name, composed in one place and kept in step by triggers. */

const ROWS_OF = { INSERT: ['new'], UPDATE: ['old', 'new'], DELETE: ['old'] };

/** The keys of these tables whose search row a write would leave as it was. */
const keyGapsOf = (tables: readonly string[]): string[] =>
  LOCATION_BODY_SOURCES.filter(({ table }) => tables.includes(table)).flatMap(({ table, keyedBy }) =>
    Object.entries(ROWS_OF).flatMap(([timing, rows]) => {
      const trigger = LOCATION_SEARCH_TRIGGERS.find((one) => one.table === table && one.timing === timing);
      // A missing trigger is one gap, such as `map_places:INSERT:missing`; there are no keys to
      // compare then.
      if (!trigger) return `${table}:${timing}:missing`;
      // An update can move a row from one key to another, so the old and the new key both need
      // renewing. A table keyed by two columns therefore needs four keys on update, and two on
      // insert or delete.
      const keys = rows.flatMap((row) => keyedBy.map((column) => `${row}.${column}`));
      return keys.filter((key) => !trigger.rows.includes(key)).map((key) => `${trigger.name}:${key}`);
    }),
  );

export function checkLocationIndex(recorder: Recorder): void {
  const source = findModule('upgrade/search').text;
  // The pattern must have the g flag. Without it `match` returns the first hit and its groups, and
  // the length would not be a count.
  const times = (pattern: RegExp): number => source.match(pattern)?.length ?? 0;
  const tables = ['map_places', 'location_profiles'];
  // Two tables times three timings make six. The count also catches what the gaps leave out: a
  // table that is not among the body sources reports no gap at all.
  allHold(recorder, '111. a place that the author makes is found at once', {
    [`each write renews its names [${keyGapsOf(tables)}]`]: keyGapsOf(tables).length === 0,
    'six triggers': LOCATION_SEARCH_TRIGGERS.filter(({ table }) => tables.includes(table)).length === 6,
    'made from their declarations': /LOCATION_SEARCH_TRIGGERS\.map\([^;]*CREATE TRIGGER \$\{name\} AFTER/.test(source),
    'none by hand': !/CREATE TRIGGER[^\n]*(map_places|location_profiles)_a[iud]/.test(source),
  });
  // The composition is defined once and has to be interpolated at least twice. If the triggers and
  // the backfill each had their own, opening a series could change what a search finds.
  allHold(recorder, '112. triggers and backfill share one body', {
    'one list of columns': times(/const LOCATION_SEARCH_COLS\b/g) === 1,
    'one composition': times(/function locationBodySql\(/g) === 1,
    'called by both': times(/\$\{locationBodySql\(/g) >= 2,
    'one profile part': times(/const profileBody\b/g) === 1,
  });
  // UNION drops duplicates, so a name that stands in both tables gives one row. The `[^;]*` keeps
  // the last pattern within a single statement.
  allHold(recorder, '113. opening a series brings the index in step', {
    'the backfill is called': /^\s*backfillLocationSearchIndex\(raw\);/m.test(source),
    'each name once': source.includes('SELECT name FROM location_profiles UNION SELECT name FROM map_places'),
    'in the place of what was there': /backfillLocationSearchIndex = [^;]*reindex\(raw, SEARCHED_LOCATIONS\)/.test(
      source,
    ),
  });
}

/** The declarations of the place store that write and tell no listener. */
function silentWriters(): string[] {
  // The lookahead splits in front of each `export` and leaves the word in its piece. A function is
  // then cut at the first line that is nothing but a closing brace, so code below it is not
  // counted as its own.
  const declarations = findModule('map/mapPlaces').text.split(/^(?=export )/m);
  return declarations
    .filter((text) => /^export function/.test(text))
    .map((text) => text.slice(0, text.search(/^\}$/m)))
    .filter((text) => /\.(insert|update|delete)\(|\b(putPlace|addRelation|touchPlace)\(/.test(text))
    .filter((text) => !text.includes('placeDataChanged()'))
    .map((text) => /function (\w+)/.exec(text)?.[1] ?? '');
}

export function checkLocationBody(recorder: Recorder): void {
  // X takes the place of the name in the SQL, so the patterns below can see which column each
  // select is matched on.
  const body = locationBodySql('X');
  const tables = LOCATION_BODY_SOURCES.map(({ table }) => table);
  // The space after the table name in the search for `FROM` keeps a longer name with the same
  // beginning from passing for it.
  allHold(
    recorder,
    `121. every source of the body has its triggers (${tables.length} sources, ${LOCATION_SEARCH_TRIGGERS.length} triggers)`,
    {
      [`no key is left out [${keyGapsOf(tables)}]`]: keyGapsOf(tables).length === 0,
      'the body reads each': tables.every((table) => body.includes(`FROM ${table} `)),
      'two are keyed by both ends': LOCATION_BODY_SOURCES.filter(({ keyedBy }) => keyedBy.length === 2).length === 2,
    },
  );

  // Parentheses are excluded so that a match stays inside one select. Otherwise the column of one
  // subquery could be paired with the WHERE of the next.
  const reads = (column: string, where: string) =>
    new RegExp(`SELECT ${column}\\b[^()]*? WHERE ${where} = X`).test(body);
  allHold(recorder, "122. relations and containments add the author's names, and no word of the schema", {
    'no kinds': !/relation_kind|status/.test(body),
    'relations both ways': reads('to_ref', 'from_ref') && reads('from_ref', 'to_ref'),
    'containments both ways': reads('parent_ref', 'child_ref') && reads('child_ref', 'parent_ref'),
  });

  const rebuild = findModule('fillGraph').text;
  // The comparison with a single name works in both directions: a new writer that tells nobody
  // adds a name, and a scan that no longer recognises any writer gives an empty list, which fails
  // too.
  const silent = silentWriters();
  allHold(recorder, '123. the account of positions follows every write of a place', {
    // It is what the others are made of, and all that the writers of memberships need: those move nothing on the globe.
    [`touchPlace alone is silent [${silent}]`]: silent.join() === 'touchPlace',
    'the rebuild installs the listener': rebuild.includes('onPlaceDataChanged(schedulePlaceSourcesRefresh)'),
    'and refreshes once': rebuild.includes('refreshPlaceSources()'),
  });
}
