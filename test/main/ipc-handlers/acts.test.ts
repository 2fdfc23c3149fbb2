/*
 * Sends acts through the handlers' channels and checks that the database and the graph still agree
 * when one of them fails, lags or misses a write. The hook before each test builds one small story
 * through those same channels, so the tests start with records that already have a history. The
 * first group makes the database refuse the history row and compares all tables before and after.
 * The later tests hold back or reject the graph's writes, or store numbers too large for it, and
 * then read the records back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { finishSaves } from '../../../src/main/ipc-handlers/frame';
import { getStoryArcs } from '../../../src/main/services/records/arcGraph';
import { getCharacters } from '../../../src/main/services/records/characters/characters';
import { getDrafts } from '../../../src/main/services/records/draftGraph';
import { rebuildGraphReplacingAll } from '../../../src/main/services/series/GraphRebuilder';
import { rebuildAfterMissedWrites } from '../../../src/main/services/series/rebuildAfterMissedWrites';
import { askFirstSeries as ask, openHandlerContext } from './handlerContext';

let context: Awaited<ReturnType<typeof openHandlerContext>>;
// Leaves Hobb and Mara alive, Wren deleted and one arc. Wren's tie has to come before the
// deletion, and the deletion gives the cases below a name to create again or bring back. Mara's
// update gives her a past to restore from.
beforeEach(async () => {
  context = await openHandlerContext();
  await ask('series:create', { name: 'The Salt Road' });
  for (const name of ['Hobb', 'Mara', 'Wren']) await ask('writing:createCharacter', { name, age: '29' });
  await ask('writing:addCharacterRelationship', 'Wren', 'Hobb', 'KNOWS', { since: 'spring' });
  await ask('writing:deleteCharacter', 'Wren');
  await ask('writing:updateCharacter', 'Mara', { age: '30' });
  await ask('writing:createStoryArc', { name: 'Heist', summary: 'A crown.' });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await context.close();
});

/**
 * Takes the table names from the schema, so a new table is compared without a change here. The
 * filter on type leaves out views and virtual tables.
 */
function everyRow(): unknown[] {
  const raw = getRawDatabase();
  const tables = raw.prepare("SELECT name FROM pragma_table_list WHERE type = 'table'").pluck().all();
  return tables.map((table) => raw.prepare(`SELECT * FROM "${table}"`).all());
}

const mara = { kind: 'character', ref: 'Mara' } as const;
const lists = {
  addSkills: [{ name: 'knots', level: 'expert' }],
  addTies: [{ from: 'Mara', to: 'Hobb', type: 'KNOWS', since: 'autumn' }],
};

async function restoreFirstSave(): Promise<unknown> {
  const { entries } = await ask('history:listFor', mara);
  return ask('history:restore', { ...mara, saveId: entries[0]?.id ?? '' });
}

test.each<[string, () => Promise<unknown>]>([
  ['a save', () => ask('writing:updateCharacter', 'Mara', { age: '31' }, lists)],
  ['a create over a deleted name', () => ask('writing:createCharacter', { name: 'Wren', role: 'spy' })],
  ['a delete', () => ask('writing:deleteCharacter', 'Mara')],
  ['a restore', restoreFirstSave],
  ['a bring back', () => ask('history:bringBack', { kind: 'character', ref: 'Wren' })],
  ['a variant', () => ask('writing:createCharacterVariant', 'Mara', 'older', { copyFields: true })],
  ['a term', () => ask('lexicon:save', 'weave', { definition: 'To lie well.' })],
  ['a tie', () => ask('writing:addCharacterRelationship', 'Mara', 'Hobb', 'KNOWS')],
  ['a rename', () => ask('writing:renameStoryArc', 'Heist', 'Job')],
  [
    'a canon move',
    () => ask('bible:setSubjectsCanonicalBulk', { ids: ['character|Mara'], inCanon: false, actor: 'human' }),
  ],
])('%s whose History fails leaves every row as it was, and the graph too', async (_what, act) => {
  // ABORT undoes just the failing insert and leaves an open transaction open, so unchanged rows
  // show that the act itself rolled back what it had written before. The trigger comes before the
  // first reading, which leaves the act alone between the two.
  getRawDatabase().exec(`CREATE TRIGGER full BEFORE INSERT ON record_saves BEGIN SELECT RAISE(ABORT, 'No room.'); END`);
  const before = everyRow();
  const written = [vi.spyOn(context.graphClient, 'writeRows'), vi.spyOn(context.graphClient, 'writeTransaction')];
  // Finding the trigger's message in the cause proves that the act got as far as its history row
  // and did not fail earlier for another reason.
  await expect(act()).rejects.toMatchObject({ cause: { message: 'No room.' } });
  expect(everyRow()).toEqual(before);
  for (const spy of written) expect(spy).not.toHaveBeenCalled();
});

test('a save that waits for the graph holds up no other, and closing waits for it', async () => {
  let release = (): void => {};
  // Only the first transaction is held; later ones reach the real method. The promise runs its
  // callback at once, so release is already the real one when it is called below.
  vi.spyOn(context.graphClient, 'writeTransaction').mockReturnValueOnce(new Promise((resolve) => (release = resolve)));
  const slow = ask('writing:deleteCharacter', 'Hobb');
  const closed = vi.fn();
  const closing = finishSaves().then(closed);
  await ask('writing:updateCharacter', 'Mara', { age: '31' });
  // Hobb is gone from the list although the graph write of his deletion is still held.
  expect(await ask('writing:getCharacters')).toMatchObject([{ name: 'Mara', age: '31' }]);
  expect(closed).not.toHaveBeenCalled();
  release();
  await Promise.all([slow, closing]);
});

test('writes that the graph missed are made up for by one rebuild', async () => {
  const { graphClient } = context;
  rebuildAfterMissedWrites(graphClient);
  const renew = vi.spyOn(graphClient, 'renew');
  // Both updates still resolve while the graph rejects their rows, so a graph failure does not
  // fail the save. The spy is lifted before the poll, and the poll is needed because nothing here
  // awaits the rebuild.
  const failing = vi.spyOn(graphClient, 'writeRows').mockRejectedValue(new Error('Out of memory.'));
  await Promise.all(['Hobb', 'Mara'].map((name) => ask('writing:updateCharacter', name, { age: '50' })));
  failing.mockRestore();
  await expect
    .poll(() => getCharacters(graphClient), { timeout: 10_000 })
    .toMatchObject([{ age: '50' }, { age: '50' }]);
  expect(renew).toHaveBeenCalledOnce();
});

// Values are expected at the nearest safe integer: 1e20 comes back as 9007199254740991 and -1e20
// as its negative.
test('a number beyond all measure keeps no record out of the graph', async () => {
  const { graphClient } = context;
  await ask('writing:createStoryArc', { name: 'Far', escalationPoints: [{ description: 'End', episodeNumber: 1e20 }] });
  await ask('writing:saveDraft', { filename: 'one.md', version: -1e20 });
  await rebuildGraphReplacingAll(graphClient);
  expect((await getStoryArcs(graphClient))[0]?.escalationPoints).toMatchObject([
    { episodeNumber: Number.MAX_SAFE_INTEGER },
  ]);
  expect(await getDrafts(graphClient)).toMatchObject([{ version: Number.MIN_SAFE_INTEGER }]);
});
