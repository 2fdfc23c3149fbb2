/*
 * Runs tools that take the path of one series, together with an interrupted measure and a census
 * of all series. The scenarios show duplicates being merged and told apart again, variants linked,
 * a record set back to an earlier save, and mistyped paths refused. Small builders produce the
 * variables for the main series or for a path that does not exist. In the merge scenario the dumps
 * must run before the merge, and the rollback after it, because they share one database.
 */
import { existsSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { listRecordSaves } from '../../../../src/main/db/queries/history/recordSaves';
import { upsertCharacterProfile } from '../../../../src/main/db/queries/records/characters/characterProfiles';
import { withOpenedSeries } from '../../../../src/main/runs/kit/realSeries';
import { savedWrite } from '../../../../src/main/services/history/savedWrites';
import { rowsOf, type Scratch, type Start, testRuns } from './harness';

/**
 * The result is spread into an entry of the table. The path is computed when variables is called,
 * since the scratch folder is not known while the table is being built.
 */
const onMain = (variable: string, more = {}) => ({ variables: (at: Scratch) => ({ [variable]: at.main, ...more }) });
/**
 * LIKE without wildcards ignores the case of ASCII letters in SQLite, so this finds 'mara voss' as
 * well. A check that expects one row therefore also proves that the second spelling is gone.
 */
const marasIn = (at: Scratch) =>
  rowsOf(at.main, "SELECT occupation FROM character_profiles WHERE name LIKE 'Mara Voss'");

/**
 * SQLite creates a missing database file when it is opened in the default way, so the error
 * message is not enough: the check also makes sure that nothing appeared under the wrong path.
 */
const mistyped = (variable: string, more = {}): Start => ({
  variables: (at) => ({ [variable]: `${at.main}x`, ...more }),
  code: 1,
  says: 'There is no database at',
  check: (at) => expect(existsSync(`${at.main}x`)).toBe(false),
});

/**
 * Carries the id from prepare to variables. It is still empty while the table is built, so
 * variables has to be a function that reads it after prepare has run.
 */
let firstSave = '';

testRuns([
  {
    name: 'a measure that is interrupted leaves no copy of a book behind',
    // The code 130 below is the usual one for a process ended by SIGINT: 128 + 2.
    variables: () => ({ KELMO_BUNDLE_MEASURE: '1' }),
    isInterrupted: true,
    code: 130,
    says: '',
  },
  {
    name: 'an act is timed on a copy of the series',
    // The type 'junction' has an effect on Windows alone, where such a link to a folder needs no
    // special rights. Its target must be absolute, which import.meta.dirname ensures.
    prepare: ({ cwd }) => symlinkSync(join(import.meta.dirname, '../../../../src'), join(cwd, 'src'), 'junction'),
    ...onMain('KELMO_SAVE_TIMING_DB', { KELMO_SAVE_SMOKE: '1' }),
    says: /TIMING .*record_saves written: 0/,
  },
  {
    name: 'two spellings of a name are shown, merged and told apart again',
    // The second spelling gets no occupation, so the merged character must keep 'pilot' from the
    // first.
    prepare: (at) => withOpenedSeries(at.main, () => upsertCharacterProfile({ name: 'mara voss' })),
    ...onMain('KELMO_IDENTITY_DUMP'),
    says: /"Mara Voss" ≟ "mara voss"/,
    next: [
      { ...onMain('KELMO_IDENTITY_QUEUE_DUMP'), says: /character: "Mara Voss".* ≟ "mara voss"/ },
      { ...onMain('KELMO_IDENTITY_MERGE_DRYRUN'), says: '"mara voss"' },
      {
        ...onMain('KELMO_IDENTITY_MERGE'),
        writes: true,
        says: ['backup   :', 'merges=1 losers removed=1'],
        check: async (at) => expect(await marasIn(at)).toEqual([{ occupation: 'pilot' }]),
      },
      {
        ...onMain('KELMO_IDENTITY_MERGE_ROLLBACK'),
        writes: true,
        says: 'merges undone=1',
        restores: ['character_profiles', 'bible_facts', 'bible_fact_evidence'],
      },
    ],
  },
  {
    name: 'two characters are linked as variants',
    ...onMain('KELMO_VARIANT_LINK', { KELMO_VARIANT_A: 'Mara Voss', KELMO_VARIANT_B: 'Tomas Voss' }),
    writes: true,
    says: ['backup   :', 'variants of "Mara Voss": "Tomas Voss"'],
  },
  {
    name: 'the probe goes back to a save',
    prepare: (at) =>
      withOpenedSeries(at.main, async () => {
        // Changes the occupation from pilot to cook through savedWrite, so that the record has a
        // save to go back to.
        await savedWrite('character', 'Mara Voss', () =>
          upsertCharacterProfile({ name: 'Mara Voss', occupation: 'cook' }),
        );
        // The run is expected to bring back 'pilot', so the save taken here must be one that holds
        // that value. With no save listed, the id stays empty.
        firstSave = listRecordSaves('character', 'Mara Voss')[0]?.id ?? '';
      }),
    variables: (at) => ({
      KELMO_RESTORE_PROBE_DB: at.main,
      KELMO_RESTORE_PROBE_REF: 'Mara Voss',
      KELMO_RESTORE_PROBE_SAVE: firstSave,
    }),
    writes: true,
    says: ['backup   :', 'preview changes [occupation]', 'RESTORE returned'],
    check: async (at) => expect(await marasIn(at)).toEqual([{ occupation: 'pilot' }]),
    next: [
      { ...onMain('KELMO_RESTORE_PROBE_DB', { KELMO_RESTORE_PROBE_REF: 'Mara Voss' }), says: 'restored [occupation]' },
      {
        ...onMain('KELMO_RESTORE_PROBE_DB', { KELMO_RESTORE_PROBE_REF: 'Mara Voss', KELMO_RESTORE_PROBE_SAVE: 'none' }),
        writes: true,
        code: 1,
        says: 'RESTORE THREW',
      },
    ],
  },
  {
    name: 'the views and triggers of every series, and what a second reading is told',
    // The series are those of the user data that is named to the program, not of the installed application.
    variables: (at) => ({ KELMO_SHELF_SCHEMA_CENSUS: '1', XDG_CONFIG_HOME: at.cwd, APPDATA: at.cwd }),
    says: 'SHELF_SCHEMA_CENSUS_OK 4 series',
    next: [{ ...onMain('KELMO_PRIOR_DUMP'), says: ['character/Mara Voss', 'PRIOR_NO_VALUES'] }],
  },
  {
    name: 'a mistyped path makes no series',
    ...mistyped('KELMO_IDENTITY_MERGE'),
    next: [
      mistyped('KELMO_VARIANT_LINK'),
      mistyped('KELMO_RESTORE_PROBE_DB'),
      mistyped('KELMO_PRESENCE_READ_DB', { KELMO_PRESENCE_READ: '1', KELMO_PRESENCE_READ_LIVE: '1' }),
      { ...mistyped('KELMO_INFER_LIVE'), writes: true },
    ],
  },
]);
