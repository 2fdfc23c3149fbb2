import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopWindow } from '../../../desktop/types';
import { closeDatabase, openDatabasePath, takeCitationBackfillPending } from '../../../src/main/db/database';
import { listSeries } from '../../../src/main/db/queries/series';
import { closeRegistry, initRegistry } from '../../../src/main/db/registry';
import { registerIpcHandlers } from '../../../src/main/ipc-handlers';
import { answer } from '../../../src/main/ipc-handlers/frame';
import { GraphClient } from '../../../src/main/services/GraphClient';
import type { ChannelListener, ChannelName } from '../../../src/shared/types/ipc';
import type { SeriesRecord } from '../../../src/shared/types/series';

let folder: string;
let graphClient: GraphClient;
let pushes: [event: string, about: unknown][];
let beginDocument: () => void;
let salt: SeriesRecord;
let glass: SeriesRecord;

/** Asks as a page does that has heard of so many switches since it was loaded. */
const ask = <N extends ChannelName>(switchesSeen: number, channel: N, ...args: Parameters<ChannelListener<N>>) =>
  answer({ channel, args, mark: switchesSeen }) as Promise<Awaited<ReturnType<ChannelListener<N>>>>;

const people = async (switchesSeen: number) =>
  (await ask(switchesSeen, 'writing:getCharacters')).map(({ name }) => name);
const peopleInGraph = async () =>
  (await graphClient.query('MATCH (c:Character) RETURN c.name AS name ORDER BY name')).map(({ name }) => name);

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'frame-'));
  initRegistry(join(folder, 'registry.db'));
  graphClient = new GraphClient();
  await graphClient.open();
  await graphClient.initSchema();
  pushes = [];
  const window: Partial<DesktopWindow> = {
    send: (event, about) => pushes.push([event, (about as SeriesRecord).name ?? about]),
    onDocument(listener) {
      beginDocument = listener;
      return () => {};
    },
  };
  registerIpcHandlers({ window: window as DesktopWindow, graphClient, userDataFolder: folder });
  salt = await ask(0, 'series:create', { name: 'Salt' });
  await ask(1, 'writing:createCharacter', { name: 'Mara' });
  glass = await ask(1, 'series:create', { name: 'Glass' });
  pushes = [];
});
afterEach(async () => {
  vi.restoreAllMocks();
  await graphClient.close();
  closeDatabase();
  closeRegistry();
  rmSync(folder, { recursive: true, force: true });
});

test('whatever a page asks during a switch belongs to the story it shows', async () => {
  takeCitationBackfillPending();
  const slowSave = ask(2, 'writing:createCharacter', { name: 'Ivo' });
  const opening = ask(2, 'series:switch', salt.id);
  await vi.waitUntil(() => openDatabasePath() === salt.dbPath);
  const lateSave = ask(2, 'writing:createCharacter', { name: 'Irene' });
  await ask(2, 'citations:count');
  expect(await people(2)).toEqual(['Ivo']);
  await Promise.all([slowSave, lateSave, opening]);

  expect([await people(2), await people(3), await peopleInGraph()]).toEqual([['Irene', 'Ivo'], ['Mara'], ['Mara']]);
  expect(pushes.sort()).toEqual([
    ['series:switched', 'Salt'],
    ['writing:savedElsewhere', 'Glass'],
    ['writing:savedElsewhere', 'Glass'],
  ]);
  // The claims of the story now open are still to be queued.
  expect(takeCitationBackfillPending()).toBe(true);
  beginDocument();
  expect(await people(0)).toEqual(['Mara']);
});

test('of several switches at once the last one counts', async () => {
  await Promise.all([salt, glass, salt].map(({ id }) => ask(2, 'series:switch', id)));
  expect([await ask(5, 'series:getActive'), await people(5), await peopleInGraph()]).toEqual([
    salt,
    ['Mara'],
    ['Mara'],
  ]);
});

test.each<{ what: string; act: () => Promise<unknown>; says: string }>([
  {
    what: 'a story whose file is damaged',
    act: () => {
      writeFileSync(salt.dbPath, 'no database at all, '.repeat(100));
      return ask(2, 'series:switch', salt.id);
    },
    says: '“Salt” could not be opened. Its file is as it was',
  },
  {
    what: 'a story whose file is gone',
    act: () => {
      rmSync(salt.dbPath);
      return ask(2, 'series:switch', salt.id);
    },
    says: '“Salt” could not be opened because its file is gone',
  },
  {
    what: 'a new story that fails half-way',
    act: () => {
      vi.spyOn(graphClient, 'renew').mockRejectedValueOnce(new Error('The graph is out of memory.'));
      return ask(2, 'series:create', { name: 'Third' });
    },
    says: 'The graph is out of memory.',
  },
  {
    what: 'a new story in a folder where a book lies that no registry knows',
    act: () => {
      mkdirSync(join(folder, 'series', 'kelmo'));
      writeFileSync(join(folder, 'series', 'kelmo', 'plotkiln.db'), 'the book');
      return ask(2, 'series:create', { name: 'Kelmo' });
    },
    says: 'A series with slug "kelmo" already exists',
  },
])('$what leaves the open one open, and nothing of its own', async ({ act, says }) => {
  await expect(act()).rejects.toThrow(says);
  expect([await ask(2, 'series:getActive'), pushes]).toEqual([glass, []]);
  await ask(2, 'writing:createCharacter', { name: 'Ivo' });
  expect([await people(2), await peopleInGraph()]).toEqual([['Ivo'], ['Ivo']]);
  expect(listSeries()).toEqual([salt, glass]);
  expect(existsSync(join(folder, 'series', 'third'))).toBe(false);
});
