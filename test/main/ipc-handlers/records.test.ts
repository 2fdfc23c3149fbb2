import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { DesktopWindow } from '../../../desktop/types';
import { closeDatabase } from '../../../src/main/db/database';
import { closeRegistry, initRegistry } from '../../../src/main/db/registry';
import { registerIpcHandlers } from '../../../src/main/ipc-handlers';
import { answer } from '../../../src/main/ipc-handlers/frame';
import { GraphClient } from '../../../src/main/services/GraphClient';
import type { ChannelListener, ChannelName } from '../../../src/shared/types/ipc';

let folder: string;
let graphClient: GraphClient;

/** What the page asks while it shows the one series. */
const ask = <N extends ChannelName>(channel: N, ...args: Parameters<ChannelListener<N>>) =>
  answer({ channel, args, mark: 1 }) as Promise<Awaited<ReturnType<ChannelListener<N>>>>;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'records-'));
  initRegistry(join(folder, 'registry.db'));
  graphClient = new GraphClient();
  await graphClient.open();
  await graphClient.initSchema();
  const window: Partial<DesktopWindow> = { send: () => {}, onDocument: () => () => {} };
  registerIpcHandlers({ window: window as DesktopWindow, graphClient, userDataFolder: folder });
  await ask('series:create', { name: 'The Salt Road' });
});
afterEach(async () => {
  await graphClient.close();
  closeDatabase();
  closeRegistry();
  rmSync(folder, { recursive: true });
});

const savesOf = async (ref: string) =>
  (await ask('history:listFor', { kind: 'character', ref })).entries.map(
    ({ act, source, changedFields }) => `${act ?? source}: ${changedFields}`,
  );

test('saves that come together are each kept, and a deleted record is none of the one made in its place', async () => {
  await ask('writing:createCharacter', { name: 'Hobb' });
  await ask('writing:createCharacter', { name: 'Mara', occupation: 'pilot' });
  await Promise.all([
    ask('writing:updateCharacter', 'Hobb', { age: '50' }),
    ask('writing:updateCharacter', 'Hobb', { build: 'slight' }),
    ask('writing:addCharacterRelationship', 'Mara', 'Hobb', 'KNOWS'),
  ]);
  expect(await savesOf('Hobb')).toEqual(['yours: name,inCanon', 'yours: age', 'yours: build', 'yours: relationships']);

  await Promise.all([
    ask('writing:deleteCharacter', 'Mara'),
    ask('writing:createCharacter', { name: 'Mara', role: 'queen' }),
  ]);
  expect(await savesOf('Mara')).toEqual(['yours: name,role,inCanon']);
  const [deleted] = await ask('history:listDeleted');
  const name = await ask('history:bringBack', { kind: 'character', ref: deleted?.ref ?? '' });
  expect(await ask('writing:getCharacterRelationships', 'Hobb')).toEqual([{ from: name, to: 'Hobb', type: 'KNOWS' }]);
});

test('what the author leaves empty in a new record takes back nothing that the story tells of the name', async () => {
  await ask('writing:createCharacter', { name: 'Mara', occupation: 'pilot' });
  await ask('writing:deleteCharacter', 'Mara');
  await ask('writing:createCharacter', { name: 'Mara', role: 'queen' });
  const { facts } = await ask('bible:assembleFacts', 'character', 'Mara');
  expect(facts.map(({ assertedValue }) => assertedValue)).toEqual(['pilot', 'queen']);
  expect((await ask('bible:retconLedger')).rows).toEqual([]);
});
