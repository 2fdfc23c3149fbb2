/*
 * Checks how an author's save of a record is turned into facts by comparing the record before and
 * after. A changed field overrides the fact that stands for it, archives the old value or mints a
 * new fact, and an unchanged field leaves its fact alone. Tests start from an empty series with
 * one revealed fact, that Mara is a pilot, and read the outcome from the facts and from the
 * archive of superseded values.
 */
import { beforeEach, expect, test } from 'vitest';
import { getRawDatabase } from '../../../../src/main/db/database';
import {
  type FactInput,
  getFact,
  listFactsForSubject,
  setFactCanonical,
  upsertFact,
} from '../../../../src/main/db/queries/facts/bibleFacts';
import { assembleSupersededFor, countSupersededFor } from '../../../../src/main/db/queries/facts/supersededQueries';
import { recordAuthoredRelationship, recordAuthoredWrite } from '../../../../src/main/services/facts/authoredWrites';
import { emptySeriesForEachTest } from '../../emptySeries';

// Hooks run in the order they are registered, so this has to stand above the beforeEach that puts
// a fact into the new series.
emptySeriesForEachTest();

/**
 * Between the two records occupation changes over an existing fact, build stays, aliases are
 * emptied, and two empty fields are filled. That gives one override, one archived value and two
 * minted facts.
 */
const before = { occupation: 'pilot', build: 'wiry', aliases: ['the Gull'], fatalFlaw: '', greatestFear: '' };
const after = { occupation: 'smuggler', build: 'wiry', aliases: [], fatalFlaw: 'pride', greatestFear: 'still water' };
const save = () => recordAuthoredWrite('character', 'Mara', before, after, 'human');
const values = () => listFactsForSubject('character', 'Mara').map((fact) => `${fact.field}=${fact.assertedValue}`);

beforeEach(() => {
  const evidence = [{ documentId: 'd1', quote: 'at the helm', charStart: 0, charEnd: 11 }];
  const claim = {
    field: 'occupation',
    assertedValue: 'pilot',
    origin: 'revealed',
    confidence: 'high',
    evidence,
  } as const;
  upsertFact({ subjectKind: 'character', subjectRef: 'Mara', ...claim });
});

test('a save overrides, archives and mints only what it changed', () => {
  expect(save()).toEqual({ overridden: 1, archived: 1, minted: 2 });
  expect(values()).toEqual(['fatalFlaw=pride', 'greatestFear=still water', 'occupation=smuggler']);
  // The two are "pilot", which was overridden, and the alias, which was cleared without a new
  // value.
  expect(countSupersededFor('character', 'Mara')).toBe(2);
});

test('a save that fails half-way leaves facts and archive as they were', () => {
  // The trigger refuses just the insert of greatestFear, the last key of the record. The other
  // changes of the same save must be undone with it.
  getRawDatabase().exec(`CREATE TRIGGER full BEFORE INSERT ON bible_facts WHEN NEW.field = 'greatestFear'
    BEGIN SELECT RAISE(ABORT, 'the disk is full'); END`);
  expect(save).toThrow('the disk is full');
  expect(values()).toEqual(['occupation=pilot']);
  expect(countSupersededFor('character', 'Mara')).toBe(0);
});

// The record says the same before and after, so its occupation was not edited, even where it
// disagrees with the fact. Only age, from empty to 30, is written.
test.each(['', 'clerk'])('a save of another field leaves the proposal for one that still says "%s"', (occupation) => {
  recordAuthoredWrite('character', 'Mara', { occupation, age: '' }, { occupation, age: '30' }, 'human');
  expect(values()).toEqual(['age=30', 'occupation=pilot']);
});

const fromPastiche: FactInput = {
  subjectKind: 'character',
  subjectRef: 'Mara',
  field: 'build',
  assertedValue: 'lean',
  inCanon: false,
  origin: 'inferred',
  confidence: 'low',
  reasoning: 'It shows.',
};

// The value she types is never archived: typing "lean" keeps only "wiry", typing "tall" keeps
// both. A ruling holds for the value it was made on, so "lean" stays out of canon when she types
// it again, while "tall" is canon.
test.each([
  { typed: 'tall', ruled: false, kept: ['lean', 'wiry'], inCanon: true },
  { typed: 'lean', ruled: false, kept: ['wiry'], inCanon: true },
  { typed: 'tall', ruled: true, kept: ['lean', 'wiry'], inCanon: true },
  { typed: 'lean', ruled: true, kept: ['wiry'], inCanon: false },
])('over "wiry", with "lean" proposed (ruled out: $ruled), she types "$typed"', ({ typed, ruled, kept, inCanon }) => {
  const { id } = upsertFact(fromPastiche);
  if (ruled) setFactCanonical(id, false, 'human');
  recordAuthoredWrite('character', 'Mara', before, { ...before, build: typed }, 'human');
  const { records } = assembleSupersededFor('character', 'Mara');
  expect(records.map(({ supersededValue }) => supersededValue).sort()).toEqual(kept);
  // The proposal's own row takes the typed value, so its id stays valid after the override.
  expect(getFact(id)).toMatchObject({ assertedValue: typed, inCanon });
});

test('she corrects her own words that she took out of canon, and the new ones are canon', () => {
  const hers = { ...fromPastiche, origin: 'authored', inCanon: true } as const;
  const build = upsertFact({ ...hers, assertedValue: 'wiry' });
  // This fact starts with the value "lean" from the shared object. Its subject is the two names
  // and the type joined by bars, and the relationship write below has to arrive at the same key to
  // reach it.
  const tie = upsertFact({ ...hers, subjectKind: 'relationship', subjectRef: 'Mara|Ivo|KNOWS', field: 'since' });
  // Unlike a ruling on a proposal, taking her own words out of canon does not carry over to the
  // words that replace them.
  for (const { id } of [build, tie]) setFactCanonical(id, false, 'human');
  recordAuthoredWrite('character', 'Mara', before, { ...before, build: 'tall' }, 'human');
  recordAuthoredRelationship('Mara', 'Ivo', 'KNOWS', { since: 'May' });
  expect(getFact(build.id)).toMatchObject({ assertedValue: 'tall', inCanon: true });
  expect(getFact(tie.id)).toMatchObject({ assertedValue: 'May', inCanon: true });
});
