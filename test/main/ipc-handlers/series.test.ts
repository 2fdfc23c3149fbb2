/*
 * Exercises the story-list requests end to end: creating, listing, switching, exporting and
 * deleting stories, with real files on disk and a real graph beside them. The handler context is
 * opened before each test and closed after it, so stories do not carry over from one test to the
 * next. Requests go through `ask`, and the tests then look behind the answers, at the registry,
 * the story's own database, the folder or the graph. Creating a story also opens it, so the order
 * of creations decides which story a later request reaches.
 */
import { existsSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopWindow } from '../../../desktop';
import { getRawDatabase } from '../../../src/main/db/database';
import { readFirstBookTitle } from '../../../src/main/db/queries/series/firstBookTitle';
import { getRegistry } from '../../../src/main/db/registry';
import { withReadOnly } from '../../../src/main/db/workerConnection';
import { guardUnsavedTyping, keepTyped } from '../../../src/main/services/app/unsavedTyping';
import { ask, openHandlerContext } from './handlerContext';

let context: Awaited<ReturnType<typeof openHandlerContext>>;
beforeEach(async () => {
  context = await openHandlerContext();
});
afterEach(async () => {
  // Spies are undone first, so that closing the context meets the real methods again.
  vi.restoreAllMocks();
  await context.close();
});

const create = (name: string) => ask(NOW, 'series:create', { name });
/** More switches than any page has seen: the request goes to the series now open. */
const NOW = 99;
/**
 * Cypher takes no parameter in the place of a label, so the table name is spliced into the query.
 */
const inGraph = async (table: string) =>
  (await context.graphClient.query(`MATCH (n:${table}) RETURN n.name AS name ORDER BY name`)).map(({ name }) => name);

test('a new story has its file and its book before it is listed', async () => {
  const books: unknown[] = [];
  getRegistry().function('look_at', (dbPath) => books.push(readFirstBookTitle(String(dbPath))));
  // The trigger runs inside the insert, before the row exists. Whatever `look_at` can read then
  // was on disk before the story was listed.
  getRegistry().exec('CREATE TEMP TRIGGER listed BEFORE INSERT ON series BEGIN SELECT look_at(new.db_path); END');
  await create('Salt');
  expect(books).toEqual(['Salt']);
});

test('a story that a thread still reads is deleted after that, and another can have its name', async () => {
  const { id, dbPath } = await create('Salt');
  let deletion: Promise<unknown> | undefined;
  await withReadOnly(dbPath, async (db) => {
    await create('Amber');
    // Kept, not awaited: the delete has to outlast this reader, and awaiting it inside the
    // callback would leave the two waiting for each other.
    deletion = ask(NOW, 'series:delete', id);
    expect(await db.query('SELECT * FROM books')).toHaveLength(1);
    expect(existsSync(dbPath)).toBe(true);
  });
  await deletion;
  expect(await create('Salt')).toMatchObject({ dbPath });
});

test('while the user data is moved away, no story is made in its place, and typing can be given up', async () => {
  const salt = await create('Salt');
  const file = join(context.folder, 'salt.kelmobundle');
  await ask(NOW, 'series:exportBundle', salt.id, file);
  let discard: () => void = () => expect.fail('Nobody guards the typing.');
  guardUnsavedTyping({
    onDocument: () => () => {},
    beforeLeaving: (_, agreed) => (discard = agreed ?? discard),
  } as Partial<DesktopWindow> as DesktopWindow);
  keepTyped('harbour', { title: '', intent: '', body: 'Rain.' });

  const away = `${context.folder}-away`;
  renameSync(context.folder, away);
  // Real time passes here, so that delayed work gets its chance to run while the folder is away.
  // The check after `discard` then shows that nothing made the folder anew.
  await new Promise((done) => setTimeout(done, 150));
  await expect(create('Glass')).rejects.toThrow('The list of your stories was moved, deleted or replaced');
  await expect(ask(NOW, 'series:importBundle', join(away, 'salt.kelmobundle'))).rejects.toThrow('was moved');
  discard();
  expect(existsSync(context.folder)).toBe(false);

  renameSync(away, context.folder);
  expect(await create('Glass')).toMatchObject({ slug: 'glass' });
});

test('any name can name a story, once', async () => {
  const slugs: string[] = [];
  for (const name of ['東京', '🐉', 'Series', 'Con', 'Conrad']) slugs.push((await create(name)).slug);
  // The first two names leave nothing for a slug and fall back to `series`, so the story really
  // called Series becomes the third. `con` is a reserved device name on Windows and gets a suffix;
  // Conrad merely begins with it.
  expect(slugs).toEqual(['series', 'series-2', 'series-3', 'con-series', 'conrad']);
  expect([(await create('Book 🐉')).slug, (await create('Book 🦄')).slug]).toEqual(['book', 'book-2']);
  for (const name of ['CON', 'Conrad!']) await expect(create(name)).rejects.toThrow('already exists');
  await expect(create(' ')).rejects.toThrow('needs a name');
});

test('rows that the graph cannot hold cost neither the story nor the rest of its graph', async () => {
  const salt = await create('Salt');
  // Written past the handlers, to get rows that the graph refuses: names that are NULL, and 1e20,
  // which is beyond a 64-bit integer. A good row stands after the bad ones in both tables.
  getRawDatabase().exec(`
    INSERT INTO character_profiles (name) VALUES (NULL), (NULL), ('Mara');
    INSERT INTO story_arcs (name, escalation_points) VALUES
      ('Endless', '[{"description": "Late", "episodeNumber": 1e20}]'), ('Voyage', '[]')`);
  await ask(NOW, 'series:switch', salt.id);
  expect(await inGraph('Character')).toContain('Mara');
  expect(await inGraph('StoryArc')).toContain('Voyage');
  expect(await ask(NOW, 'graph:getState')).toBe('connected');
});

test('a story opens without a graph, which holds nobody of the last one and comes back with the next rebuild', async () => {
  const glass = await create('Glass');
  await create('Salt');
  await ask(NOW, 'writing:createCharacter', { name: 'Mara' });
  // The character reaches the graph some time after the request is answered. Without this wait,
  // the empty graph further down would prove nothing.
  await vi.waitUntil(async () => (await inGraph('Character')).length === 1);

  // Fails once: the first switch has to do without a graph, and the second one rebuilds it.
  vi.spyOn(context.graphClient, 'renew').mockRejectedValueOnce(new Error('The graph is out of memory.'));
  await ask(NOW, 'series:switch', glass.id);
  expect(await ask(NOW, 'series:getActive')).toEqual(glass);
  expect([await ask(NOW, 'graph:getState'), await inGraph('Character')]).toEqual(['disconnected', []]);
  await expect(ask(NOW, 'writing:getCharacterKnowledge', 'Mara', 1)).rejects.toThrow('could not be built');

  await ask(NOW, 'series:switch', glass.id);
  expect(await ask(NOW, 'graph:getState')).toBe('connected');
});

test.each([{ name: ' ' }, { name: 42 }, { description: 42 }])('no story is made or changed with %j', async (unfit) => {
  const salt = await create('Salt');
  await expect(ask(NOW, 'series:update', salt.id, unfit as never)).rejects.toThrow(/needs a name|must be a text/);
  // The spread comes last, so an unfit name replaces Tide, while an unfit description leaves that
  // good name and is the one fault.
  await expect(ask(NOW, 'series:create', { name: 'Tide', ...unfit } as never)).rejects.toThrow(/a name|a text/);
  expect(await ask(NOW, 'series:list')).toEqual([salt]);
});
