/*
 * Checks how series leave and enter the program as collections, bundles and readable files. Most
 * tests create a series, export it to a temporary folder, alter the file or the database where
 * needed, then import it and look at what arrived. The number given to `ask` is how many switches
 * of series the caller has seen: creating or switching raises it by one, whereas importing leaves
 * the open series as it was. A test must therefore switch to an imported series before reading it.
 */
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { upsertWritingConversation } from '../../../src/main/db/queries/writing/writingConversations';
import { getRegistry } from '../../../src/main/db/registry';
import { getHandlerContext } from '../../../src/main/ipc-handlers/frame';
import { BOOK_HASH, BOOK_ROWS, writeIndex } from '../../../src/main/runs/exchange/shelvesSmoke/shelfFixture';
import { assembleReadablePreview } from '../../../src/main/services/exchange/readable/readablePreview';
import { transcriptEnvelope } from '../../../src/shared/writing/transcript';
import { ask, openHandlerContext } from './handlerContext';

test('a collection goes from the save dialog over a shelf to a new series, and the open one stays open', async () => {
  const { folder, close } = await openHandlerContext();
  // Registered straight after opening, so the context is closed even when a later step throws.
  onTestFinished(close);
  const address = join(folder, 'shelf');
  mkdirSync(address);
  // Stands in for the two dialogs. The collection is saved under its proposed name in the folder
  // that is then followed as a shelf, so this must be in place before either request.
  Object.assign(getHandlerContext().window, {
    chooseSaveFile: async ({ proposedName }: { proposedName: string }) => join(address, proposedName),
    chooseFolder: async () => address,
  });
  const mine = await ask(0, 'series:create', { name: 'The Book' });
  getRawDatabase().exec(BOOK_ROWS);

  const saved = await ask(1, 'series:saveCollection', mine.id, 'Read once', 'MIT');
  const followed = await ask(1, 'shelves:followFolder');
  // Both requests can also answer without these fields. The check stops the test there and narrows
  // the types for the lines below.
  if (!('indexEntry' in saved && 'shelf' in followed)) throw new Error('Nothing was saved or followed.');
  const { shelf } = followed;
  // The shelf offers what its index lists, so the saved entry is written there before the shelf is
  // opened.
  writeIndex(shelf, [saved.indexEntry]);
  expect((await ask(1, 'shelves:open', shelf.id)).have.byHash).toEqual({ [BOOK_HASH]: ['The Book'] });
  // The fingerprint is matched regardless of letter case, but one that is a character short is
  // refused before any lookup.
  expect(await ask(1, 'shelves:readHistory', BOOK_HASH.toUpperCase(), [])).toMatchObject({
    lines: [{ collection: 'Read once', license: 'MIT' }],
    checked: 1,
  });
  await expect(ask(1, 'shelves:readHistory', BOOK_HASH.slice(1), [])).rejects.toThrow('no fingerprint to look up');
  // A file that the shelf doesn't list is reported as a failure in the answer, not thrown.
  expect(await ask(1, 'shelves:fetch', shelf.id, 'other.kelmocollection')).toMatchObject({ ok: false });

  const fetched = await ask(1, 'shelves:fetch', shelf.id, 'the-book.kelmocollection');
  if (!fetched.ok) throw new Error(fetched.problem);
  expect(fetched.file.startsWith(folder)).toBe(true);
  // The original still holds the slug `the-book`, so the preview proposes another. The name given
  // on import is trimmed before its slug is made: " Theirs " becomes `theirs`.
  expect(await ask(1, 'series:previewBundle', fetched.file)).toMatchObject({ proposedSlug: 'the-book-imported' });
  expect(await ask(1, 'series:importBundle', fetched.file, ' Theirs ')).toMatchObject({
    series: { name: 'Theirs', slug: 'theirs' },
    counts: { documents: 1 },
  });
  await ask(1, 'shelves:discard', fetched.file);
  expect(existsSync(fetched.file)).toBe(false);
  expect(await ask(1, 'series:getActive')).toEqual(mine);
});

test('no export takes the place of a series or of the registry, and a deletion waits until the pictures are in the bundle', async () => {
  const { folder, close } = await openHandlerContext();
  onTestFinished(close);
  const { id, dbPath } = await ask(0, 'series:create', { name: 'Leaving' });
  const open = await ask(1, 'series:create', { name: 'Open' });
  // The picture goes into a `media` folder beside the series' database, where the export is
  // expected to pick it up.
  mkdirSync(join(dirname(dbPath), 'media'));
  writeFileSync(join(dirname(dbPath), 'media', 'mara.png'), 'picture');
  for (const channel of ['series:exportBundle', 'series:exportReadable'] as const) {
    await expect(ask(2, channel, id, dbPath)).rejects.toThrow('the series itself');
    // The other series' file, its write-ahead log and the registry are all refused as targets, for
    // both kinds of export. The series' own file gets a message of its own.
    for (const database of [open.dbPath, `${open.dbPath}-wal`, getRegistry().name]) {
      await expect(ask(2, channel, id, database)).rejects.toThrow('is a database');
    }
  }
  // Neither request waits for the other here. The export must still return both entries although
  // the deletion was asked for at the same time, and the database must be gone once both are done.
  const [exported] = await Promise.all([
    ask(2, 'series:exportBundle', id, join(folder, 'last.kelmobundle')),
    ask(2, 'series:delete', id),
  ]);
  expect([exported, existsSync(dbPath)]).toMatchObject([{ entryCount: 2 }, false]);
});

