/*
 * Exercises the way back through a record's history: restoreSave returns a living record to an
 * earlier save, and bringBack returns a deleted one. Both depend on saves noted beforehand, so a
 * test first writes through savedWrite or a service that notes its own save, then picks a save id
 * by position, oldest first. States are compared in the form the history uses. Beyond plain
 * fields, the tests follow what hangs on a record: ties, pictures, chapter numbers, quotations,
 * and whether a value counts as the author's word.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { getRawDatabase } from '../../../../src/main/db/database';
import {
  listAuthoredFields,
  listFactsForSubject,
  setFactRatified,
  upsertFact,
} from '../../../../src/main/db/queries/facts/bibleFacts';
import { setSubjectsCanonicalByIds } from '../../../../src/main/db/queries/facts/subjectQueue';
import { countSupersededFor } from '../../../../src/main/db/queries/facts/supersededQueries';
import { listRecordSaves } from '../../../../src/main/db/queries/history/recordSaves';
import { fieldsOf } from '../../../../src/main/db/queries/history/savedChanges';
import { recordExists, savedRowOf } from '../../../../src/main/db/queries/history/savedForms';
import { deleteLexiconTerm } from '../../../../src/main/db/queries/records/lexicon';
import { upsertVariantLink } from '../../../../src/main/db/queries/records/variants/entityVariants';
import { addRelationshipType, removeRelationshipType } from '../../../../src/main/db/queries/records/vocabularies';
import { createBook } from '../../../../src/main/db/queries/sections/books';
import { createAuthoredSection, reorderSections } from '../../../../src/main/db/queries/sections/sections';
import { storeText } from '../../../../src/main/runs/kit/citedText';
import type { GraphClient } from '../../../../src/main/services/graph/GraphClient';
import { notedWrite } from '../../../../src/main/services/history/notedWrites';
import { deletedWrite, savedWrite } from '../../../../src/main/services/history/savedWrites';
import { stageImageFile } from '../../../../src/main/services/pictures/recordPictures';
import { deleteStoryArcRows, saveStoryArcEdits } from '../../../../src/main/services/records/arcGraph';
import { saveCharacterEdits } from '../../../../src/main/services/records/characters/characterEdits';
import {
  createCharacterRows,
  deleteCharacterRows,
  updateCharacterRows,
} from '../../../../src/main/services/records/characters/characters';
import { deleteDraftRows } from '../../../../src/main/services/records/draftGraph';
import { deleteLocationRows, saveLocationEdits } from '../../../../src/main/services/records/locationGraph';
import { deletePropRows } from '../../../../src/main/services/records/propGraph';
import {
  deleteReferenceRows,
  deleteRoleRows,
  writeReferenceByHandRows,
  writeRoleByHandRows,
} from '../../../../src/main/services/records/roleRefGraph';
import { createSecretRows } from '../../../../src/main/services/records/secretGraph';
import { updateSeriesBibleRows } from '../../../../src/main/services/records/seriesBibleGraph';
import { bringBack, previewBringBack } from '../../../../src/main/services/restore/bringBack';
import { RECREATE_WRITERS, RESTORE_WRITERS } from '../../../../src/main/services/restore/recordWriters';
import { restoreSave } from '../../../../src/main/services/restore/restore';
import { previewRestore } from '../../../../src/main/services/restore/restorePlan';
import type { HistoryKind } from '../../../../src/shared/types/facts/history';
import { emptySeriesForEachTest } from '../../emptySeries';
import { graphForAllTests } from '../../graphs';

const graph = graphForAllTests();
/**
 * Serves as the picture root: a picture is staged here, and the same folder has to be passed on to
 * the save, the preview and bringBack.
 */
const folder = mkdtempSync(join(tmpdir(), 'restore-'));
afterAll(() => rmSync(folder, { recursive: true }));
emptySeriesForEachTest();

/**
 * A record that does not exist is read as an empty object, so this gives a result instead of
 * throwing.
 */
const stateOf = (kind: HistoryKind, ref: string) => fieldsOf(savedRowOf(kind, ref) ?? {});
const saveIds = (kind: HistoryKind, ref: string) => listRecordSaves(kind, ref).map(({ id }) => id);

