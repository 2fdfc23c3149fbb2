/*
 * Plants an old asset catalogue in a series file, opens the series again so that the upgrade runs
 * over it, and checks what is left in records, facts, tables, search, the export file and the
 * timeline. The checks share one open database and build on each other: the prop that the first
 * one writes is the one that the edits change and the name lookup expects. The log lines caught at
 * the first reopening are kept for the export check, which opens the series once more.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { asList, parseJson, valueAt } from '../../../../shared/common/unknownValues';
import { fieldNames, PROP_FIELDS } from '../../../../shared/facts/bibleFields';
import { closeDatabase, getRawDatabase, initDatabase, RETIRED_TABLES } from '../../../db/database';
import { listFactsForSubject, upsertFact } from '../../../db/queries/facts/bibleFacts';
import { assembleSupersededFor } from '../../../db/queries/facts/supersededQueries';
import { getPropProfile, upsertPropProfile } from '../../../db/queries/records/propProfiles';
import { listEvents } from '../../../db/queries/timeline/storyEvents';
import { PROP_SET_COLS, updateProp } from '../../../services/records/propGraph';
import { deriveTimeline } from '../../../services/timeline/deriveTimeline';
import { knownEntityNames } from '../../../services/timeline/timelineGraph';
import { storeText } from '../../kit/citedText';
import { withGraph } from '../../kit/graph';
import { sameIn, selfCheck } from '../../kit/selfCheck';
import { withSeriesFile } from '../../kit/series';
import { plantAppearance, plantThinScene, plantTwoChapters } from '../../timeline/spineFixtures';
import { fixtureProp, PROP_CLOSING } from '../fixtureProp';
import { GHOST, seedLegacyDepartmentTables } from './catalogueTables';

type Same = ReturnType<typeof sameIn>;

const REVOLVER = 'The service revolver';

/**
 * With pluck a row becomes the bare value of its first column, so a query for names gives a flat
 * list that can be compared directly.
 */
const valuesOf = (query: string): unknown[] => getRawDatabase().prepare(query).pluck().all();

/** Opens the series again, and answers what the upgrade said of retiring. */
function reopen(dbPath: string): string[] {
  // The real function is held here so that the replacement can still print each line and the
  // finally block can put it back, even when opening the database throws. Without that, later
  // output would keep running into this list.
  const { log } = console;
  const lines: string[] = [];
  closeDatabase();
  console.log = (...words) => {
    lines.push(words.join(' '));
    log(...words);
  };
  try {
    initDatabase(dbPath);
  } finally {
    console.log = log;
  }
  // The trailing space belongs to the pattern: a line such as "RETIRE props rows=2" passes, and
  // other startup output falls away.
  return lines.filter((line) => line.includes('RETIRE '));
}

function checkTags(same: Same): void {
  const fields = fieldNames(PROP_FIELDS);
  const columns = valuesOf("SELECT name FROM pragma_table_info('prop_profiles')");
  // Turns a field name into its column name, so currentHolder becomes current_holder. A field
  // whose column is missing drops out of the filtered list below, which then no longer equals the
  // full one.
  const hasColumn = (field: string) =>
    columns.includes(field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`));
  upsertPropProfile(fixtureProp(REVOLVER));
  same('1. `tags` round-trips as a real array through the catalog-derived write path', getPropProfile(REVOLVER)?.tags, [
    'tags-a',
    'tags-b',
  ]);
  same(
    `2. ★ PROP_SET_COLS === PROP_FIELDS === the real columns, and \`tags\` is among all ${fields.length}`,
    [PROP_SET_COLS, fields.filter(hasColumn), hasColumn('tags')],
    [fields, fields, true],
  );
}

const checkEdits = (same: Same): Promise<void> =>
  withGraph(async (graph) => {
    const quote = 'Watson kept the revolver.';
    // Reads the same prop from three stores at once: the holder in its profile, the origin and
    // value of the fact about it, and the list of values that were superseded. It is called anew
    // after each edit.
    const holder = () => {
      const fact = listFactsForSubject('prop', REVOLVER).find(({ field }) => field === 'currentHolder');
      const archived = assembleSupersededFor('prop', REVOLVER).records.map(({ supersededValue }) => supersededValue);
      return [getPropProfile(REVOLVER)?.currentHolder, fact?.origin, fact?.assertedValue, archived];
    };
    // The profile and the fact have to start with the same holder, Watson, so that the human edit
    // has an older value to replace and archive.
    upsertPropProfile({ ...fixtureProp(REVOLVER), currentHolder: 'Watson' });
    upsertFact({
      subjectKind: 'prop',
      subjectRef: REVOLVER,
      field: 'currentHolder',
      assertedValue: 'Watson',
      origin: 'revealed',
      confidence: 'high',
      evidence: [storeText('case', quote, 'case').cite(quote)],
    });
    await updateProp(graph, REVOLVER, { currentHolder: 'Mrs Hudson' }, 'human');
    same('3. ★ F8 CLOSED: a human prop edit records an `authored` fact and ARCHIVES the value it replaced', holder(), [
      'Mrs Hudson',
      'authored',
      'Mrs Hudson',
      ['Watson'],
    ]);
    // After this edit the profile and the fact differ: the profile says Lestrade, while the fact
    // stays at Mrs Hudson and the archive still holds just Watson.
    await updateProp(graph, REVOLVER, { currentHolder: 'Lestrade' }, 'tool');
    same('3b. ★ …and a `tool` edit records NOTHING: the fact still asserts the HUMAN value', holder(), [
      'Lestrade',
      'authored',
      'Mrs Hudson',
      ['Watson'],
    ]);
  });