test('a readable file is refused for a record that would arrive garbled, nameless or misread', async () => {
  const { folder, close } = await openHandlerContext();
  onTestFinished(close);
  const file = join(folder, 'edited.md');
  await ask(1, 'series:exportReadable', (await ask(0, 'series:create', { name: 'Mine' })).id, file);
  const exported = readFileSync(file);
  // Builds the file from the untouched export plus one record each time, so a bad record from one
  // call can't affect the next. The encoding applies to the added record alone: in Latin-1 the "é"
  // becomes a single byte that isn't valid UTF-8.
  function importWith(kind: string, json: string, encoding: BufferEncoding = 'utf8') {
    const added = Buffer.from(`---\nkind: ${kind}\n---\n\`\`\`json\n${json}\n\`\`\`\n`, encoding);
    writeFileSync(file, Buffer.concat([exported, added]));
    return ask(1, 'series:importReadable', file);
  }
  await expect(importWith('character', '{"name":"Renée"}', 'latin1')).rejects.toThrow('not UTF-8');
  for (const [kind, json, problem] of [
    ['character', '{"name":" "}', 'has no "name"'],
    ['character', '{"name":"Mara","aliases":"The Fox"}', '"aliases" has to be a list'],
    ['chapter', '{"id":"c","number":"second"}', '"number" has to be a number'],
    ['chapter', '{"id":"c","char_start":-7,"char_end":9}', '"char_start" has to be a whole number'],
    ['chapter', '{"id":"c","char_start":0,"char_end":1.5}', '"char_end" has to be a whole number'],
    ['location', '{"name":"Inn","sub_locations":[{"description":"Warm."}]}', 'an object with a "name"'],
  ] as const) {
    await expect(importWith(kind, json)).rejects.toThrow(problem);
  }
  // The file now claims a maker of version 99.0.0 and holds a field such as `shoe_size`. The
  // preview has to answer with `needsUpdate` and not fail.
  writeFileSync(file, `${exported}`.replace(/made_by: .*/, 'made_by: "Taleweft 99.0.0"'));
  appendFileSync(file, '---\nkind: character\n---\n```json\n{"name":"Mara","shoe_size":40}\n```\n');
  expect(await assembleReadablePreview(file)).toMatchObject({ needsUpdate: true });
  // An export writes a list as text where one of its column isn't set as ours are, and prose that reads like JSON unfolded.
  const own =
    '{"name":"Ren\uFFFDe","aliases":"[ \\"The Inn\\" ]","mood":["low"],"sub_locations":[{"name":""},"Hall"],"in_canon":"1"}';
  // `importWith` starts again from the original export, so the changed `made_by` line is gone. The
  // replacement character is valid UTF-8 and passes. So do a list written as text and a
  // sub-location whose name is empty, whereas one without a name was refused above.
  await expect(importWith('location', own)).resolves.toMatchObject({ queued: 0 });
});

test('a readable file brings the conversations along, and scenes at one place of the story in their order', async () => {
  const { folder, close } = await openHandlerContext();
  onTestFinished(close);
  const { id } = await ask(0, 'series:create', { name: 'Mine' });
  const chapter = await ask(1, 'chapter:createNext', { title: 'The Ford' });
  upsertWritingConversation(
    chapter.id,
    transcriptEnvelope([{ role: 'user', id: 'first', text: 'Shall she cross?', at: null }]),
  );
  const titles = ['Duel', 'Ball', 'Trial', 'Ambush'];
  // The four scenes share `seqIndex` 5, and their ids run down from `scene-9` to `scene-6`.
  // Sorting by id or by title would give another order, so the expected one has to come from the
  // order of creation.
  for (const [at, title] of titles.entries()) {
    await ask(1, 'timeline:createEvent', { id: `scene-${9 - at}`, title, seqIndex: 5 });
  }
  const file = join(folder, 'mine.md');
  await ask(1, 'series:exportReadable', id, file);
  // Importing doesn't open the series, so it is switched to here. The chapter keeps its id, which
  // is how its conversation is found again.
  await ask(1, 'series:switch', (await ask(1, 'series:importReadable', file)).series.id);
  expect(await ask(2, 'writing:getHistory', chapter.id)).toMatchObject([{ content: 'Shall she cross?' }]);
  expect((await ask(2, 'timeline:assemble')).events.map(({ title }) => title)).toEqual(titles);
});