type Remove = (client: GraphClient, ref: string) => void;
/**
 * In several rows the second form empties what the first one filled, such as aliases, and the
 * character's second form adds pronouns that the first lacks. Going back therefore has to refill
 * some fields and clear others. A kind without remove, here the secret and the series bible, is
 * tested for restoring only.
 */
const kinds: { kind: HistoryKind; ref?: string; first: object; second: object; remove?: Remove }[] = [
  {
    kind: 'character',
    first: { age: '40', aliases: ['The pilot'] },
    second: { age: '', aliases: [], pronouns: 'SHE_HER' },
    remove: deleteCharacterRows,
  },
  {
    kind: 'location',
    first: { mood: 'calm', subLocations: [{ name: 'Quay', description: 'Wet.' }] },
    second: { mood: 'tense', subLocations: [] },
    remove: deleteLocationRows,
  },
  {
    kind: 'prop',
    first: { owner: 'Mara', tags: ['key'] },
    second: { owner: '', tags: ['lost'] },
    remove: deletePropRows,
  },
  {
    kind: 'story_arc',
    first: { setup: 'A letter.', escalationPoints: [{ description: 'The alarm', episodeNumber: 4 }] },
    second: { setup: 'A call.', escalationPoints: [] },
    remove: deleteStoryArcRows,
  },
  { kind: 'secret', first: { keeper: 'Mara', knownBy: ['Mara'] }, second: { keeper: 'Tobin', knownBy: [] } },
  {
    kind: 'series_bible',
    ref: 'singleton',
    first: { title: 'Salt', secondaryThemes: ['debt'] },
    second: { title: 'Salt Road', secondaryThemes: [] },
  },
  { kind: 'role', first: { content: 'The rival.' }, second: { content: 'The friend.' }, remove: deleteRoleRows },
  { kind: 'reference', first: { content: 'Tides.' }, second: { content: 'Winds.' }, remove: deleteReferenceRows },
  {
    kind: 'draft',
    first: { episodeNumber: 3, version: 1, stage: 'rough', content: 'One.' },
    second: { episodeNumber: 4, version: 2, stage: 'final', content: 'Two.' },
    remove: deleteDraftRows,
  },
  {
    kind: 'lexicon',
    first: { definition: 'A tide.', variants: ['tyde'] },
    second: { definition: 'A debt.', variants: [] },
    remove: (_client, name) => deleteLexiconTerm(name),
  },
];

test.each(kinds)('a $kind goes back to any save, and returns from its delete as it was', async (row) => {
  const { kind, ref = 'The record', first, second, remove } = row;
  // The data is copied, so nothing a writer does to its top level can reach the shared table
  // above.
  const planned = (data: object) => ({ data: { ...data }, edits: {} });
  await savedWrite(kind, ref, () => {
    if (kind === 'secret') createSecretRows(graph, { ...first, name: ref });
    else if (kind === 'series_bible') updateSeriesBibleRows(graph, first, 'human');
    else RECREATE_WRITERS[kind]?.(graph, ref, planned(first));
  });
  const firstState = stateOf(kind, ref);
  // This writer is called without savedWrite and a second save still appears below, so it notes
  // its own. The creation above is different and has to be wrapped.
  await RESTORE_WRITERS[kind](graph, ref, planned(second));
  const secondState = stateOf(kind, ref);
  expect(secondState).not.toEqual(firstState);

  // The ids are taken before anything is restored. The first is the creation and the second the
  // edit, and the test goes back to one and then forward to the other.
  const [firstSave = '', secondSave = ''] = saveIds(kind, ref);
  await restoreSave(graph, kind, ref, firstSave);
  expect(stateOf(kind, ref)).toEqual(firstState);
  await restoreSave(graph, kind, ref, secondSave);
  expect(stateOf(kind, ref)).toEqual(secondState);

  if (!remove) return;
  await deletedWrite(kind, ref, () => remove(graph, ref));
  expect(recordExists(kind, ref)).toBe(false);
  expect(await bringBack(graph, kind, ref)).toBe(ref);
  expect(stateOf(kind, ref)).toEqual(secondState);
});

