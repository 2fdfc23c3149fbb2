import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { DesktopWindow } from '../../../desktop/types';
import { closeDatabase, openDatabasePath } from '../../../src/main/db/database';
import { closeRegistry, initRegistry } from '../../../src/main/db/registry';
import { registerIpcHandlers } from '../../../src/main/ipc-handlers';
import { answer } from '../../../src/main/ipc-handlers/frame';
import { GraphClient } from '../../../src/main/services/GraphClient';
import type { SeriesRecord } from '../../../src/shared/types/series';

let folder: string;
let graphClient: GraphClient;
let heard: unknown[][];
let beginDocument: () => void;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'frame-'));
  initRegistry(join(folder, 'registry.db'));
  graphClient = new GraphClient();
  await graphClient.open();
  await graphClient.initSchema();
  heard = [];
  const window: Partial<DesktopWindow> = {
    send: (...message) => heard.push(message),
    onDocument: (listener) => {
      beginDocument = listener;
      return () => {};
    },
  };
  registerIpcHandlers({ window: window as DesktopWindow, graphClient, userDataFolder: folder });
});
afterEach(async () => {
  await graphClient.close();
  closeDatabase();
  closeRegistry();
  rmSync(folder, { recursive: true, force: true });
});
const ask = (mark: number, channel: string, ...args: unknown[]) => answer({ channel, args, mark }) as Promise<any>;
const names = async (mark: number) => (await ask(mark, 'writing:getCharacters')).map((c: any) => c.name);
const inGraph = async () => (await graphClient.query('MATCH (c:Character) RETURN c.name AS name')).map((r) => r.name);

test('explore', async () => {
  const salt: SeriesRecord = await ask(0, 'series:create', { name: 'Salt' });
  const glass: SeriesRecord = await ask(1, 'series:create', { name: 'Glass' });
  await ask(2, 'writing:createCharacter', { name: 'Ines' });
  heard.length = 0;
  const write = ask(2, 'writing:createCharacter', { name: 'Otto' });
  const sw = ask(2, 'series:switch', salt.id);
  const duringNames = names(2);
  const w2 = ask(2, 'writing:createCharacter', { name: 'Later' });
  await new Promise((r) => setTimeout(r, 5));
  console.log('open', openDatabasePath(), heard);
  const w3 = ask(2, 'writing:createCharacter', { name: 'Later still' });
  console.log(await duringNames, await names(2));
  await Promise.all([write, sw, w2, w3]);
  console.log(heard, await names(2), await names(3), await inGraph());
  // two switches at once
  heard.length = 0;
  await Promise.all([ask(3, 'series:switch', glass.id), ask(3, 'series:switch', salt.id), ask(3, 'series:switch', glass.id)]);
  console.log(heard.map((h) => [h[0], (h[1] as any).name ?? h[1]]), openDatabasePath(), await inGraph(), await names(6));
  beginDocument();
  console.log(await names(0));
});
