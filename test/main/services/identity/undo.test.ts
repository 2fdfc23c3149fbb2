/*
 * Acts on names are carried out and then undone by run id, and the rows are compared with those
 * from before. The acts return a runId, and rollbackMerges takes it to undo the run or throws a
 * refusal that leaves the run standing. Where nothing was written in between, changesSince must
 * report no difference from the snapshot taken before the act. One test draws acts and undos by
 * seed; the others fix single cases, such as edits made between act and undo, names taken again,
 * and runs that must be undone in order.
 */
import { expect, test } from 'vitest';
import { setFactRatified, upsertFact } from '../../../../src/main/db/queries/facts/bibleFacts';
import { listLedgerEntries } from '../../../../src/main/db/queries/identity/ledger';
import { getWholeFact } from '../../../../src/main/db/queries/identity/namedFacts';
import {
  deleteRows,
  listTexts,
  rowOf,
  rowsOf,
  updateRows,
  valuesOf,
} from '../../../../src/main/db/queries/identity/tableRows';
import { getLayout, saveNodePositions } from '../../../../src/main/db/queries/knowledge/graphLayout';
import { upsertPropProfile } from '../../../../src/main/db/queries/records/propProfiles';
import { setParticipants } from '../../../../src/main/db/queries/timeline/storyEvents';
import { addFacts, addRows, changesSince, snapshotSeries } from '../../../../src/main/runs/identity/seriesRows';
import { refusalOf } from '../../../../src/main/runs/kit/failures';
import { absorbSubject } from '../../../../src/main/services/identity/absorb';
import { disownSubject } from '../../../../src/main/services/identity/disown';
import { applyDecision } from '../../../../src/main/services/identity/identityDecision';
import { listIdentityDecisions, rollbackMerges } from '../../../../src/main/services/identity/identityMerge';
import { mergeSubject } from '../../../../src/main/services/identity/mergeSubject';
import { promoteAlias } from '../../../../src/main/services/identity/promoteAlias';
import { renameSubject } from '../../../../src/main/services/identity/rename';
import { PROFILE_TABLE } from '../../../../src/shared/identity/nameSites';
import { MERGE_SUBJECT_KINDS, type MergeSubjectKind } from '../../../../src/shared/types/identity/identity';
import type { IdentityDecision } from '../../../../src/shared/types/identity/identityActs';
import { emptySeriesForEachTest } from '../../emptySeries';
import { AWKWARD_NAMES, type Dice, dice, fillTangledSeries } from './tangledSeries';

// The tests compare whole tables, such as all of subject_ref in bible_facts, so rows left behind
// by an earlier test would make them fail.
emptySeriesForEachTest();

/**
 * The seeds run from 1 to 30 and each becomes a test of its own, with the seed in its title to
 * show which case failed.
 */
const SEEDS = Array.from({ length: 30 }, (_, at) => at + 1);

/** Does something to two names, unless they are linked or otherwise refused. */
function actAtRandom({ pick, roll }: Dice): void {
  // Listing 'character' once more raises its share of the draws.
  const kind = pick([...MERGE_SUBJECT_KINDS, 'character'] as const);
  const records = listTexts(PROFILE_TABLE[kind], 'name');
  // The first two names are drawn separately and can be the same record, so acts of a name on
  // itself come up too. The made-up name holds a bar, a quotation mark and a percent sign, which
  // have a meaning in joined refs, JSON lists and SQL patterns.
  const [keep, other, anyName] = [pick(records), pick(records), pick([...AWKWARD_NAMES, `new|"${roll(3)}%`])];
  // The draw picks a function and refusalOf runs it, so one act at a time touches the data. A
  // refusal comes back as text, and an act that went through gives an empty one.
  const refusal = refusalOf(
    pick<() => unknown>([
      () => renameSubject(kind, keep, anyName),
      () => mergeSubject(kind, other, keep),
      () => absorbSubject(kind, { keep, absorb: anyName }),
      () => absorbSubject(kind, { keep, absorb: other, name: other, prefer: ['aliases'] }),
      () => promoteAlias(kind, { name: keep, alias: `${keep} too` }),
      () => disownSubject(kind, { disown: other, reason: 'a misreading' }),
    ]),
  );
  // Being refused is a fair outcome here, but the text must come from a rule of the act and not
  // from a database constraint or a JavaScript error that got through.
  expect(refusal).not.toMatch(/constraint|FAILED|SQL|undefined|not a function/);
}