test.each([
  ['role', writeRoleByHandRows],
  ['reference', writeReferenceByHandRows],
] as const)('what the author says of a %s goes back with it', async (kind, write) => {
  // The content of these kinds is also held as a fact. Restoring the row alone would leave
  // "Second." standing as the author's word, so the fact has to follow.
  for (const content of ['First.', 'Second.']) await savedWrite(kind, 'Tides', () => write(graph, 'Tides', content));
  await restoreSave(graph, kind, 'Tides', saveIds(kind, 'Tides')[0] ?? '');
  expect(listFactsForSubject(kind, 'Tides')).toMatchObject([{ field: 'content', assertedValue: 'First.' }]);
});

test('what an earlier save says of a chapter stays with that chapter, wherever it stands by now', async () => {
  const { id } = createBook({ number: 1, title: 'Salt' });
  const [ford = '', mill = '', storm = ''] = ['Ford', 'Mill', 'Storm'].map(
    (title) => createAuthoredSection(id, title).id,
  );
  const save = (kind: HistoryKind, chapter: number, text: string) => {
    const points = { setup: text, escalationPoints: [{ description: 'The alarm', episodeNumber: chapter }] };
    const data = kind === 'draft' ? { episodeNumber: chapter, content: text } : points;
    // The first call for a kind has no record to write to and must create one inside savedWrite.
    // Later calls find it and go through the restore writer.
    if (recordExists(kind, 'The flood')) return RESTORE_WRITERS[kind](graph, 'The flood', { data, edits: {} });
    return savedWrite(kind, 'The flood', () => RECREATE_WRITERS[kind]?.(graph, 'The flood', { data, edits: {} }));
  };
  for (const kind of ['story_arc', 'draft'] as const) {
    // A chapter number is only a position, so a save must remember which chapter it meant. Here 2
    // is Mill. Mill then moves to 3, where the second save is written, and at last to 1. Restoring
    // the first save must give 1, the place of Mill now, and not the 2 that was typed.
    reorderSections(id, [ford, mill, storm]);
    const numberNow = (): unknown => {
      // A draft has its chapter number as a field of its own, while an arc keeps its points as
      // JSON text, from which the first point's number is read.
      const { chapterNumber, escalationPoints } = stateOf(kind, 'The flood');
      return chapterNumber ?? JSON.parse(String(escalationPoints))[0].episodeNumber;
    };
    await save(kind, 2, 'First.');
    const [first = ''] = saveIds(kind, 'The flood');
    reorderSections(id, [ford, storm, mill]);
    await save(kind, 3, 'Second.');
    reorderSections(id, [mill, ford, storm]);
    await restoreSave(graph, kind, 'The flood', first);
    expect([kind, numberNow()]).toEqual([kind, 1]);
    // By now 2 is Ford, so the record points to another chapter altogether. Restoring must still
    // lead back to Mill at 1.
    await save(kind, 2, 'Elsewhere.');
    await restoreSave(graph, kind, 'The flood', first);
    expect([kind, numberNow()]).toEqual([kind, 1]);
  }
});

