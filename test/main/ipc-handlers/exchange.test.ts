import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { getHandlerContext } from '../../../src/main/ipc-handlers/frame';
import { BOOK_HASH, BOOK_ROWS, writeIndex } from '../../../src/main/runs/exchange/shelvesSmoke/shelfFixture';
import { ask, openHandlerContext } from './handlerContext';

test('a collection goes from the save dialog over a shelf to a new series, and the open one stays open', async () => {
  const { folder, close } = await openHandlerContext();
  onTestFinished(close);
  vi.stubEnv('TMPDIR', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  const address = join(folder, 'shelf');
  mkdirSync(address);
  Object.assign(getHandlerContext().window, {
    chooseSaveFile: async ({ proposedName }: { proposedName: string }) => join(address, proposedName),
    chooseFolder: async () => address,
  });
  const mine = await ask(0, 'series:create', { name: 'The Book' });
  getRawDatabase().exec(BOOK_ROWS);

  const saved = await ask(1, 'series:saveCollection', mine.id, 'Read once', 'MIT');
  const followed = await ask(1, 'shelves:followFolder');
  if (!('indexEntry' in saved && 'shelf' in followed)) throw new Error('Nothing was saved or followed.');
  const { shelf } = followed;
  writeIndex(shelf, [saved.indexEntry]);
  expect((await ask(1, 'shelves:open', shelf.id)).have.byHash).toEqual({ [BOOK_HASH]: ['The Book'] });
  expect(await ask(1, 'shelves:fetch', shelf.id, 'other.kelmocollection')).toMatchObject({ ok: false });

  const fetched = await ask(1, 'shelves:fetch', shelf.id, 'the-book.kelmocollection');
  if (!fetched.ok) throw new Error(fetched.problem);
  expect(await ask(1, 'series:previewBundle', fetched.file)).toMatchObject({ proposedSlug: 'the-book-imported' });
  expect(await ask(1, 'series:importBundle', fetched.file, ' Theirs ')).toMatchObject({
    series: { name: 'Theirs', slug: 'theirs' },
    counts: { documents: 1 },
  });
  await ask(1, 'shelves:discard', fetched.file);
  expect(existsSync(fetched.file)).toBe(false);
  expect(await ask(1, 'series:getActive')).toEqual(mine);
});
