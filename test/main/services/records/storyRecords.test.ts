/*
 * Runs the record services for arcs, locations, props, secrets and lexicon terms against the
 * database and the graph, then reads back what each write left behind. One write can touch the
 * row, its facts, its superseded values, its save history, timeline events and graph layout, so a
 * test usually looks in several of these places. Writes that belong in the history go through
 * createByHand, savedWrite or deletedWrite, or through a service that notes its own save. The
 * graph is shared by all tests here, while the series is emptied for each one.
 */
import { expect, test } from 'vitest';
import { getDatabase, schema } from '../../../../src/main/db/database';
import { listFactsForSubject } from '../../../../src/main/db/queries/facts/bibleFacts';
import { assembleSupersededFor } from '../../../../src/main/db/queries/facts/supersededQueries';
import { listRecordSaves } from '../../../../src/main/db/queries/history/recordSaves';
import { getLayout, saveNodePositions } from '../../../../src/main/db/queries/knowledge/graphLayout';
import { getLexiconTerm } from '../../../../src/main/db/queries/records/lexicon';
import { getSecretProfile, upsertSecretProfile } from '../../../../src/main/db/queries/records/secretProfiles';
import { listStoryArcs } from '../../../../src/main/db/queries/records/storyArcs';
import { getEvent, listEventHistory, upsertEvent } from '../../../../src/main/db/queries/timeline/storyEvents';
import { listDeletedRecords } from '../../../../src/main/services/history/readHistory';
import { deletedWrite, savedWrite } from '../../../../src/main/services/history/savedWrites';
import * as arcs from '../../../../src/main/services/records/arcGraph';
import { createByHand } from '../../../../src/main/services/records/handMadeRecords';
import { removeLexiconTerm, saveLexiconTerm } from '../../../../src/main/services/records/lexicon';
import { createLocationRows, saveLocationEdits } from '../../../../src/main/services/records/locationGraph';
import { createPropRows, savePropEdits } from '../../../../src/main/services/records/propGraph';
import { saveSecretEdits } from '../../../../src/main/services/records/secretGraph';
import { emptySeriesForEachTest } from '../../emptySeries';
import { graphForAllTests } from '../../graphs';

const graph = graphForAllTests();
emptySeriesForEachTest();

/**
 * An entry is labelled by its act where it has one and by its source otherwise, and the array of
 * changed fields is joined with commas by the template string. A first save by hand thus reads
 * "yours: name,summary,inCanon".
 */
const savedBy = (kind: string, ref: string) =>
  listRecordSaves(kind, ref).map(({ act, source, changedFields }) => `${act ?? source}: ${changedFields}`);
const facts = (kind: string, ref: string) =>
  listFactsForSubject(kind, ref).map(({ field, assertedValue }) => `${field}: ${assertedValue}`);

test('a renamed arc takes everything along, also onto the name of a deleted one', async () => {
  const create = (name: string, summary: string) =>
    createByHand('story_arc', name, () => arcs.createStoryArcRows(graph, { name, summary }));
  // This arc is created and deleted first so that its name is free but still has a past. The
  // rename below must not mix that past with the history of The Job.
  await create('The Heist', 'an older heist');
  await deletedWrite('story_arc', 'The Heist', () => arcs.deleteStoryArcRows(graph, 'The Heist'));
  await create('The Job', 'steal the crown');
  await savedWrite('story_arc', 'The Job', () =>
    arcs.updateStoryArcRows(graph, 'The Job', { summary: 'fake it' }, 'human'),
  );
  // One title begins with the arc's name and the other only contains it. The rename rewrites the
  // first to "The Heist: the plan" and leaves the wording of the second alone, though occurredRef
  // moves for both.
  const titles = { plan: 'The Job: the plan', odd: 'After The Job: dawn' };
  for (const [id, title] of Object.entries(titles)) {
    upsertEvent({ id, seqIndex: 1, title, occurredKind: 'arc', occurredRef: 'The Job' });
  }
  getDatabase().insert(schema.eventAnnotations).values({ eventId: 'odd', kind: 'story_arc', ref: 'The Job' }).run();

  // The save is opened under the old name, and refAfter tells savedWrite where the record is to be
  // found once the rename is done.
  const rename = (from: string, to: string) =>
    savedWrite('story_arc', from, () => arcs.renameStoryArcRows(graph, from, to), { refAfter: to });
  expect(await rename('The Job', 'The Heist')).toEqual({ ok: true });

  expect(listStoryArcs()).toMatchObject([{ name: 'The Heist', summary: 'fake it' }]);
  expect([facts('story_arc', 'The Job'), facts('story_arc', 'The Heist')]).toEqual([[], ['summary: fake it']]);
  expect(assembleSupersededFor('story_arc', 'The Heist').records).toMatchObject([
    { supersededValue: 'steal the crown' },
  ]);
  // These three entries were all made for The Job: its creation, the edit of its summary and the
  // rename. The creation of the older heist is not among them, since it stays with the deleted
  // record.
  expect(savedBy('story_arc', 'The Heist')).toEqual(['yours: name,summary,inCanon', 'yours: summary', 'yours: name']);
  expect(listDeletedRecords()).toMatchObject([{ kind: 'story_arc', name: 'The Heist', nameTakenNow: false }]);
  expect([getEvent('plan'), getEvent('odd')]).toMatchObject([
    { title: 'The Heist: the plan', occurredRef: 'The Heist' },
    { title: 'After The Job: dawn', occurredRef: 'The Heist' },
  ]);
  expect(listEventHistory('plan').at(-1)).toMatchObject({ act: 'rename', changedFields: ['title', 'occurredRef'] });
  expect(getDatabase().select().from(schema.eventAnnotations).all()).toMatchObject([{ ref: 'The Heist' }]);
});