test('a character returns with its skills, ties, pictures, variants and place in canon', async () => {
  const source = join(folder, 'sketch.png');
  await sharp({ create: { width: 2, height: 2, channels: 3, background: 'red' } })
    .png()
    .toFile(source);
  const { fileName } = await stageImageFile(folder, source);
  for (const name of ['Odile', 'Pell', 'Odile (older)']) {
    await savedWrite('character', name, () => createCharacterRows(graph, { name }));
  }
  // One save carries text, a skill, a tie and a picture, so the delete has something of each sort
  // to lose. The picture has to be staged first, since the edit refers to it only by file name.
  await saveCharacterEdits(
    graph,
    'Odile',
    { occupation: 'a pilot' },
    {
      addSkills: [{ name: 'Navigation', level: 'expert' }],
      addTies: [{ from: 'Odile', to: 'Pell', type: 'KNOWS', history: 'One winter.' }],
    },
    'yours',
    { edits: { items: [{ fileName, caption: 'At sea', sourceNote: '' }] }, root: folder },
  );
  upsertVariantLink('character', 'Odile', 'Odile (older)', 'human');
  // Taking Odile out of canon makes her place there differ from that of a fresh record, which is
  // why inCanon is among the changes the preview lists.
  await notedWrite('canon', () => setSubjectsCanonicalByIds(['character|Odile'], false, 'human'));
  const before = stateOf('character', 'Odile');

  await deletedWrite('character', 'Odile', () => deleteCharacterRows(graph, 'Odile'));
  // A tie is seen from both ends, so deleting Odile empties Pell's list as well. When she is
  // brought back, Pell gets a save of his own for the returning tie.
  expect(stateOf('character', 'Pell').relationships).toEqual([]);
  // Whatever the preview holds besides changes and notRestored is compared as a whole, so a
  // skipped tie or picture, or another name to come back under, would fail the test.
  const { changes, notRestored, ...rest } = previewBringBack('character', 'Odile', folder);
  expect(changes.map(({ field }) => field)).toEqual(['occupation', 'skills', 'relationships', 'images', 'inCanon']);
  expect(notRestored).toEqual([]);
  expect(rest).toEqual({ skippedTies: [], skippedPictures: [], savedAs: null, comesBackAs: 'Odile' });
  await bringBack(graph, 'character', 'Odile', folder);
  expect(stateOf('character', 'Odile')).toEqual(before);
  expect(listRecordSaves('character', 'Pell').at(-1)).toMatchObject({ changedFields: ['relationships'] });
});

test('what is quoted for a tie outlives a restore and a delete', async () => {
  const tie = { from: 'Ann', to: 'Ben', type: 'KNOWS', since: 'spring' };
  for (const name of ['Ann', 'Ben']) await savedWrite('character', name, () => createCharacterRows(graph, { name }));
  await saveCharacterEdits(graph, 'Ann', {}, { addTies: [{ ...tie, dynamic: 'wary' }] });
  const text = storeText('Spring', 'They met in spring.', 'spring');
  // Facts about a tie hang on a key made of both names and the type, not on either character. The
  // quotation is attached to since alone.
  upsertFact({
    subjectKind: 'relationship',
    subjectRef: 'Ann|Ben|KNOWS',
    field: 'since',
    assertedValue: 'spring',
    origin: 'revealed',
    confidence: 'high',
    evidence: [text.cite('in spring')],
  });
  // This save leaves since out and changes dynamic to fond. Of Ann's saves, 0 is her creation and
  // 1 the wary tie, so restoring 1 must bring back both values, and with since its quotation. The
  // delete and the return that follow must not lose it either.
  await saveCharacterEdits(graph, 'Ann', {}, { addTies: [{ from: 'Ann', to: 'Ben', type: 'KNOWS', dynamic: 'fond' }] });
  await restoreSave(graph, 'character', 'Ann', saveIds('character', 'Ann')[1] ?? '');
  await deletedWrite('character', 'Ann', () => deleteCharacterRows(graph, 'Ann'));
  await bringBack(graph, 'character', 'Ann');
  expect(stateOf('character', 'Ann')).toMatchObject({ relationships: [{ ...tie, dynamic: 'wary' }] });
  expect(listFactsForSubject('relationship', 'Ann|Ben|KNOWS')).toMatchObject([
    { field: 'dynamic', assertedValue: 'wary' },
    { field: 'since', evidence: [{ quote: 'in spring' }] },
  ]);
});

