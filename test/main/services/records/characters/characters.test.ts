import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { runInSeriesContext, switchDatabase } from '../../../../../src/main/db/database';
import { listFactsForSubject } from '../../../../../src/main/db/queries/facts/bibleFacts';
import { listRecordSaves } from '../../../../../src/main/db/queries/history/recordSaves';
import {
  getCharacterProfile,
  upsertCharacterProfile,
} from '../../../../../src/main/db/queries/records/characters/characterProfiles';
import { listDurableRelationshipsFor } from '../../../../../src/main/db/queries/records/characters/characterRelationships';
import type { GraphClient } from '../../../../../src/main/services/graph/GraphClient';
import { saveCharacterEdits } from '../../../../../src/main/services/records/characters/characterEdits';
import * as characters from '../../../../../src/main/services/records/characters/characterGraph';
import { openSeriesFileAndGraph } from '../../../graphs';

let folder: string;
let graph: GraphClient;

beforeEach(async () => {
  ({ folder, graph } = await openSeriesFileAndGraph());
});

test('a run that stays with its series changes nothing in the one that is open meanwhile', async () => {
  await characters.createCharacter(graph, { name: 'Mara', occupation: 'pilot', age: '29' });
  switchDatabase(join(folder, 'other.db'));
  await characters.createCharacter(graph, { name: 'Mara', occupation: 'queen' });
  await runInSeriesContext(join(folder, 'salt.db'), async () => {
    await characters.updateCharacter(graph, 'Mara', { age: '30' }, 'tool');
    await characters.createCharacter(graph, { name: 'Hobb' });
    expect(getCharacterProfile('Mara')).toMatchObject({ occupation: 'pilot', age: '30' });
  });
  expect(getCharacterProfile('Mara')).toMatchObject({ occupation: 'queen', age: '' });
  expect(await characters.getCharacters(graph)).toMatchObject([{ name: 'Mara', occupation: 'queen', age: '' }]);
});

test('the graph follows the rows through saves that overtake each other, ties and skills included', async () => {
  for (const name of ['Mara', 'Hobb']) await characters.createCharacter(graph, { name });
  await characters.addCharacterRelationship(graph, 'Hobb', 'Mara', 'KNOWS', 'human', { relation: 'her debtor' });
  await characters.addCharacterSkill(graph, 'Mara', 'knots', 'expert', 'human');
  await Promise.all([
    ...Array.from({ length: 20 }, (_, age) => characters.updateCharacter(graph, 'Mara', { age }, 'human')),
    characters.addCharacterRelationship(graph, 'Hobb', 'Mara', 'KNOWS', 'tool', { since: 'the flood' }),
    characters.updateCharacter(graph, 'Mara', { build: 'slight' }, 'human'),
  ]);
  expect(await characters.getCharacter(graph, 'Mara')).toMatchObject({ age: '19', build: 'slight' });
  expect(await characters.getCharacterRelationships(graph, 'Mara')).toEqual([
    { from: 'Hobb', to: 'Mara', type: 'KNOWS', relation: 'her debtor', since: 'the flood' },
  ]);
  expect(await characters.getCharacterSkills(graph, 'Mara')).toEqual([{ name: 'knots', level: 'expert' }]);
});

test('a save stands although the graph is gone', async () => {
  await graph.close();
  await characters.createCharacter(graph, { name: 'Mara' });
  await characters.updateCharacter(graph, 'Mara', { age: '29' }, 'human');
  expect(getCharacterProfile('Mara')).toMatchObject({ age: '29' });
});

test('a merge takes ties, skills and the author’s word along', async () => {
  for (const name of ['Mara', 'Captain Vance', 'Hobb']) await characters.createCharacter(graph, { name });
  const details = { relation: 'employer', since: 'spring' };
  await characters.addCharacterRelationship(graph, 'Captain Vance', 'Hobb', 'EMPLOYS', 'human', { since: 'spring' });
  await characters.addCharacterRelationship(graph, 'Captain Vance', 'Hobb', 'EMPLOYS', 'tool', details);
  await characters.addCharacterRelationship(graph, 'Mara', 'Captain Vance', 'KNOWS', 'human');
  await characters.addCharacterSkill(graph, 'Mara', 'knots', 'expert', 'human');
  await characters.addCharacterSkill(graph, 'Captain Vance', 'knots', 'poor', 'tool');
  expect(await characters.mergeCharacters(graph, 'Mara', 'Captain Vance')).toEqual({ rehomed: 1, collapsed: 1 });

  const tie = { from: 'Mara', to: 'Hobb', type: 'EMPLOYS', ...details };
  expect(listDurableRelationshipsFor('Mara')).toEqual([tie]);
  expect(await characters.getCharacterRelationships(graph, 'Mara')).toEqual([tie]);
  expect(await characters.getCharacterSkills(graph, 'Mara')).toEqual([{ name: 'knots', level: 'poor' }]);
  const facts = listFactsForSubject('relationship', 'Mara|Hobb|EMPLOYS');
  expect(facts).toMatchObject([{ field: 'since', assertedValue: 'spring', origin: 'authored' }]);
  expect(getCharacterProfile('Captain Vance')).toBeNull();
});

test('the editor saves everything or refuses before it writes', async () => {
  for (const name of ['Mara', 'Hobb']) upsertCharacterProfile({ name });
  const tied = (type: string) => ({ addTies: [{ from: 'Mara', to: 'Hobb', type, relation: 'rescued her' }] });
  const save = saveCharacterEdits(graph, 'Mara', { age: '29' }, tied('OWES'));
  await expect(save).rejects.toThrow(/^Cannot create relationship: "OWES" is not a known relationship type\.$/);
  await expect(saveCharacterEdits(graph, 'Nobody', { age: '29' })).rejects.toThrow('There is no character called');
  expect(getCharacterProfile('Mara')?.age).toBe('');

  await saveCharacterEdits(graph, 'Mara', { age: '29' }, tied('FRIEND_OF'));
  expect(listDurableRelationshipsFor('Mara')).toHaveLength(1);
  for (const name of ['Mara', 'Hobb']) expect(listRecordSaves('character', name)).not.toHaveLength(0);
});
