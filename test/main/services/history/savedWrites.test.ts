/*
 * Checks the History kept of records: which entry a write leaves, to whom it is credited and under
 * which name it is found. The wrappers savedWrite, deletedWrite, notedWrite and promotedWrite run
 * a database change and note it, while the query functions called directly change a record without
 * an entry. Such unnoted changes come to light at the next wrapped write. Most results are read
 * through told(), which shortens each entry to a line, the oldest first.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { listRecordSaves, moveRecordSaves } from '../../../../src/main/db/queries/history/recordSaves';
import * as characters from '../../../../src/main/db/queries/records/characters/characterProfiles';
import { upsertCharacterRelationship } from '../../../../src/main/db/queries/records/characters/characterRelationships';
import { upsertCharacterSkill } from '../../../../src/main/db/queries/records/characters/characterSkills';
import { renameStoryArcRow, updateStoryArc, upsertStoryArc } from '../../../../src/main/db/queries/records/storyArcs';
import { notedWrite, promotedWrite } from '../../../../src/main/services/history/notedWrites';
import { listDeletedRecords } from '../../../../src/main/services/history/readHistory';
import { deletedManyWrite, deletedWrite, savedWrite } from '../../../../src/main/services/history/savedWrites';
import type { HistoryKind } from '../../../../src/shared/types/facts/history';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

/** A History as "source or act [changed fields]", without the fields that every new record has. */
const told = (kind: HistoryKind, ref: string): string[] =>
  listRecordSaves(kind, ref).map(({ source, act, changedFields }) => {
    // Left in, these two fields would show up in the first entry of each new record and hide what
    // the test is about.
    const changed = changedFields.filter((field) => field !== 'name' && field !== 'inCanon');
    return `${act ?? source} [${changed.join()}]`;
  });

const make = (name: string, age = '') =>
  savedWrite('character', name, () => characters.upsertCharacterProfile({ name, age }));
const edit = (name: string, given: { age?: string; build?: string }) =>
  savedWrite('character', name, () => characters.updateCharacterProfile(name, given));
const remove = (name: string) => deletedWrite('character', name, () => characters.deleteCharacterProfile(name));
/**
 * The date is taken in UTC, as the names of deleted records are expected to carry it.
 */
const today = () => new Date().toISOString().slice(0, 10);

test('a save keeps the state it began from when no entry holds it, and a save of nothing leaves none', async () => {
  // Written directly, so no entry holds this state when the first edit comes.
  characters.upsertCharacterProfile({ name: 'Mara', age: '40' });
  await edit('Mara', { build: 'tall' });
  await edit('Mara', { build: 'tall' });
  // This change bypasses the History too. The next save notices that the record no longer matches
  // the last entry and notes the difference first, as "tool".
  characters.updateCharacterProfile('Mara', { age: '41' });
  await edit('Mara', { build: 'lean' });
  // Three edits and one direct change give four entries: the state found, the first build, the age
  // changed in between, and the second build. The repeated "tall" leaves none.
  expect(told('character', 'Mara')).toEqual(['imported [age]', 'yours [build]', 'tool [age]', 'yours [build]']);
});

test('a name used again begins a new History, and each deleted one waits under a name of its own', async () => {
  // Making "Wren" again moves the deleted one's History aside, so its name is free for the new
  // record. The third is moved by the make after the loop, which is why three are listed.
  for (const age of ['1', '2', '3']) {
    await make('Wren', age);
    await remove('Wren');
  }
  await make('Wren', '4');
  expect(told('character', 'Wren')).toEqual(['yours [age]']);
  expect(listDeletedRecords().map(({ ref }) => ref)).toEqual([
    `Wren (deleted ${today()}) 3`,
    `Wren (deleted ${today()}) 2`,
    `Wren (deleted ${today()})`,
  ]);
});

test('a save that leaves no record gives a deleted one its name back', async () => {
  await make('Wren');
  await remove('Wren');
  // No record has this name any more, so the edit changes nothing. It must not leave the deleted
  // History moved aside, and neither must the act below that throws.
  await edit('Wren', { age: '9' });
  const refuse = (): void => {
    throw new Error('Refused.');
  };
  await expect(savedWrite('character', 'Wren', refuse)).rejects.toThrow('Refused.');
  expect(listDeletedRecords()).toMatchObject([{ ref: 'Wren', nameTakenNow: false }]);
});

test('a rename is saved under the new name, and a refused one leaves both records alone', async () => {
  for (const name of ['The debt', 'The heir']) {
    await savedWrite('story_arc', name, () => upsertStoryArc({ name, summary: name }));
  }
  const rename = (from: string, to: string, isRefused: boolean) =>
    savedWrite(
      'story_arc',
      from,
      () => {
        // A refused rename returns without a change. The target already has a record of its own,
        // and neither History may gain an entry from it.
        if (isRefused) return;
        renameStoryArcRow(from, to);
        // The earlier entries move inside the same act, so the rename is added after them under
        // the new name. It reads "yours []" because told() leaves out the name.
        moveRecordSaves('story_arc', from, to);
      },
      { refAfter: to },
    );
  await rename('The debt', 'The heir', true);
  await rename('The debt', 'The loan', false);
  await savedWrite('story_arc', 'The heir', () => updateStoryArc('The heir', { setup: 'A letter.' }));
  expect(told('story_arc', 'The loan')).toEqual(['yours [summary]', 'yours []']);
  expect(told('story_arc', 'The heir')).toEqual(['yours [summary]', 'yours [setup]']);
});