test('a value that is restored has its quotations and its confirmation again', async () => {
  const first = { age: '40', build: 'tall', fatalFlaw: 'lies', moralCode: 'kind', occupation: 'pilot' };
  // All five values are joined into one stored passage, "40,tall,lies,kind,pilot", so that each of
  // them can be cited from it word for word.
  const text = storeText('Port', Object.values(first).join(), 'port');
  await savedWrite('character', 'Mara', () => createCharacterRows(graph, { name: 'Mara', ...first }));
  const said = { subjectKind: 'character', subjectRef: 'Mara', confidence: 'medium' } as const;
  // Only moralCode starts as the author's own word; the others are revealed by the text. The
  // destructuring picks the first fact, age, which is then the only revealed one to be confirmed.
  const [age] = Object.entries(first).map(([field, value]) => {
    const origin = field === 'moralCode' ? 'authored' : 'revealed';
    return upsertFact({ ...said, origin, field, assertedValue: value, evidence: [text.cite(value)] });
  });
  setFactRatified(age?.id ?? '', true, 'human');
  const proofs = () =>
    listFactsForSubject('character', 'Mara').map(({ field, origin, ratified, evidence }) => {
      return [field, origin, ratified, evidence.map(({ quote }) => quote)];
    });
  const second = { occupation: 'smuggler', age: '41', build: 'short', fatalFlaw: 'pride', moralCode: 'hard' };
  await saveCharacterEdits(graph, 'Mara', second);
  // Writing over a value by hand makes each fact authored and takes away its quotations. The keys
  // of the first form are in alphabetical order, which is also the order in which the facts are
  // listed.
  expect(proofs()).toEqual(Object.keys(first).map((field) => [field, 'authored', true, []]));
  // The passage proved to be one that a tool was merely reading.
  getRawDatabase().exec("UPDATE superseded_record_evidence SET locator = 'context' WHERE quote = 'tall'");
  // This one she holds against a later reading, which must not write over it again.
  getRawDatabase().exec("UPDATE superseded_records SET superseded_by = 'tool' WHERE field = 'fatalFlaw'");
  await restoreSave(graph, 'character', 'Mara', saveIds('character', 'Mara')[0] ?? '');
  // Age regains its quotation and its confirmation, and occupation its quotation without one,
  // since it was never confirmed. The quotation for build now counts as mere context, so nothing
  // supports it as revealed and it returns as authored. The flaw keeps its quotation but becomes
  // authored, which protects it from another reading. The moral code was authored from the start.
  expect(proofs()).toEqual([
    ['age', 'revealed', true, ['40']],
    ['build', 'authored', true, []],
    ['fatalFlaw', 'authored', true, ['lies']],
    ['moralCode', 'authored', true, ['kind']],
    ['occupation', 'revealed', false, ['pilot']],
  ]);
});

test('a field goes back to nothing as open to readings as it was, unless somebody else has filled it since', async () => {
  await savedWrite('character', 'Mara', () => createCharacterRows(graph, { name: 'Mara' }));
  await saveCharacterEdits(graph, 'Mara', { build: 'tall' });
  await saveCharacterEdits(graph, 'Mara', { build: '' });
  await saveCharacterEdits(graph, 'Mara', { age: '40', build: 'short' });
  // The write is noted with tool as its source. That makes occupation a field somebody other than
  // the author has filled since the save that is restored below.
  await savedWrite('character', 'Mara', () => updateCharacterRows(graph, 'Mara', { occupation: 'pilot' }, 'tool'), {
    source: 'tool',
  });
  await saveCharacterEdits(graph, 'Mara', { occupation: 'smuggler' });
  // Counting from 0, save 2 is the one in which build was cleared again. All three fields become
  // empty, but not in the same way. Age had never been filled by then and is open again. Build was
  // emptied by the author, so the blank is hers. Occupation was open too, but a tool has filled it
  // since, and the blank must be held as authored or it could be filled again.
  await restoreSave(graph, 'character', 'Mara', saveIds('character', 'Mara')[2] ?? '');
  expect(stateOf('character', 'Mara')).toMatchObject({ age: '', build: '', occupation: '' });
  expect(listAuthoredFields('character', 'Mara').map(({ field }) => field)).toEqual(['build', 'occupation']);
});

