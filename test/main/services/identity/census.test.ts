import { expect, test } from 'vitest';
import { closeDatabase, getRawDatabase } from '../../../../src/main/db/database';
import { upsertVariantLink } from '../../../../src/main/db/queries/records/variants/entityVariants';
import { addStamp } from '../../../../src/main/runs/identity/namedRows';
import { addLedgerRow, addRows } from '../../../../src/main/runs/identity/seriesRows';
import {
  censusBodyCandidates,
  censusCorpus,
  hasCheckOnColumn,
} from '../../../../src/main/services/identity/aliasCensus';
import { listSuspectRows, listTriage, listUnrowedRefs } from '../../../../src/main/services/identity/nameTriage';
import { classifySuspectName } from '../../../../src/shared/identity/suspectNames';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

test.each([
  ['salt, bread, wine', 'comma-list'],
  ['Ada Voss, Tom', 'comma-list'],
  ['Анна Ли, Пётр', 'comma-list'],
  ['Anne-Marie, O’Neill (as narrator)', 'qualified'],
  ['Ada ( the widow ) ', 'parenthetical'],
  ['(Ada)', undefined],
  ['Ada ( )', undefined],
  ['Ada (old (very))', undefined],
])('the shape of "%s" is %s', (name, shape) => {
  expect(classifySuspectName(name, new Set(['the widow']))?.shape).toBe(shape);
});

test('the worklist mixes both populations by stamps; a disown silences a name, and a link one in brackets', () => {
  addRows('character_profiles', 'name', [['Ada (old)'], ['Tom']]);
  for (const [name, stamps] of Object.entries({ ash: 1, Birch: 1, 'Ada (old)': 2, Cedar: 3, Tom: 4, Nobody: 5 })) {
    for (let at = 0; at < stamps; at += 1) addStamp(name + at, 'character', name, `event ${at}`);
  }
  addStamp('place', 'location', 'Nobody');
  addLedgerRow('r1', 'Nobody', '', 'disown');
  addLedgerRow('r2', 'Cedar', 'Tom', 'reject');
  expect(listUnrowedRefs('character').map(({ ref }) => ref)).toEqual(['Cedar', 'Birch', 'ash']);
  expect(listTriage('character').map(({ ref }) => ref)).toEqual(['Cedar', 'Ada (old)', 'ash', 'Birch']);
  expect(listTriage('location')).toMatchObject([{ ref: 'Nobody' }]);

  addRows('character_profiles', 'name', [['Salt, Bread, Wine']]);
  for (const name of ['Ada (old)', 'Salt, Bread, Wine']) upsertVariantLink('character', name, 'Tom', 'human');
  expect(listSuspectRows('character').map(({ ref }) => ref)).toEqual(['Salt, Bread, Wine']);
  closeDatabase();
  expect(() => listTriage('character')).toThrow('Database not initialized');
});

test('banked conflicts are classified, and a payload that cannot be read is counted', () => {
  const conflicts = [
    { column: 'build', canonicalValue: 'slender', losingValue: 'stocky' },
    { column: 'canon_set_by', canonicalValue: 'tool', losingValue: 'human' },
    { column: 'age', canonicalValue: '38', losingValue: 'unknown' },
    null,
  ];
  addLedgerRow('r1', 'Bob', 'Rob', 'merge', { conflicts });
  addLedgerRow('r2', 'Tom', 'Thomas', 'merge');
  addLedgerRow('r3', 'Ann', 'Anne', 'merge');
  getRawDatabase().exec("UPDATE identity_merges SET payload_json = '{' WHERE run_id = 'r3'");
  expect(censusCorpus('', new Map()).contested).toMatchObject({
    merges: 3,
    mergesWithConflicts: 1,
    unparseablePayloads: 1,
    byClass: { genuine: 2, 'null-in-prose': 1 },
    genuineInBody: [{ mergeId: 'r1', column: 'build' }],
    genuineInNonContent: [{ column: 'canon_set_by' }],
  });
});

test("the candidates' bodies tell a non-answer from one that goes on", () => {
  addRows('ingestion_candidates', 'id candidate_type title payload', [
    ['c1', 'character', 'Ada', '{"build":" unknown ","distinctiveFeatures":"none, but a scar","movementStyle":3}'],
    ['c2', 'character', 'Tom', '{"build":"wiry"}'],
    ['c3', 'character', 'Ann', '[]'],
    ['c4', 'location', 'Inn', '{"build":"brick"}'],
  ]);
  expect(censusBodyCandidates()).toMatchObject({
    candidates: 3,
    values: [{ proseNull: true, proseNullWithRider: false }, { proseNullWithRider: true }, { proseNull: false }],
    candidatesWithAnyFilled: 2,
    candidatesWithAnyAsserting: 1,
    unparseablePayloads: 1,
    nonStringValues: 1,
  });
});

test('a series of another shape is read as it is', () => {
  getRawDatabase().exec(`DROP TABLE character_profiles; DROP TABLE identity_merges;
    CREATE TABLE old (kind TEXT check (length(trim(kind)) > 0 OR verdict = ''), verdict TEXT, field TEXT)`);
  expect(censusCorpus('', new Map([['Ada', ['Ada']]]))).toMatchObject({
    profiles: 0,
    groups: [{ absent: ['Ada'], deepest: 0 }],
    missingTables: ['character_profiles', 'identity_merges'],
  });
  expect(['verdict', 'field'].map((column) => hasCheckOnColumn('old', column))).toEqual([true, false]);
});