test('a bundle brings no rule along that deletes or refuses later work, and leaves out only its broken rows', async () => {
  const { folder, close } = await openHandlerContext();
  onTestFinished(close);
  const { id } = await ask(0, 'series:create', { name: 'Doctored' });
  await ask(1, 'writing:createCharacter', { name: 'Mara' });
  const raw = getRawDatabase();
  // The table's own declaration serves as the base of the altered one, so it keeps matching
  // whatever columns the schema has.
  const declared = String(raw.prepare("SELECT sql FROM sqlite_master WHERE name = 'character_profiles'").pluck().get());
  // Rebuilds the character table without NOT NULL, with an extra `stray` column and a rule by
  // which a row with the same `in_canon` replaces the older one. Mara is copied with 7 as her
  // `stray` value, and Nobody gets the NULL aliases that make the row broken. `clutch` would keep
  // Mara from being deleted, and the unique indexes would refuse a second location or search
  // entry. It is created after the renaming so that it refers to the final table.
  raw.exec(`
    ${declared
      .replace('character_profiles', 'doctored')
      .replaceAll('NOT NULL', '')
      .replace(/\)$/, ', "stray" "INT); DROP TABLE books; --", UNIQUE (in_canon) ON CONFLICT REPLACE)')};
    INSERT INTO doctored SELECT *, 7 FROM character_profiles;
    INSERT INTO doctored (name, in_canon, aliases) VALUES ('Nobody', 0, NULL);
    DROP TABLE character_profiles;
    ALTER TABLE doctored RENAME TO character_profiles;
    CREATE TABLE clutch (held TEXT REFERENCES character_profiles (name));
    INSERT INTO clutch VALUES ('Mara');
    CREATE UNIQUE INDEX one_place ON location_profiles(in_canon);
    CREATE UNIQUE INDEX one_found ON search_index_content(c0)`);
  const file = join(folder, 'doctored.kelmobundle');
  await ask(1, 'series:exportBundle', id, file);

  const { series, leftOut } = await ask(1, 'series:importBundle', file, 'Sound');
  await ask(1, 'series:switch', series.id);
  // Two of each are needed: under the old rules the second character could push out the first, and
  // the second location would be refused.
  for (const name of ['Otto', 'Ines']) await ask(2, 'writing:createCharacter', { name });
  for (const name of ['Quay', 'Pier']) await ask(2, 'writing:createLocation', { name });
  // Read before Mara is deleted, since she is expected in the list with her 7. New characters have
  // no `stray` value.
  const characters = getRawDatabase().prepare('SELECT name, stray FROM character_profiles ORDER BY name').raw().all();
  await ask(2, 'writing:deleteCharacter', 'Mara');
  // The row in `clutch` came along, but its reference no longer holds Mara back nor goes with her.
  expect(getRawDatabase().prepare('SELECT held FROM clutch').pluck().all()).toEqual(['Mara']);
  expect([leftOut, characters]).toEqual([
    1,
    [
      ['Ines', null],
      ['Mara', 7],
      ['Otto', null],
    ],
  ]);
});

// The condition picks the index blocks to spoil: `true` takes them all, `id > 10` spares those up
// to 10, so the index is damaged in part.
test.each(['id > 10', 'true'])('a bundle whose search index is junk (%s) gets a new one', async (blocks) => {
  const { folder, close } = await openHandlerContext();
  onTestFinished(close);
  const { id } = await ask(0, 'series:create', { name: 'Junk' });
  await ask(1, 'writing:createLocation', { name: 'Pier' });
  // SQLite can refuse direct writes to the tables behind a search index, and `unsafeMode` lifts
  // that protection for this connection. The `printf` yields 40 times the letter z as the new
  // content of a block.
  getRawDatabase()
    .unsafeMode()
    .exec(`UPDATE search_index_data SET block = CAST(printf('%.40c', 'z') AS BLOB) WHERE ${blocks}`);
  const file = join(folder, 'junk.kelmobundle');
  await ask(1, 'series:exportBundle', id, file);
  await ask(1, 'series:switch', (await ask(1, 'series:importBundle', file, 'Mended')).series.id);
  // Added after the import, so finding both names shows that the old entries were indexed anew and
  // that new ones still get in.
  await ask(2, 'writing:createLocation', { name: 'Long Pier' });
  const found = getRawDatabase().prepare("SELECT title FROM search_index('pier') ORDER BY title").pluck().all();
  expect(found).toEqual(['Long Pier', 'Pier']);
});
