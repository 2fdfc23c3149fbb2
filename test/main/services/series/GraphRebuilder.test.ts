import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { closeDatabase, runInSeriesContext, switchDatabase } from '../../../../src/main/db/database';
import {
  deleteCharacterProfile,
  upsertCharacterProfile,
} from '../../../../src/main/db/queries/records/characters/characterProfiles';
import { upsertCharacterRelationship } from '../../../../src/main/db/queries/records/characters/characterRelationships';
import { upsertCharacterSkill } from '../../../../src/main/db/queries/records/characters/characterSkills';
import type { GraphClient } from '../../../../src/main/services/graph/GraphClient';
import * as characters from '../../../../src/main/services/records/characters/characterGraph';
import { graphStateAfterRebuild, rebuildGraphReplacingAll } from '../../../../src/main/services/series/GraphRebuilder';
import { openSeriesFileAndGraph } from '../../graphs';

let folder: string;
let graph: GraphClient;
const names = async () => (await characters.getCharacters(graph)).map(({ name }) => name);

beforeEach(async () => {
  ({ folder, graph } = await openSeriesFileAndGraph());
});

test('what the author does during a rebuild is in the graph after it', async () => {
  const crew = Array.from({ length: 600 }, (_, at) => `Sailor ${at}`);
  for (const name of [...crew, 'Mara']) upsertCharacterProfile({ name });
  for (const name of crew) {
    upsertCharacterRelationship(name, 'Mara', 'KNOWS');
    upsertCharacterSkill(name, 'knots', name);
  }
  const rebuild = rebuildGraphReplacingAll(graph);
  await characters.createCharacter(graph, { name: 'Hobb' });
  await characters.addCharacterRelationship(graph, 'Hobb', 'Mara', 'KNOWS', 'human');
  await characters.updateCharacter(graph, 'Mara', { age: '29' }, 'human');
  await characters.deleteCharacter(graph, 'Sailor 599');

  await rebuild;
  expect(await names()).toEqual([...crew.slice(0, 599), 'Hobb', 'Mara'].sort());
  expect(await characters.getCharacter(graph, 'Mara')).toMatchObject({ age: '29' });
  expect(await characters.getCharacterRelationships(graph, 'Mara')).toHaveLength(600);
  expect(await characters.getCharacterSkills(graph, 'Sailor 7')).toEqual([{ name: 'knots', level: 'Sailor 7' }]);
});

test('a rebuild gives way to that of the series opened after it', async () => {
  upsertCharacterProfile({ name: 'Mara' });
  const first = rebuildGraphReplacingAll(graph);
  switchDatabase(join(folder, 'other.db'));
  for (const name of ['Irene', 'Ivo']) upsertCharacterProfile({ name });
  const second = rebuildGraphReplacingAll(graph);
  expect(await first).toEqual(await second);
  expect(await names()).toEqual(['Irene', 'Ivo']);

  await runInSeriesContext(join(folder, 'salt.db'), async () => {
    deleteCharacterProfile('Mara');
    await rebuildGraphReplacingAll(graph);
  });
  expect(await names()).toEqual(['Irene', 'Ivo']);
  closeDatabase();
  await rebuildGraphReplacingAll(graph);
  expect(await names()).toEqual([]);
});

test('who asks the graph waits also for rebuilds that have yet to begin', async () => {
  upsertCharacterProfile({ name: 'Mara' });
  let begin = (): void => undefined;
  const moment = new Promise<void>((resolve) => {
    begin = resolve;
  });
  const rebuilds = [rebuildGraphReplacingAll(graph, moment), rebuildGraphReplacingAll(graph, moment)];
  const asked = graphStateAfterRebuild(graph).then(names);
  upsertCharacterProfile({ name: 'Hobb' });
  begin();
  expect(await asked).toEqual(['Hobb', 'Mara']);
  const [first, last] = await Promise.all(rebuilds);
  expect(first).toEqual(last);
});