test('a renamed arc and its points keep their places in the graph', async () => {
  await arcs.createStoryArc(graph, { name: 'The Job', escalationPoints: [{ description: 'Alarm', episodeNumber: 2 }] });
  const ids = ['StoryArc:The Job', 'EscalationPoint:The Job#Alarm@2', 'StoryArc:The Heist', 'Character:The Job'];
  // The index becomes x, so each position tells which node it came from. After the rename The
  // Heist stands at 0, the place of The Job, and the leftover position 2 under its new name is
  // overwritten. The character at 3 merely shares the name and must not move.
  const placed = ids.map((id, x) => ({ id, x, y: 0 }));
  saveNodePositions('force', placed, 'hand');
  await arcs.renameStoryArc(graph, 'The Job', 'The Heist');
  expect(getLayout('force')).toEqual({
    'StoryArc:The Heist': { x: 0, y: 0 },
    'EscalationPoint:The Heist#Alarm@2': { x: 1, y: 0 },
    'Character:The Job': { x: 3, y: 0 },
  });
});

// The new name is trimmed before it is judged: a lone space is no name at all, and " The Heist "
// collides with The Heist. A refusal comes back as a result with a reason instead of an exception,
// and both arcs keep their names.
test.each([
  { from: 'The Job', to: ' ', reason: 'An arc needs a name.' },
  { from: 'The Fix', to: 'The Heist', reason: 'There is no arc called "The Fix".' },
  { from: 'The Job', to: ' The Heist ', reason: 'There is already an arc called "The Heist".' },
])('an arc is not renamed from "$from" to "$to"', async ({ from, to, reason }) => {
  for (const name of ['The Job', 'The Heist']) await arcs.createStoryArc(graph, { name });
  expect(await arcs.renameStoryArc(graph, from, to)).toEqual({ ok: false, reason });
  expect(listStoryArcs().map(({ name }) => name)).toEqual(['The Job', 'The Heist']);
});

// Creating must fail on a name in use, and saving must fail on a name that is not there; otherwise
// an editor could overwrite one record or quietly make another. The error messages carry the kind,
// so one table serves both.
test.each([
  { kind: 'location' as const, create: createLocationRows, save: saveLocationEdits },
  { kind: 'prop' as const, create: createPropRows, save: savePropEdits },
])('an editor can neither make a $kind over another nor save one that is gone', async ({ kind, create, save }) => {
  const make = (description: string) =>
    createByHand(kind, 'Lantern', () => create(graph, { name: 'Lantern', description }));
  await make('Lit.');
  await expect(make('Dark.')).rejects.toThrow(`There is already a ${kind} called "Lantern".`);
  await save(graph, 'Lantern', { description: 'Dim.' });
  expect(facts(kind, 'Lantern')).toContain('description: Dim.');
  await expect(save(graph, 'Lamp', { description: 'Dim.' })).rejects.toThrow(`There is no ${kind} called "Lamp".`);
});

test('a save of one field of a secret is one entry and one fact', async () => {
  upsertSecretProfile({ name: 'The Ledger', keeper: 'Oren', knownBy: ['Oren'] });
  // The name in these edits is ignored: the secret is still found as The Ledger, and the entry
  // lists leverage alone. The cast lets the extra key past the type checker. The keeper was
  // written by the bare query, which is why it has no fact further down.
  await saveSecretEdits(graph, 'The Ledger', { name: 'Another', leverage: 'ruin' } as object);
  expect(getSecretProfile('The Ledger')).toMatchObject({ keeper: 'Oren', knownBy: ['Oren'], leverage: 'ruin' });
  expect(savedBy('secret', 'The Ledger').at(-1)).toBe('yours: leverage');
  expect(facts('secret', 'The Ledger')).toEqual(['leverage: ruin']);
});

test('a term is the author’s word when she writes it, and waits in the Deleted list when she removes it', async () => {
  const weave = { definition: 'To lie well.', variants: ['weaving'] };
  // The second save repeats the first and must add no entry, so three calls leave two. The third
  // sends only usage, and the definition and variants have to survive it. The variants appear in
  // the entry for the save but get no fact, unlike the two text fields.
  for (const change of [weave, weave, { usage: 'Among thieves.' }]) await saveLexiconTerm('weave', change);
  expect(getLexiconTerm('weave')).toMatchObject({ ...weave, usage: 'Among thieves.' });
  expect(savedBy('lexicon', 'weave')).toEqual(['yours: name,definition,variants,inCanon', 'yours: usage']);
  expect(facts('lexicon', 'weave')).toEqual(['definition: To lie well.', 'usage: Among thieves.']);
  await removeLexiconTerm('weave');
  expect(listDeletedRecords()).toMatchObject([{ kind: 'lexicon', name: 'weave' }]);
});