/**
 * One run can write several ledger entries, so the ids are made distinct, in the order of the
 * ledger. The random test takes the last one as the newest run, and an undone run must drop out of
 * this list or its loop would not end.
 */
const standingRuns = (): string[] => [...new Set(listLedgerEntries().map(({ runId }) => runId))];

/** Two names that were taken out of one list in another order than they went in may have changed places. */
const withListsSorted = (): string[] =>
  snapshotSeries()
    .filter((row) => !row.startsWith('search_index'))
    .map((row) =>
      JSON.stringify(JSON.parse(row.slice(row.indexOf(' '))), (_, cell) =>
        typeof cell === 'string' && /^[[{]/.test(cell) ? cell.slice(1, -1).split(',').sort().join() : cell,
      ),
    );

test.each(SEEDS)('acts undone in any order that is not refused leave every row as it was (%i)', (seed) => {
  // The same dice fill the tables, choose the acts and choose the undos, so one seed governs the
  // whole case.
  const chance = dice(seed);
  fillTangledSeries(chance, 5);
  // Each row loses its table name, and a cell that starts like a list is split at its commas and
  // sorted: ["Zed","Abe"] and ["Abe","Zed"] both end as "Abe","Zed". Rows of the search index are
  // left out.
  const before = withListsSorted();
  // The loop counts standing runs and not attempts, because an act that is refused need not add
  // one.
  while (standingRuns().length < 6) actAtRandom(chance);
  while (standingRuns().length > 0) {
    // A run whose undo was refused stays in the list and can be drawn again later. The loop can
    // still finish, because the newest run must never be refused.
    const runId = chance.pick(standingRuns());
    const isNewest = runId === standingRuns().at(-1);
    const listed = listIdentityDecisions().filter((decision) => decision.runId === runId);
    const refusal = refusalOf(() => rollbackMerges(runId));
    // The empty text stands for success. An older run may be refused, but then the message has to
    // say that nothing was undone.
    expect(refusal).toMatch(isNewest ? /^$/ : /^$|Nothing has been undone/);
    // The decision was read before the undo was tried, so its undoBlocked has to foretell the
    // exact text of the refusal, with null counted as empty. Runs that are listed as more than one
    // decision are passed over here.
    if (listed.length === 1) expect(listed[0]?.undoBlocked ?? '').toBe(refusal);
  }
  const after = withListsSorted();
  // A row on the left is missing from before and a row on the right is present in it, so the two
  // lists can only be equal when both are empty. A failure then prints just the rows that differ.
  expect(after.filter((row) => !before.includes(row))).toEqual(before.filter((row) => !after.includes(row)));
});

test('a renamed subject leaves its name nowhere, and a name with a bar is not taken for two', () => {
  fillTangledSeries(dice(1), 40);
  for (const kind of MERGE_SUBJECT_KINDS) {
    // The new names are made from the lengths, <1>, <3> and <4>, and so do not collide. 'A' goes
    // first: if its rename also changed the first half of 'A|B', the next rename would no longer
    // find that name.
    for (const name of ['A', 'A|B', '100%']) renameSubject(kind, name, `<${name.length}>`);
  }
  // Facts on these three kinds of subject refer to them by several names joined with a bar, so a
  // rename has to change one part of the ref and leave the others.
  for (const [subject_kind, table] of Object.entries({
    relationship: 'character_relationships',
    containment: 'location_containments',
    skill: 'character_skills',
  })) {
    // The ref is rebuilt from the leading columns of the row, three for a relationship and two for
    // the others. This relies on the key columns standing first in the table.
    const refs = rowsOf(table).map((row) =>
      Object.values(row)
        .slice(0, subject_kind === 'relationship' ? 3 : 2)
        .join('|'),
    );
    // As sets, the two must agree both ways: no fact may keep a ref that no row has, and no row
    // may be without a fact.
    expect(new Set(valuesOf('bible_facts', 'subject_ref', { subject_kind }))).toEqual(new Set(refs));
  }
  // These three tables are exempt, so the old name may remain in them.
  const stored = snapshotSeries().filter((row) => !/^(identity_merges|search_index|bible_fact_evidence)/.test(row));
  // '100%' is searched for because 'A' would turn up inside other words. The lookahead lets '100%
  // too' pass, since that is a different name.
  expect(stored.filter((row) => /100%(?! too)/.test(row))).toEqual([]);
});

const addPeople = (...names: string[]) =>
  addRows(
    'character_profiles',
    'name',
    names.map((name) => [name]),
  );
/**
 * The list is returned as its stored JSON text, so a comparison with toBe also checks the order of
 * the names.
 */
const cast = () => rowOf('scene_profiles', { name: 'ball' })?.participants;
const person = (name: string) => rowOf('character_profiles', { name });
/**
 * Stands for an edit by the author: the profile column and the authored fact on the same field
 * change together, so that they agree when an undo looks at them.
 */
const write = (name: string, field: string, assertedValue: string) => {
  updateRows('character_profiles', { name }, { [field]: assertedValue });
  upsertFact({
    subjectKind: 'character',
    subjectRef: name,
    field,
    assertedValue,
    origin: 'authored',
    confidence: 'high',
  });
};

test('a merge takes over what says the same, and nothing for canon from a record out of it', () => {
  // Sorting by id makes the expected order independent of the order in which the merges leave the
  // rows.
  const facts = () =>
    rowsOf('bible_facts', { subject_ref: 'Mara' }).sort((one, other) => (String(one.id) < String(other.id) ? -1 : 1));
  addRows('character_profiles', 'name in_canon', [
    ['Mara', 1],
    ['Voss', 1],
    ['Fan', 0],
  ]);
  addFacts([
    ['age', 'character', 'Mara', 'age', '40', 'e1'],
    ['build', 'character', 'Mara', 'build', 'tall', 'e2'],
    ['lost-age', 'character', 'Voss', 'age', '40', 'e3'],
    ['lost-build', 'character', 'Voss', 'build', 'slight', 'e4', 'e5'],
    ['fan-build', 'character', 'Fan', 'build', 'tall', 'e6'],
    ['fan-role', 'character', 'Fan', 'role', 'spy', 'e7'],
  ]);
  // e4 and e5 both back the losing build. After the merge e4 is expected as 'context', while the
  // locator set here has to stay as it is.
  updateRows('bible_fact_evidence', { id: 'e5' }, { locator: 'human_review' });
  updateRows('bible_fact_evidence', { id: 'e6' }, { quote: 'evidence for Mara' });
  for (const id of ['lost-age', 'fan-build', 'fan-role']) setFactRatified(id, true, 'human');
  const before = snapshotSeries();

  const runs = ['Voss', 'Fan'].map((name) => mergeSubject('character', name, 'Mara').runId);
  // Voss says 40 like Mara, so his ratification passes to her fact. Fan also says 'tall', but he
  // is out of canon, so her build stays unratified, and his role arrives with in_canon 0.
  expect(facts()).toMatchObject([
    { id: 'age', ratified: 1, ratified_by: 'human' },
    { id: 'build', ratified: 0 },
    { id: 'fan-role', in_canon: 0 },
  ]);
  const locators = Object.fromEntries(rowsOf('bible_fact_evidence').map(({ id, locator }) => [id, locator]));
  const own = { e1: 'exact', e2: 'exact', e7: 'exact' };
  expect(locators).toEqual({ ...own, e3: 'exact', e4: 'context', e5: 'human_review' });
  // The merge of Fan came second and is undone first.
  for (const runId of runs.reverse()) rollbackMerges(runId);
  expect(changesSince(before)).toEqual([]);
});

test("two names merged onto a new one return to a scene's list as they stood", () => {
  addPeople('Zed', 'Abe');
  addFacts([['f', 'character', 'Zed', 'role', 'pilot', 'e']]);
  addRows('scene_profiles', 'name participants', [['ball', '["Zed","Abe"]']]);
  const decision = { subjectKind: 'character', identityClass: 'near-name', canonicalRef: 'Old' } as const;
  // The losing names are given as Abe, Zed, while the scene lists Zed, Abe. Both shrink to the
  // single entry 'Old', so the undo cannot get the old order from the list itself or from this
  // request.
  const { runId } = applyDecision({ verdict: 'merge', ...decision, losingRefs: ['Abe', 'Zed'] });
  expect(cast()).toBe('["Old"]');
  rollbackMerges(runId);
  expect(cast()).toBe('["Zed","Abe"]');
});

test('the undo of a merge keeps what the author has written since', () => {
  addRows('character_profiles', 'name role age build', [
    ['Mara', '', '', 'tall'],
    ['Voss', 'pilot', '40', 'slight'],
  ]);
  addFacts([
    ['kept-build', 'character', 'Mara', 'build', 'tall', 'e1'],
    ['lost-build', 'character', 'Voss', 'build', 'slight', 'e2'],
    ['lost-role', 'character', 'Voss', 'role', 'pilot', 'e3'],
  ]);
  addRows('scene_profiles', 'name participants', [['ball', '["Voss","Ivo"]']]);
  addRows('story_events', 'id seq_index', [['ball', 1]]);
  setParticipants('ball', [{ entityKind: 'character', entityRef: 'Voss' }]);
  const { runId } = mergeSubject('character', 'Voss', 'Mara');

  // Role was empty and build was 'tall' before the merge. Both are typed anew here, while age is
  // left alone to show the difference.
  write('Mara', 'role', 'admiral');
  write('Mara', 'build', 'broad');
  // Ivo is taken out and Wren put in after the merge, both in the scene's list and among the
  // participants of the event.
  updateRows('scene_profiles', { name: 'ball' }, { participants: '["Mara","Wren"]' });
  setParticipants(
    'ball',
    ['Mara', 'Wren'].map((entityRef) => ({ entityKind: 'character', entityRef })),
  );
  rollbackMerges(runId);

  // The two typed values stay. Age, which nobody has touched since, is empty again as it was
  // before the merge.
  expect(person('Mara')).toMatchObject({ role: 'admiral', age: '', build: 'broad' });
  expect(getWholeFact('character', 'Mara', 'role')?.row.asserted_value).toBe('admiral');
  expect(getWholeFact('character', 'Voss', 'build')?.evidence).toMatchObject([{ id: 'e2' }]);
  // Mara turns back into Voss, Wren stays, and Ivo does not return, because he was removed after
  // the merge.
  expect(cast()).toBe('["Voss","Wren"]');
  expect(listTexts('event_participants', 'entity_ref').sort()).toEqual(['Voss', 'Wren']);
});

test('whichever name survives an absorb, its undo leaves to that one what she has written under it since', () => {
  addRows('character_profiles', 'name role age build occupation', [
    ['Kestrel', 'spy', '40', 'tall', ''],
    ['Edmund', 'clerk', '41', '', 'printer'],
  ]);
  addFacts([
    ['read', 'character', 'Kestrel', 'role', 'spy', 'e1'],
    ['typed', 'character', 'Edmund', 'role', 'clerk'],
  ]);
  updateRows('bible_facts', { id: 'typed' }, { origin: 'authored' });
  addRows('scene_profiles', 'name participants', [['ball', '["Kestrel"]']]);
  const before = snapshotSeries();
  // Kestrel's record is the one kept, but it goes on under the name Edmund. Preferring age takes
  // 41 over 40, role and build stay Kestrel's, and the empty occupation is filled with 'printer'.
  const request = { keep: 'Kestrel', absorb: 'Edmund', name: 'Edmund', prefer: ['age'] };
  const values = { role: 'spy', age: '41', build: 'tall', occupation: 'printer' };
  const first = absorbSubject('character', request);
  expect(first).toMatchObject({ survivingName: 'Edmund', aliases: ['Kestrel'], preferred: ['age'] });
  expect([person('Edmund'), person('Kestrel')]).toMatchObject([values, null]);
  rollbackMerges(first.runId);
  expect(changesSince(before)).toEqual([]);

  // The same request runs a second time, now with an edit and a new scene before its undo.
  const { runId } = absorbSubject('character', request);
  write('Edmund', 'greatest_fear', 'fire');
  addRows('scene_profiles', 'name participants', [['trial', '["Edmund"]']]);
  rollbackMerges(runId);
  // The fear was written under the name Edmund, so it stays with Edmund when the two records part
  // again, and Kestrel gets none of it.
  expect([person('Edmund'), person('Kestrel')]).toMatchObject([{ greatest_fear: 'fire' }, { greatest_fear: '' }]);
  // 'ball' named Kestrel before the absorb and does so again; 'trial' was added afterwards with
  // Edmund's name and keeps it.
  expect(rowsOf('scene_profiles').map(({ participants }) => participants)).toEqual(['["Kestrel"]', '["Edmund"]']);
});

test('the undo of a rename takes along what the record has gained, but not what bore the new name before', () => {
  addPeople('Bob', 'Ivo');
  // The scene names Robert before any record is called that, so this mention does not belong to
  // Bob.
  addRows('scene_profiles', 'name participants', [['ball', '["Robert"]']]);
  const { runId } = renameSubject('character', 'Bob', 'Robert');
  write('Robert', 'role', 'admiral');
  addRows('character_relationships', 'from_ref to_ref rel_type', [['Ivo', 'Robert', 'KNOWS']]);
  rollbackMerges(runId);

  // Unlike after an absorb, no second record claims the name Robert, so the role and the tie
  // gained under it go back with Bob.
  expect([person('Bob')?.role, person('Robert')]).toEqual(['admiral', null]);
  expect(listTexts('bible_facts', 'subject_ref')).toEqual(['Bob']);
  expect(listTexts('character_relationships', 'to_ref')).toEqual(['Bob']);
  expect(cast()).toBe('["Robert"]');
});

test('an undo never writes over a new record of the old name', () => {
  addPeople('Mara', 'Voss');
  const { runId } = mergeSubject('character', 'Voss', 'Mara');
  // The merge has freed the name Voss, and a different person now takes it. Restoring the old Voss
  // would overwrite this row.
  addRows('character_profiles', 'name role', [['Voss', 'her brother']]);
  const before = snapshotSeries();
  expect(() => rollbackMerges(runId)).toThrow('would write over the character that has that name now');
  expect(listIdentityDecisions()[0]?.undoBlocked).toBe(refusalOf(() => rollbackMerges(runId)));
  expect(changesSince(before)).toEqual([]);

  // Once the newcomer has another name, the same undo goes through and brings back the one profile
  // that was merged away.
  renameSubject('character', 'Voss', 'Ivo Voss');
  expect(rollbackMerges(runId).profilesRestored).toBe(1);
});

test('the undo of the merge of a bare name gives no record its facts that has the name since', () => {
  addPeople('Mara');
  // Voss is only a name in a fact and has no profile, and the absorb accepts that.
  addFacts([['f', 'character', 'Voss', 'role', 'pilot', 'e']]);
  const { runId } = absorbSubject('character', { keep: 'Mara', absorb: 'Voss' });
  addPeople('Voss');
  // No profile would be overwritten here, yet the undo must still refuse, since the returning fact
  // would be ascribed to the new Voss.
  expect(() => rollbackMerges(runId)).toThrow('would write over the character that has that name now');
  deleteRows('character_profiles', { name: 'Voss' });
  rollbackMerges(runId);
  expect(listTexts('bible_facts', 'subject_ref')).toEqual(['Voss']);
});

test('an act of two halves is listed as undone with its run, whichever half is pressed', () => {
  addPeople('Mara');
  addRows('scene_profiles', 'name participants', [['ball', '["Voss"]']]);
  const before = snapshotSeries();
  // Absorbing Voss while also taking his name is one run that is listed as two decisions.
  const { runId } = absorbSubject('character', { keep: 'Mara', absorb: 'Voss', name: 'Voss' });
  const listed = { undoneWithRun: true, undoBlocked: null };
  expect(listIdentityDecisions()).toMatchObject([listed, listed]);
  const later = renameSubject('character', 'Voss', 'Tobin');
  const undoBlocked = refusalOf(() => rollbackMerges(runId));
  expect(undoBlocked).toContain('Undo that one first');
  const halves = listIdentityDecisions().filter((decision) => decision.runId === runId);
  // The later rename blocks the run as a whole, so both decisions have to show the same refusal.
  expect(halves).toMatchObject([{ undoBlocked }, { undoBlocked }]);
  rollbackMerges(later.runId);
  rollbackMerges(runId);
  expect(changesSince(before)).toEqual([]);
});

test.each([
  ['an alias that one took out and the other brought in', 'aliases', ['["Mara"]', '[]', '["Mara"]']],
  ['a text that one filled and the other replaced', 'role', ['', 'pilot', 'spy']],
])('%s comes back, whichever undo is tried first', (_, column, [own = '', first = '', second = '']) => {
  // The triple holds the column's value for Mara, Voss and Wren in turn; the first of them is what
  // Mara must end up with.
  addRows('character_profiles', `name ${column}`, [
    ['Mara', own],
    ['Voss', first],
    ['Wren', second],
  ]);
  const older = absorbSubject('character', { keep: 'Mara', absorb: 'Voss' });
  // A role that is already filled gives way only when it is preferred, so this case needs an
  // absorb with prefer. For the aliases a plain merge will do.
  const newer =
    column === 'role'
      ? absorbSubject('character', { keep: 'Mara', absorb: 'Wren', prefer: [column] })
      : mergeSubject('character', 'Wren', 'Mara');
  // The older undo may succeed or be refused, and both are accepted. It is repeated below only
  // after a refusal, and either way Mara's own value must return.
  const refusal = refusalOf(() => rollbackMerges(older.runId));
  rollbackMerges(newer.runId);
  if (refusal) rollbackMerges(older.runId);
  expect(person('Mara')?.[column]).toBe(own);
});

test('the undo of a merge brings back no tie to somebody who has been deleted since', () => {
  addPeople('Mara', 'Voss', 'Ivo', 'Wren');
  // Three targets times two sources make six ties, so after the merge each tie of Voss coincides
  // with one of Mara's. 'No Record' has no profile from the start.
  const ties = ['Ivo', 'Wren', 'No Record'].flatMap((to) => ['Mara', 'Voss'].map((from) => [from, to, 'KNOWS']));
  addRows('character_relationships', 'from_ref to_ref rel_type', ties);
  const { runId } = mergeSubject('character', 'Voss', 'Mara');
  deleteRows('character_profiles', { name: 'Ivo' });
  deleteRows('character_relationships', { to_ref: 'Ivo' });
  rollbackMerges(runId);
  // Ivo had a record and lost it after the merge, so his tie stays away. 'No Record' never had
  // one, so its absence is no sign of a deletion and the tie returns.
  expect(valuesOf('character_relationships', 'to_ref', { from_ref: 'Voss' }).sort()).toEqual(['No Record', 'Wren']);
});

test('the undo of a containment gives the edge the status that it had', () => {
  // The edge exists before the decision, so the undo has to restore its status and must not delete
  // it.
  addRows('location_containments', 'child_ref parent_ref status', [['Cellar', 'Mill', 'formerly']]);
  rollbackMerges(applyDecision({ verdict: 'contain', pairs: [{ child: 'Cellar', parent: 'Mill' }] }).runId);
  expect(listTexts('location_containments', 'status')).toEqual(['formerly']);
});

test('the undo of a containment gives a cited fact back with its quotation, whoever knows it', () => {
  addFacts([['f', 'containment', 'Cellar|Mill', 'status', 'within', 'e']]);
  // The disclosure points to the fact by its id, so the fact has to return under the same id and
  // with its knower.
  addRows('fact_disclosures', 'id fact_id knower_kind event_kind position_rung source asserted_by', [
    ['d', 'f', 'audience', 'exposed', 'authored', 'authored', 'human'],
  ]);
  addRows('location_profiles', 'name', [['Cellar'], ['Mill']]);
  const before = snapshotSeries();
  rollbackMerges(applyDecision({ verdict: 'contain', pairs: [{ child: 'Cellar', parent: 'Mill' }] }).runId);
  expect(changesSince(before)).toEqual([]);
});

test.each<{ kind: MergeSubjectKind; decision: IdentityDecision }>([
  { kind: 'location', decision: { verdict: 'contain', pairs: [{ child: 'Kept', parent: 'Third' }] } },
  { kind: 'character', decision: { verdict: 'variant', anchorRef: 'Third', memberRefs: ['Kept'] } },
])('the undo of "$decision.verdict" waits for a merge whose other name stood so already', ({ kind, decision }) => {
  addRows(PROFILE_TABLE[kind], 'name', [['Kept'], ['Lost'], ['Third']]);
  // Lost is already tied to Third. The decision ties Kept to Third as well, and merging Lost into
  // Kept makes the two ties one, so the decision cannot be undone before the merge.
  addRows('location_containments', 'child_ref parent_ref', [['Lost', 'Third']]);
  addRows('entity_variants', 'kind ref_a ref_b linked_by', [['character', 'Lost', 'Third', 'human']]);
  const before = snapshotSeries();
  const { runId } = applyDecision(decision);
  const merged = mergeSubject(kind, 'Lost', 'Kept');
  expect(() => rollbackMerges(runId)).toThrow('Undo that one first.');
  for (const run of [merged.runId, runId]) rollbackMerges(run);
  expect(changesSince(before)).toEqual([]);
});

test('who knew a folded fact knows the surviving one, and may have forgotten it by the time of the undo', () => {
  addPeople('Mara', 'Voss');
  addFacts([
    ['kept', 'character', 'Mara', 'role', 'spy', 'e1'],
    ['lost', 'character', 'Voss', 'role', 'spy', 'e2'],
  ]);
  addRows('fact_disclosures', 'id fact_id knower_kind knower_ref event_kind position_rung source asserted_by', [
    ['d', 'lost', 'character', 'Voss', 'exposed', 'authored', 'authored', 'human'],
  ]);
  const { runId } = mergeSubject('character', 'Voss', 'Mara');
  // Voss's fact folds into Mara's equal one, so the disclosure changes both the fact it points to
  // and the knower.
  expect(rowsOf('fact_disclosures')).toMatchObject([{ fact_id: 'kept', knower_ref: 'Mara' }]);
  // The surviving fact is removed before the undo, which must still bring back 'lost' with its
  // evidence e2; e1 is gone with the fact that it backed.
  deleteRows('bible_facts', { id: 'kept' });
  rollbackMerges(runId);
  expect(rowsOf('bible_fact_evidence')).toMatchObject([{ id: 'e2', fact_id: 'lost' }]);
});

test('who knows of a persona link follows a rename, with the pair in its new order', () => {
  addRows('character_profiles', 'name', [['Ada'], ['The Fox']]);
  addRows('entity_variants', 'kind ref_a ref_b linked_by', [['persona', 'Ada', 'The Fox', 'human']]);
  addRows(
    'entity_variant_disclosures',
    'id kind ref_a ref_b knower_kind knower_ref event_kind position_rung source asserted_by',
    [['d1', 'persona', 'Ada', 'The Fox', 'character', 'Ada', 'exposed', 'authored', 'authored', 'human']],
  );
  renameSubject('character', 'Ada', 'Zoe');
  // The pair is kept in alphabetical order: Ada came before The Fox, but Zoe comes after, so the
  // names change columns. The disclosures repeat the pair and have to swap with it.
  const pair = { ref_a: 'The Fox', ref_b: 'Zoe' };
  expect(rowsOf('entity_variants')).toMatchObject([pair]);
  expect(rowsOf('entity_variant_disclosures')).toMatchObject([{ ...pair, knower_ref: 'Zoe' }]);
});

test('a renamed prop keeps its place in the graph, and the secret that it carries', () => {
  upsertPropProfile({ name: 'Key' });
  addRows('secret_profiles', 'name carrier', [['the cellar', 'Key']]);
  saveNodePositions(
    'force',
    ['Prop:Key', 'Character:Key'].map((id, x) => ({ id, x, y: 0 })),
    'hand',
  );
  renameSubject('prop', 'Key', 'Latchkey');
  // Only the node with the prefix of props moves to the new name; the character that is also
  // called Key keeps its own position.
  expect(getLayout('force')).toEqual({ 'Prop:Latchkey': { x: 0, y: 0 }, 'Character:Key': { x: 1, y: 0 } });
  expect(valuesOf('secret_profiles', 'carrier')).toEqual(['Latchkey']);
});

test("a name in another record's fact follows a rename, and an undo brings it back", () => {
  addRows('character_profiles', 'name', [['Mara']]);
  addRows('prop_profiles', 'name owner contents', [['Key', 'Mara', 'Mara']]);
  addRows('scene_profiles', 'name pov', [['ball', 'Mara']]);
  addRows('lexicon_terms', 'name coined_by', [['glim', 'Mara']]);
  addFacts([
    ['f1', 'prop', 'Key', 'owner', 'Mara'],
    ['f2', 'prop', 'Key', 'contents', 'Mara'],
    ['f3', 'scene', 'ball', 'pov', 'Mara'],
    ['f4', 'lexicon', 'glim', 'coinedBy', 'Mara'],
  ]);
  const before = snapshotSeries();
  const { runId } = renameSubject('character', 'Mara', 'Marah');
  // Owner, pov and coinedBy hold a name and follow the rename. Contents is free text, so f2 keeps
  // 'Mara' although the words are the same, and it gets no history entry either.
  expect(valuesOf('bible_facts', 'asserted_value')).toEqual(['Marah', 'Mara', 'Marah', 'Marah']);
  expect(valuesOf('fact_history', 'fact_id')).toEqual(['f1', 'f3', 'f4']);
  rollbackMerges(runId);
  expect(changesSince(before)).toEqual([]);
});

test.each([
  ['absorb', (take: string[]) => absorbSubject('character', { keep: 'Mara', absorb: 'Voss', prefer: take }).runId],
  ['disown', (take: string[]) => disownSubject('character', { disown: 'Voss', keep: 'Mara', take, reason: 'x' }).runId],
])('the values that the author takes over in an %s are what the facts say, until it is undone', (_, act) => {
  addRows('character_profiles', 'name role age', [
    ['Mara', 'pilot', '40'],
    ['Voss', 'spy', '41'],
  ]);
  addFacts([
    ['authored', 'character', 'Mara', 'role', 'pilot'],
    ['read', 'character', 'Mara', 'age', '40', 'quote'],
  ]);
  updateRows('bible_facts', { id: 'authored' }, { origin: 'authored' });
  const before = snapshotSeries();
  // Both the authored role and the age read from a quote are taken over from Voss, so neither
  // origin may hold the old value in place.
  const runId = act(['role', 'age']);
  expect(valuesOf('bible_facts', 'asserted_value')).toEqual(['spy', '41']);
  rollbackMerges(runId);
  // The archive of replaced values only grows.
  expect(changesSince(before).filter((row) => !row.includes('superseded'))).toEqual([]);
});

test('a disown that took the place of a name is undone after the later rename of whom it named', () => {
  addPeople('Mara');
  addRows('prop_profiles', 'name owner', [
    ['Key', 'Mara'],
    ['Coin', 'Voss'],
  ]);
  // Key's owner changes from Mara to Voss, and the undo would have to write 'Mara' back. After the
  // rename below nobody bears that name, so the rename must be undone first.
  const { runId } = disownSubject('prop', { disown: 'Coin', keep: 'Key', take: ['owner'], reason: 'x' });
  renameSubject('character', 'Mara', 'Marah');
  expect(() => rollbackMerges(runId)).toThrow('Undo that one first.');
});

test('a merge is not undone before a disown that gave another value to a fact which it had brought along', () => {
  addRows('character_profiles', 'name role', [
    ['Mara', 'pilot'],
    ['Voss', 'pilot'],
    ['Wren', 'spy'],
  ]);
  addFacts([['f', 'character', 'Voss', 'role', 'pilot', 'e']]);
  const merged = mergeSubject('character', 'Voss', 'Mara');
  // Fact f came to Mara with the merge and now says 'spy'. Undoing the merge at this point would
  // hand Voss a role that he never had.
  const disowned = disownSubject('character', { disown: 'Wren', keep: 'Mara', take: ['role'], reason: 'x' });
  expect(() => rollbackMerges(merged.runId)).toThrow('Undo that one first.');
  for (const { runId } of [disowned, merged]) rollbackMerges(runId);
  expect(rowOf('bible_facts', { id: 'f' })).toMatchObject({ subject_ref: 'Voss', asserted_value: 'pilot' });
});

test('what the author typed for either record is her word about the merged one, until the merge is undone', () => {
  addRows('character_profiles', 'name role age build', [
    ['Mara', 'pilot', '', 'lean'],
    ['Voss', 'spy', '41', 'lean'],
  ]);
  addFacts([
    ['role', 'character', 'Mara', 'role', 'pilot', 'quote'],
    ['emptied', 'character', 'Mara', 'age', ''],
    ['build', 'character', 'Mara', 'build', 'lean', 'other quote'],
    ['typed role', 'character', 'Voss', 'role', 'spy'],
    ['age', 'character', 'Voss', 'age', '41', 'third quote'],
    ['typed build', 'character', 'Voss', 'build', 'lean'],
  ]);
  // For each field exactly one of the two facts is the author's own: Voss's role, Mara's emptied
  // age and Voss's build.
  for (const id of ['emptied', 'typed role', 'typed build']) {
    updateRows('bible_facts', { id }, { origin: 'authored', ratified: 1 });
  }
  const before = snapshotSeries();
  const { runId } = absorbSubject('character', { keep: 'Mara', absorb: 'Voss', prefer: ['role'] });
  // Six facts become three, all authored and ratified. Role takes Voss's typed 'spy', age takes
  // his 41 although the authored fact was Mara's empty one, and build is the same on both sides.
  expect(
    rowsOf('bible_facts').map(({ asserted_value, origin, ratified }) => [asserted_value, origin, ratified]),
  ).toEqual([
    ['spy', 'authored', 1],
    ['41', 'authored', 1],
    ['lean', 'authored', 1],
  ]);
  rollbackMerges(runId);
  expect(changesSince(before)).toEqual([]);
});