test('deleting two friends notes each with what it had, and their third friend once', async () => {
  for (const name of ['Ann', 'Ben', 'Cleo']) await make(name);
  // The act writes ties for all three, but only Ann is named as the record being saved. The others
  // are given in alsoRefs so that their changes are noted too.
  await savedWrite(
    'character',
    'Ann',
    () => {
      upsertCharacterSkill('Ann', 'Sailing', 'expert');
      upsertCharacterRelationship('Ann', 'Cleo', 'KNOWS');
      upsertCharacterRelationship('Cleo', 'Ben', 'KNOWS');
    },
    { alsoRefs: ['Ben', 'Cleo'] },
  );
  await deletedManyWrite(
    [
      { kind: 'character', ref: 'Ann' },
      { kind: 'character', ref: 'Ben' },
    ],
    () => ['Ann', 'Ben'].map(characters.deleteCharacterProfile),
  );
  // Both deletions take a tie from Cleo, yet she gets a single entry for them, after the one for
  // her making and the one for the ties.
  expect(told('character', 'Cleo')).toEqual(['yours []', 'yours [relationships]', 'yours [relationships]']);
  expect(listRecordSaves('character', 'Cleo').at(-1)?.snapshot.relationships).toEqual([]);
  // The last entry of a deleted record holds it as it was before, with the skill and the tie that
  // went with it.
  expect(listRecordSaves('character', 'Ann').at(-1)).toMatchObject({
    act: 'deleted',
    snapshot: {
      skills: [{ name: 'Sailing', level: 'expert' }],
      relationships: [{ from: 'Ann', to: 'Cleo', type: 'KNOWS' }],
    },
  });
});

test('what the author saves, makes or deletes during a promotion is not credited to it', async () => {
  for (const name of ['Edited', 'Doomed', 'Touched']) await make(name, '30');
  // The promotion is not awaited here. Its 20 ms pause leaves room for the author's own saves
  // below, which then fall between its start and its writes.
  const act = promotedWrite(async () => {
    await wait(20);
    characters.updateCharacterProfile('Touched', { age: '31' });
    characters.updateCharacterProfile('Edited', { build: 'lean' });
  });
  await edit('Edited', { age: '50' });
  await make('New', '5');
  await remove('Doomed');
  await act;
  // Of the two changes to "Edited", the age is credited to the author and the build to the
  // promotion. "New" and "Doomed" changed during the promotion as well, but it adds nothing to
  // them.
  expect(told('character', 'Edited')).toEqual(['yours [age]', 'yours [age]', 'imported [build]']);
  expect(told('character', 'New')).toEqual(['yours [age]']);
  expect(told('character', 'Doomed')).toEqual(['yours [age]', 'deleted []']);
  expect(told('character', 'Touched')).toEqual(['yours [age]', 'imported [age]']);
});

test('a merge that carries a History along notes it where that History ends; a disowned record ends as deleted', async () => {
  for (const name of ['Kept', 'Lost', 'Disowned']) await make(name, '30');
  // The merged record is deleted and its entries move to the one that is kept, so "Kept" has two
  // "yours [age]" entries, one from each. The merge is noted after both, with no changed field.
  await notedWrite('merge', () => {
    characters.deleteCharacterProfile('Lost');
    moveRecordSaves('character', 'Lost', 'Kept');
  });
  await notedWrite('disown', () => characters.deleteCharacterProfile('Disowned'));
  expect(told('character', 'Lost')).toEqual([]);
  await edit('Kept', { build: 'tall' });
  expect(told('character', 'Kept')).toEqual(['yours [age]', 'yours [age]', 'merge []', 'yours [build]']);
  expect(told('character', 'Disowned')).toEqual(['yours [age]', 'deleted []']);
});

test('a promotion without a known text still keeps how a record was before it', async () => {
  // Written directly, so the promotion finds a state that no entry holds and has to note it before
  // its own change.
  characters.upsertCharacterProfile({ name: 'Typed', age: '7' });
  await promotedWrite((report) => {
    // The id "gone" belongs to no document, so both entries say "unknown" as to who wrote them.
    report('gone', 'character', 'Typed');
    characters.updateCharacterProfile('Typed', { build: 'tall' });
  });
  expect(told('character', 'Typed')).toEqual(['imported [age]', 'imported [build]']);
  expect(listRecordSaves('character', 'Typed')).toMatchObject([
    { who: 'unknown', method: 'imported' },
    { who: 'unknown', method: 'imported' },
  ]);
});

test('an act that waits is refused, and leaves nothing', async () => {
  // @ts-expect-error What it wrote after a wait would land outside its transaction.
  const act = savedWrite('character', 'Wren', async () => characters.upsertCharacterProfile({ name: 'Wren' }));
  await expect(act).rejects.toThrow('promise');
  // An async function runs at once up to its first await, so calling it already writes the
  // profile. The empty list shows that this write did not stay.
  expect(characters.listCharacterNames()).toEqual([]);
});