/**
 * Answers whether a row that names a missing scene and character is accepted under the given
 * setting. An accepted row stays in the table, and foreign keys are on again afterwards whichever
 * way the insert ends.
 */
function takesAppearanceOfNobody(id: string, foreignKeys: 'ON' | 'OFF'): boolean {
  const raw = getRawDatabase();
  raw.pragma(`foreign_keys = ${foreignKeys}`);
  try {
    raw.prepare("INSERT INTO character_appearances (id, scene_id, character_id) VALUES (?, 's-1', 'c-1')").run(id);
    return true;
  } catch {
    return false;
  } finally {
    raw.pragma('foreign_keys = ON');
  }
}

function checkTables(same: Same): void {
  const tables = valuesOf("SELECT name FROM sqlite_master WHERE type = 'table'");
  const triggers = valuesOf("SELECT name FROM sqlite_master WHERE type = 'trigger' AND name LIKE 'props_%'");
  same(
    '4. ★ knownEntityNames().item reads ONE source: the narrative prop resolves, the catalogue name does not',
    [...knownEntityNames().item],
    [REVOLVER],
  );
  same(
    '5. ★ all seven retired tables are dropped, and no `props_*` trigger survives',
    [...RETIRED_TABLES.filter((table) => tables.includes(table)), ...triggers],
    [],
  );
  // The properties are evaluated from top to bottom, so the row list already includes ca-new from
  // the second insert. The two inserts differ in their id and the setting alone, so the refusal of
  // ca-dangling comes from the foreign keys and not from the table's shape.
  same(
    '6. ★ character_appearances survives, keeps its rows, LOSES the makeup_specs FK and KEEPS the other two',
    {
      references: valuesOf(`SELECT "table" FROM pragma_foreign_key_list('character_appearances') ORDER BY 1`),
      takes: [takesAppearanceOfNobody('ca-dangling', 'ON'), takesAppearanceOfNobody('ca-new', 'OFF')],
      rows: valuesOf('SELECT id FROM character_appearances ORDER BY id'),
    },
    { references: ['characters', 'scenes'], takes: [false, true], rows: ['ca-1', 'ca-new'] },
  );
  // The planted entry of kind prop must be gone, while the revolver saved earlier supplies the one
  // kind that remains.
  same(
    '7. ★ the retired `prop` search namespace is EMPTY, and the narrative one still indexes',
    valuesOf("SELECT DISTINCT entity_type FROM search_index WHERE entity_type IN ('prop', 'prop_profile')"),
    ['prop_profile'],
  );
}

function checkExport(same: Same, dbPath: string, said: string[]): void {
  // Going one step up from the file's path gives its folder, where the export files are looked for
  // by their prefix.
  const folder = join(dbPath, '..');
  const exports = () => readdirSync(folder).filter((name) => name.startsWith('retired-tables-'));
  // Gives the recorded count next to the names actually exported, so a count that disagrees with
  // the rows shows up. For the planted catalogue that is 2 and two names.
  const propsIn = (file: string) => {
    const kept = parseJson(readFileSync(join(folder, file), 'utf8'));
    return [
      valueAt(kept, 'counts', 'props'),
      asList(valueAt(kept, 'tables', 'props')).map((row) => valueAt(row, 'name')),
    ];
  };
  same(
    '8. ★ every doomed table REPORTED its count before the drop, and the non-empty ones were EXPORTED first',
    [
      RETIRED_TABLES.filter((table) => said.some((line) => line.includes(`RETIRE ${table} rows=`))).length,
      exports().map(propsIn),
    ],
    [7, [[2, [GHOST, 'Deerstalker (hero)']]]],
  );
  // The array is filled from left to right, so the files are counted after the second opening. One
  // file means that the first export is still there and no other has joined it.
  same(
    '8b. ★ …and a second boot retires nothing: no RETIRE line, no second export',
    [reopen(dbPath), exports().length],
    [[], 1],
  );
}

function checkDerivation(same: Same): void {
  const { bookId, first } = plantTwoChapters();
  plantAppearance(bookId, plantThinScene(first, 1, 10), 'Alice');
  deriveTimeline();
  // Flattens the participants of all events into one list of kinds. A single character entry
  // therefore also proves that no item was added anywhere.
  const kinds = listEvents().flatMap(({ participants }) => participants.map(({ entityKind }) => entityKind));
  same('9. ★ deriveTimeline still stamps character participants on a thin scene, with ZERO items and no throw', kinds, [
    'character',
  ]);
}

/** A series that still has an asset catalogue opens with the props of the story as its only ones. */
export const runOnePropDomainSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'ONE_PROP_DOMAIN', closing: PROP_CLOSING }, (recorder) =>
    withSeriesFile(async (dbPath) => {
      const same = sameIn(recorder);
      // The tables must be planted before the reopening, since the upgrade runs while the database
      // is opened. The reopening also gives a new connection, so the script's foreign key setting
      // does not carry over.
      seedLegacyDepartmentTables();
      const said = reopen(dbPath);
      checkTags(same);
      await checkEdits(same);
      checkTables(same);
      checkExport(same, dbPath, said);
      checkDerivation(same);
    }),
  );
