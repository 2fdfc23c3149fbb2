/*
 * Runs the measuring tools over several seeded series and checks their printed lines as well as
 * the JSON reports they write below .charter-run in the working folder. The planting helpers first
 * shape a series: a small map, extra records, an old schema, or other editions of the book. A
 * follow-up under next starts from the files the previous run and its preparation left, so several
 * scenarios pair a run that succeeds with one that fails. Many expected counts come from the
 * planted rows, so a change to a helper has to be carried into the numbers below it.
 */
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect } from 'vitest';
import { openWritableDatabase } from '../../../../src/main/db/database';
import { assignPlaceToFrame } from '../../../../src/main/db/queries/map/mapFrames';
import { TARGETS } from '../../../../src/main/runs/exchange/measures/readMeasure/targets';
import { withFilledGraph, withOpenedSeries } from '../../../../src/main/runs/kit/realSeries';
import { plantFrame, plantPlace, plantScene, at as setAt, who } from '../../../../src/main/runs/map/movementFixtures';
import { createStoryArc } from '../../../../src/main/services/records/arcGraph';
import { saveCanvasTie } from '../../../../src/main/services/records/characters/canvasTies';
import { addCharacterSkill } from '../../../../src/main/services/records/characters/characterGraph';
import { saveDraft } from '../../../../src/main/services/records/draftGraph';
import { createRole } from '../../../../src/main/services/records/roleRefGraph';
import { changeSeries, type Scratch, testRuns } from './harness';
import { BOOK_TEXT, QUOTES } from './installation';

/**
 * The measures work with copies and report whether the live files stayed as they were. The number
 * of files is left open, since just the YES matters here.
 */
const INTACT = /live files before = after: YES \(\d+ files\)/;

/**
 * 1,100 characters of plain text, longer than SQLite's 100-byte header and without its opening
 * bytes, so reading the file as a database fails.
 */
const NO_DATABASE = 'no database'.repeat(100);

/**
 * Returns a function because the table's variables are functions. The switch is '1' rather than a
 * path: these measures find the series themselves, and more can narrow the choice.
 */
const on =
  (variable: string, more: Record<string, string> = {}) =>
  () => ({ [variable]: '1', ...more });

/**
 * Reads the file anew on each call, so a check sees the report of the run just finished. A report
 * that was not written makes the read throw, which fails the check.
 */
const reportOf = (at: Scratch, ...path: string[]) =>
  JSON.parse(readFileSync(join(at.cwd, '.charter-run', ...path), 'utf8'));

/** Ada starts in Paris and is then lost in the Mill, where Ben joins her before he goes on to Paris. */
const plantFrance = (at: Scratch) =>
  withOpenedSeries(at.second, () => {
    plantFrame('France', 'region');
    plantPlace('Paris');
    plantPlace('Mill');
    // Paris alone is assigned to the frame. The Mill stays outside it and is therefore the one
    // place the measures list as missing from the map.
    assignPlaceToFrame('Paris', 'France', 2, 48);
    plantScene(1, [who('Ada'), setAt('Paris')]);
    // Scenes 2 and 3 are the two set in the Mill, one with Ada and one with Ben, which gives the
    // '2 movers, 2 stops, 2 scenes' of the dead-ends measure.
    plantScene(2, [who('Ada'), setAt('Mill')]);
    plantScene(3, [who('Ben'), setAt('Mill')]);
    plantScene(4, [who('Ben'), setAt('Paris')]);
  }).then(() => cpSync(at.second, at.main));

/**
 * Gives Mara Voss one skill and one tie, and adds an arc, a draft and a role, so that the measures
 * have a record of each of these kinds to work on. No reference is planted, and the delete measure
 * answers none for that kind.
 */
const plantMoreRecords = (at: Scratch) =>
  withOpenedSeries(at.main, () =>
    withFilledGraph(async (graph) => {
      await addCharacterSkill(graph, 'Mara Voss', 'Sailing', 'expert', 'human');
      await saveCanvasTie(graph, 'add', 'Mara Voss', 'Tomas Voss', 'SIBLING_OF');
      await createStoryArc(graph, { name: 'The Flood' });
      await saveDraft(graph, { filename: 'flood.md', content: 'It rained.' });
      await createRole(graph, 'Narrator', 'Tells it.');
    }),
  );

