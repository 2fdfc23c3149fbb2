/*
 * Checks that requests reach the right series while the open one changes, and that a failed change
 * leaves everything as it was. Each test starts with Glass open and empty and Salt closed with
 * Mara in it, two switches having been seen. Requests carry the number of switches their page has
 * seen, which ties them to the series it shows. The tests compare the database, the graph and the
 * messages pushed to the page, since all three have to agree.
 */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openDatabasePath, takeCitationBackfillPending } from '../../../src/main/db/database';
import { listSeries } from '../../../src/main/db/queries/series/series';
import { getRegistry } from '../../../src/main/db/registry';
import type { SeriesRecord } from '../../../src/shared/types/app/series';
import { ask, openHandlerContext } from './handlerContext';

let context: Awaited<ReturnType<typeof openHandlerContext>>;
let salt: SeriesRecord;
let glass: SeriesRecord;

beforeEach(async () => {
  context = await openHandlerContext();
  salt = await ask(0, 'series:create', { name: 'Salt' });
  await ask(1, 'writing:createCharacter', { name: 'Mara' });
  glass = await ask(1, 'series:create', { name: 'Glass' });
  // Empties the array in place, so that the context goes on pushing into the one the tests read.
  context.pushes.length = 0;
});
afterEach(async () => {
  vi.restoreAllMocks();
  await context.close();
});

const people = async (switchesSeen: number) =>
  (await ask(switchesSeen, 'writing:getCharacters')).map(({ name }) => name);
const peopleInGraph = async () =>
  (await context.graphClient.query('MATCH (c:Character) RETURN c.name AS name ORDER BY name')).map(({ name }) => name);

test('whatever a page asks during a switch belongs to the story it shows', async () => {
  // Clears the mark left by the setup, so that finding it set at the end must be the work of the
  // switch.
  takeCitationBackfillPending();
  // Started but not awaited, so this save is under way when the switch is asked for.
  const slowSave = ask(2, 'writing:createCharacter', { name: 'Ivo' });
  const opening = ask(2, 'series:switch', salt.id);
  // From here on Salt's database is the open one, yet the next save still carries 2 and has to
  // land in Glass.
  await vi.waitUntil(() => openDatabasePath() === salt.dbPath);
  const lateSave = ask(2, 'writing:createCharacter', { name: 'Irene' });
  await ask(2, 'citations:count');
  expect(await people(2)).not.toContain('Mara');
  await Promise.all([slowSave, lateSave, opening]);

  // With 2 the answer comes from Glass, with 3 from Salt. The graph holds the people of the open
  // series alone. Each of the two late saves is announced once as made elsewhere.
  expect([await people(2), await people(3), await peopleInGraph()]).toEqual([['Irene', 'Ivo'], ['Mara'], ['Mara']]);
  expect(context.pushes.sort()).toEqual([
    ['series:switched', salt],
    ['writing:savedElsewhere', 'Glass'],
    ['writing:savedElsewhere', 'Glass'],
  ]);
  // The claims of the story now open are still to be queued.
  expect(takeCitationBackfillPending()).toBe(true);
  // A reloaded page counts from 0 again and is shown the series now open.
  context.reload();
  expect(await people(0)).toEqual(['Mara']);
});

test('of several switches at once the last one counts', async () => {
  // Three requests from the same page count as three switches, so the next number is 2 + 3 = 5,
  // even though the last one goes back to Salt.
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
    what: 'a story whose file is empty',
    act: () => {
      writeFileSync(salt.dbPath, '');
      return ask(2, 'series:switch', salt.id);
    },
    says: '“Salt” could not be opened because its file is empty',
  },
  {
    what: 'a new story that fails half-way',
    act: () => {
      // The trigger makes an update of `registry_meta` fail, so the creation breaks off after it
      // has begun. Its folder `third` must not remain.
      getRegistry().exec(
        "CREATE TRIGGER fails BEFORE UPDATE ON registry_meta BEGIN SELECT RAISE(ABORT, 'No room.'); END",
      );
      return ask(2, 'series:create', { name: 'Third' });
    },
    says: 'No room.',
  },
  {
    what: 'a new story in a folder where a book lies that no registry knows',
    act: () => {
      mkdirSync(join(context.folder, 'series', 'kelmo'));
      // The slug is free in the registry but its folder already holds a database, so the creation
      // is refused.
      writeFileSync(join(context.folder, 'series', 'kelmo', 'plotkiln.db'), 'the book');
      return ask(2, 'series:create', { name: 'Kelmo' });
    },
    says: 'A series with slug "kelmo" already exists',
  },
])('$what leaves the open one open, and nothing of its own', async ({ act, says }) => {
  await expect(act()).rejects.toThrow(says);
  // Glass is still active and no message was pushed. The save that follows shows that its database
  // and the graph both still take writes.
  expect([await ask(2, 'series:getActive'), context.pushes]).toEqual([glass, []]);
  await ask(2, 'writing:createCharacter', { name: 'Ivo' });
  expect([await people(2), await peopleInGraph()]).toEqual([['Ivo'], ['Ivo']]);
  expect(listSeries()).toEqual([salt, glass]);
  expect(existsSync(join(context.folder, 'series', 'third'))).toBe(false);
});

test('stories whose names differ only in letters that no folder has are two', async () => {
  const book = await ask(2, 'series:create', { name: 'Книга 1' });
  const novel = await ask(3, 'series:create', { name: 'Роман 1' });
  // The Cyrillic letters drop out of the slug, leaving "1" for both, so the second gets "1-2". A
  // name that differs from the first just in case and punctuation counts as the same and is
  // refused.
  expect([book.slug, novel.slug]).toEqual(['1', '1-2']);
  await expect(ask(4, 'series:create', { name: 'книга 1!' })).rejects.toThrow('A series with slug "1" already exists');
});