test('a tie whose type is gone stays where it stands, and is named where it would have to be made anew', async () => {
  const tie = { from: 'Ann', to: 'Ben', type: 'PEN_FRIEND' };
  for (const name of ['Ann', 'Ben']) await savedWrite('character', name, () => createCharacterRows(graph, { name }));
  // The label is turned into the key PEN_FRIEND, which is what ties and the removal further down
  // refer to.
  addRelationshipType('Pen friend');
  await saveCharacterEdits(graph, 'Ann', { age: '30' }, { addTies: [tie] });
  await saveCharacterEdits(graph, 'Ann', { age: '31' });
  removeRelationshipType('PEN_FRIEND');
  const withTie = saveIds('character', 'Ann')[1] ?? '';

  // The tie still stands although its type has been removed, so restoring the age must leave it
  // alone rather than try to write it again.
  await restoreSave(graph, 'character', 'Ann', withTie);
  expect(stateOf('character', 'Ann')).toMatchObject({ age: '30', relationships: [tie] });
  // Once the tie is gone, the same save would have to make it anew, and that needs the type. The
  // age is already 30, so the preview has no changes left and only names the tie it must skip,
  // with the reason.
  await saveCharacterEdits(graph, 'Ann', {}, { removeTies: [tie] });
  expect(previewRestore('character', 'Ann', withTie)).toMatchObject({
    changes: [],
    skippedTies: [{ tie: 'Ann pen friend Ben', reason: '"PEN_FRIEND" is no longer a relationship type.' }],
  });
});

test('a tie that an upgrade gave another type stays when an older save is restored', async () => {
  for (const name of ['Ann', 'Ben']) await savedWrite('character', name, () => createCharacterRows(graph, { name }));
  await saveCharacterEdits(graph, 'Ann', { age: '30' }, { addTies: [{ from: 'Ann', to: 'Ben', type: 'RELATIVE_OF' }] });
  await saveCharacterEdits(graph, 'Ann', { age: '31' });
  // Rewriting the snapshots makes the saves name a type that differs from the living tie between
  // the same two people. The restore has to recognise it as that tie: Ann must end with the one
  // RELATIVE_OF tie, neither replaced nor joined by a second.
  getRawDatabase().exec("UPDATE record_saves SET snapshot = replace(snapshot, 'RELATIVE_OF', 'FAMILY_OF')");
  await restoreSave(graph, 'character', 'Ann', saveIds('character', 'Ann')[1] ?? '');
  expect(stateOf('character', 'Ann')).toMatchObject({ age: '30', relationships: [{ to: 'Ben', type: 'RELATIVE_OF' }] });
});

/**
 * The entries are awkward on purpose of the lists below: two places there are called Cell and
 * differ only in description, and the later episode comes before the earlier one, then once more.
 * Neither the name nor the episode number can serve as a unique key or give the order.
 */
const [cell, attic] = [
  { name: 'Cell', description: 'North.' },
  { name: 'Attic', description: '' },
];
const [late, early] = [
  { description: 'The fall', episodeNumber: 9 },
  { description: 'The alarm', episodeNumber: 4 },
];

test.each([
  {
    kind: 'location',
    field: 'subLocations',
    list: [cell, attic, { ...cell, description: 'South.' }],
    save: saveLocationEdits,
  },
  { kind: 'story_arc', field: 'escalationPoints', list: [late, early, late], save: saveStoryArcEdits },
] as const)('a whole form leaves the $field alone, and a restore writes them as they were', async (row) => {
  const { kind, field, list, save } = row;
  await savedWrite(kind, 'Keep', () => RECREATE_WRITERS[kind]?.(graph, 'Keep', { data: { [field]: list }, edits: {} }));
  const made = stateOf(kind, 'Keep');
  // The form sends the same entries with the first two swapped. That is no change, so the stored
  // order must stay and nothing may be recorded as superseded.
  await save(graph, 'Keep', { [field]: [list[1], list[0], list[2]] });
  expect([stateOf(kind, 'Keep'), countSupersededFor(kind, 'Keep')]).toEqual([made, 0]);

  // Emptying the list is a real change. The restore then has to write all the entries anew, in the
  // order they had at creation and with the repeated ones kept apart.
  await save(graph, 'Keep', { [field]: [] });
  await restoreSave(graph, kind, 'Keep', saveIds(kind, 'Keep')[0] ?? '');
  expect(stateOf(kind, 'Keep')).toEqual(made);
});