/** A series as an early version left it: saves without acts, a tie of a retired type, and no table of roles. */
async function plantOldSeries(at: Scratch): Promise<void> {
  // The picture is named by the snapshots of the saves, hence 'files only a save names 1/1'. The
  // notes lie beside the media folder instead of in it, and the measure lists them by name.
  const media = join(dirname(at.main), 'media');
  mkdirSync(media, { recursive: true });
  writeFileSync(join(media, 'old.png'), 'a picture');
  writeFileSync(join(dirname(at.main), 'notes.txt'), 'left behind');
  // The update has no condition, so all saves of the series name the picture. The two ties join
  // the same pair under different types, and a changed number of ties has to be reported as
  // migrated, not as lost.
  await changeSeries(
    at.main,
    `UPDATE record_saves SET snapshot = '{"images":[{"fileName":"old.png"}]}'`,
    `INSERT INTO character_relationships (from_ref, to_ref, rel_type)
     VALUES ('Mara Voss', 'Tomas Voss', 'FAMILY_OF'), ('Mara Voss', 'Tomas Voss', 'RELATIVE_OF')`,
  );
  // A missing roles table is counted as -1 and an empty one as 0, so -1→0 must read as a
  // migration. The handle is closed before the measure opens the file.
  const old = openWritableDatabase(at.second);
  old.exec('ALTER TABLE record_saves DROP COLUMN act; DROP TABLE roles');
  old.close();
}

/** Every target holds the book; every other edition has lost the pilot's sentence. */
function plantEditions(at: Scratch): void {
  const editions = join(at.cwd, '.charter-run', '82-01', 'editions');
  mkdirSync(editions, { recursive: true });
  for (const { slug, pairs } of TARGETS) {
    const dbPath = join(at.userData, 'series', slug, 'taleweft.db');
    // cpSync throws when source and destination are the same path, so the main series is skipped.
    // For a slug that has no folder yet, cpSync creates it.
    if (dbPath !== at.main) cpSync(at.main, dbPath);
    for (const pair of pairs) {
      // Replacing this sentence takes exactly one quote away from an edition, which is why the
      // check below expects quotesInA - 1. Pairs without a file get nothing written.
      if ('file' in pair) writeFileSync(join(editions, pair.file), BOOK_TEXT.replace(QUOTES.pilot, 'Nobody steered.'));
    }
  }
}

testRuns([
  {
    name: 'the attention measure tries each writer on a fresh copy',
    variables: on('KELMO_ATTENTION_MEASURE'),
    code: 1,
    says: ['main-series has no frame named France', '1 FAILURE(S)'],
    // Without the frame the run fails early, yet its report is written with the first part. The
    // next run succeeds once plantFrance has added the map.
    check: (at) => expect(Object.keys(reportOf(at, '90-01', 'census.json'))).toEqual(['at', 'part1']),
    next: [
      {
        prepare: plantFrance,
        variables: on('KELMO_ATTENTION_MEASURE'),
        says: [
          'places 1 · warnings 0 · movers on them: by id 2 / by name 2 of 2',
          'join (Place on this map) · "Mill" · wrote true · still listed false · stops drawn 2/2',
          'placeMany (Place N together) · "Mill" · wrote 1 · still listed false',
          /\nOK\n/,
        ],
      },
    ],
  },
  {
    name: 'the dead-ends measure finds a changed text and who stands off the map',
    // The order matters: plantFrance ends by copying the second series over the main one, which
    // would bring the emptied text back if it ran last. This way both have the same map and the
    // main series alone has a changed text.
    prepare: (at) => plantFrance(at).then(() => changeSeries(at.main, "UPDATE documents SET content = ''")),
    variables: on('KELMO_DEADENDS_MEASURE'),
    says: [
      /main-series · .* content NO · hash DIFFERS/,
      /second-series · .* content yes · hash matches · own/,
      'on those places: 2 movers, 2 stops, 2 scenes',
      'min 0 / median 1 / max 2 over 4',
      '\nOK · census.json written',
    ],
    next: [
      {
        // Two different faults, a file that is gone and a file that is no database, add up to
        // 'FAILURES: 2'. The second series must still be measured.
        prepare(at) {
          rmSync(at.main);
          writeFileSync(at.demo, NO_DATABASE);
        },
        variables: on('KELMO_DEADENDS_MEASURE'),
        code: 1,
        says: [
          'FAILED: choreography-demo: ',
          'main-series: NOT ON DISK',
          '── second-series · 1 frame(s)',
          'FAILURES: 2',
        ],
      },
    ],
  },
  {
    name: 'the bundle measure tells a migration from a loss, and goes on after a broken series',
    prepare: plantOldSeries,
    variables: on('KELMO_BUNDLE_MEASURE'),
    says: [
      /main-series .* ties \d+→\d+ \(migrated\) .* media 1\/1 sha-equal \| files only a save names 1\/1/,
      /second-series .* roles -1→0 \(migrated\) .* History identical/,
      'notes.txt ×1',
      /RESULT: every series arrived whole\nRESTORE_DB=.*main-series/,
    ],
    next: [
      {
        // The unreadable series counts as the 1 difference, and third-series is still reported.
        prepare: (at) => writeFileSync(at.demo, NO_DATABASE),
        variables: on('KELMO_BUNDLE_MEASURE'),
        code: 1,
        says: ['choreography-demo | THREW ❌', 'third-series | characters 0', 'RESULT: 1 difference(s) ❌'],
      },
    ],
  },
  {
    name: 'the bundle measure sees rows that are lost on the way, also in a table without a cell of its own',
    // The bundle's writer shortens the path in its copy, which sets the trigger off there.
    prepare: (at) =>
      changeSeries(
        at.second,
        "UPDATE documents SET source_path = '/home/mara/book.md'",
        `CREATE TRIGGER loses AFTER UPDATE OF source_path ON documents
         BEGIN DELETE FROM prop_profiles; DELETE FROM bible_fact_evidence; END`,
      ),
    variables: on('KELMO_BUNDLE_MEASURE'),
    code: 1,
    says: [/second-series .* props 1→0 ❌ .* bible_fact_evidence \d+→0 ❌/, 'RESULT: 2 difference(s) ❌'],
  },
  {
    name: 'the created-doors measure shows the History of what each door makes',
    prepare: (at) =>
      withOpenedSeries(at.main, () => {
        // None of the scenes planted here is set on Lonely Rock, and it is the name that the run
        // must report as promoted.
        plantPlace('Lonely Rock', [5, 5]);
        plantScene(900, [who('Ada'), setAt('the old mill')]);
        plantScene(901, [who('Ben')]);
      }),
    variables: on('KELMO_CREATED_MEASURE', { KELMO_CREATED_MEASURE_SERIES: 'main-series,third-series,lost' }),
    says: [
      /MADE {4}location {3}"Measure Open Ground 94" · History rows 0 → 1/,
      /REMOVED location {3}"Measure Open Ground 94"/,
      'promoted ["Lonely Rock"]',
      'not run: the map-only list is empty',
      '(no lost on this machine)',
      INTACT,
    ],
    // The report's file name joins the requested series with underscores, including 'lost', which
    // does not exist and is merely noted in the output.
    check(at, output) {
      expect(output).not.toContain('THREW');
      const { doors, imports } = reportOf(at, '94-02', 'created-measure-main-series_third-series_lost.json')[
        'main-series'
      ];
      // The first six doors are skipped, and the next three are taken by position, so a door added
      // before them shifts this. The second must make nothing new after the first, and the third
      // must remove as many records as the first made.
      const [mint, again, undo] = doors.slice(6);
      expect(mint.made.length).toBeGreaterThan(0);
      expect([again.made.length, undo.removed.length]).toEqual([0, mint.made.length]);
      expect(imports.bundle.character.records).toBeGreaterThan(0);
    },
  },
  {
    name: 'the delete measure finds a name inside a list, but not inside a sentence',
    prepare: async (at) => {
      await plantMoreRecords(at);
      // The recursion counts from 1 to 500 and writes a list naming Mara Voss for each number; the
      // sentence is row 501. The expected '500 → 500' thus shows that the sentence is not counted
      // and that the lists are still there after the delete.
      await changeSeries(
        at.main,
        'CREATE TABLE planted (value TEXT)',
        `INSERT INTO planted WITH RECURSIVE n(i) AS (SELECT 1 UNION SELECT i + 1 FROM n WHERE i < 500)
         SELECT '[{"who":"Mara Voss"}]' FROM n UNION ALL SELECT 'Mara Voss slept.'`,
      );
    },
    variables: on('KELMO_DELETE_MEASURE'),
    says: [/planted\.value +500 → +500/, 'node 0 · edges 0', INTACT],
    // Skills 1 and ties 1 are those of plantMoreRecords. toMatchObject lets the report hold
    // further fields without failing.
    check: (at) =>
      expect(reportOf(at, '94-01', 'delete-measure-all.json')['main-series']).toMatchObject({
        character: { ref: 'Mara Voss', lists: { skills: 1, ties: 1 }, gone: true, inherited: { skills: 0, ties: 0 } },
        story_arc: { gone: true },
        draft: { gone: true },
        role: { gone: true },
        reference: { none: true },
      }),
  },
  {
    name: 'the fact-history measure goes through every door',
    prepare: plantMoreRecords,
    variables: on('KELMO_FACT_HISTORY_MEASURE', { KELMO_FACT_HISTORY_MEASURE_SERIES: 'main-series,third-series' }),
    says: ['fewer than two unlinked characters', 'bundle: probe table PRESENT', 'probe: carried (1)', INTACT],
    check(at, output) {
      expect(output).not.toContain('THREW');
      const report = reportOf(at, '94-05', 'fact-history-main-series_third-series.json');
      const { sites, identicalRewrite } = report['main-series'];
      // The series do not reach the same number of sites: 13 for main-series, 11 for third-series.
      expect([sites.length, report['third-series'].sites.length]).toEqual([13, 11]);
      // Writing a value that is already there must neither change anything nor throw, while the
      // site at index 1 must add exactly three entries. That site is picked by position, so the
      // order of the sites counts.
      expect(identicalRewrite).toMatchObject({ changed: 0, threw: 0 });
      expect(sites[1].after.entries - sites[1].before.entries).toBe(3);
    },
  },
  {
    name: 'the read measure finds the book in its columns and its quotes in other editions',
    variables: on('KELMO_READ_MEASURE'),
    code: 1,
    says: 'THREW ❌ Error: There is no series in',
    next: [
      {
        prepare: plantEditions,
        variables: on('KELMO_READ_MEASURE'),
        says: [/second import: .* slugChanged true/, 'RESULT: measured; controls green; live series untouched'],
        check(at) {
          // A column that is absent from the census makes find return undefined, and reading kind
          // from it throws, so the check fails there too.
          const kindOf = (table: string, column: string) =>
            reportOf(at, '82-01', 'census.json').find(
              (row: { table: string; column: string }) => row.table === table && row.column === column,
            ).kind;
          expect([kindOf('ingestion_chunks', 'text'), kindOf('bible_facts', 'asserted_value')]).toEqual([
            'BOOK TEXT',
            'THE READ',
          ]);
          const [itself, retypeset, changed] = reportOf(at, '82-01', 'editions.json');
          // More than one quote is required so that the subtraction below means something: with a
          // single quote, the changed edition would expect 0, which a search that finds nothing
          // would also give.
          expect(itself.quotesInA).toBeGreaterThan(1);
          expect([retypeset.quotesInB, changed.quotesInB]).toEqual([itself.quotesInA, itself.quotesInA - 1]);
        },
      },
      {
        // One edition file goes and the planted databases stay, so the 1 problem is the missing
        // release.
        prepare: (at) => rmSync(join(at.cwd, '.charter-run', '82-01', 'editions', 'pg11.txt')),
        variables: on('KELMO_READ_MEASURE'),
        code: 1,
        says: ['updated release: MISSING', 'RESULT: 1 problem(s) ❌'],
      },
    ],
  },
]);
