import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDatabase, openDatabasePath } from '../../src/main/db/database';
import { createSeries, listSeries, setActiveSeries } from '../../src/main/db/queries/series/series';
import { closeStores, openLastSeries, openRegistry } from '../../src/main/openStores';
import { ensureBook } from '../../src/main/services/sections/chapterFactory';
import { seriesPaths } from '../../src/main/services/series/seriesFolders';

let root: string;
let data: string;

beforeEach(async () => {
  root = mkdtempSync(join(tmpdir(), 'stores-'));
  data = join(root, 'data');
  expect(openRegistry(data)).toBeNull();
  for (const [slug, name] of Object.entries({ series: '東京', 'the-salt-road': 'The Salt Road' })) {
    const { dbPath, screenwritersDir } = seriesPaths(data, slug);
    await createDatabase(dbPath, () => ensureBook(name));
    setActiveSeries(createSeries(slug, { name }, slug, dbPath, screenwritersDir).id);
  }
  utimesSync(seriesPaths(data, 'series').dbPath, 0, 0);
  closeStores();
});
afterEach(() => {
  closeStores();
  rmSync(root, { recursive: true, force: true });
});

const PAGE_BYTES = 4096;

test.each<{ mishap: string; spoil: (path: string) => void; setAside: number }>([
  { mishap: 'deleted', spoil: (path) => rmSync(path), setAside: 0 },
  { mishap: 'overwritten', spoil: (path) => writeFileSync(path, 'no database at all, '.repeat(100)), setAside: 1 },
  {
    mishap: 'damaged in its rows',
    spoil: (path) => writeFileSync(path, readFileSync(path).fill(7, PAGE_BYTES, 2 * PAGE_BYTES)),
    setAside: 1,
  },
  {
    mishap: 'damaged in its header',
    spoil: (path) => writeFileSync(path, readFileSync(path).fill(127, 47, 48)),
    setAside: 1,
  },
  {
    mishap: 'damaged in the name of a column',
    spoil: (path) => writeFileSync(path, readFileSync(path, 'latin1').replace('db_path', 'db_pxth'), 'latin1'),
    setAside: 1,
  },
])('with the registry $mishap the stories are found again, and the author hears of it once', ({ spoil, setAside }) => {
  spoil(join(data, 'taleweft-registry.db'));
  cpSync(seriesPaths(data, 'series').folder, seriesPaths(data, '.creating').folder, { recursive: true });
  mkdirSync(seriesPaths(data, 'no-story').folder);

  expect(openRegistry(data)?.mended).toContain('“東京”, “The Salt Road”.');
  expect([openLastSeries(data), openDatabasePath()]).toEqual([null, seriesPaths(data, 'the-salt-road').dbPath]);
  expect(readdirSync(data).filter((name) => /^taleweft-registry-.*\.db$/.test(name))).toHaveLength(setAside);
  closeStores();
  expect([openRegistry(data), listSeries().length]).toEqual([null, 2]);
});

test.each([
  { how: 'moved', carry: renameSync },
  { how: 'copied', carry: (from: string, to: string) => cpSync(from, to, { recursive: true }) },
])('user data that was $how opens its own stories', ({ carry }) => {
  const elsewhere = join(root, 'elsewhere');
  carry(data, elsewhere);
  expect([openRegistry(elsewhere), openLastSeries(elsewhere)]).toEqual([null, null]);
  expect(openDatabasePath()).toBe(seriesPaths(elsewhere, 'the-salt-road').dbPath);
  expect(listSeries()[0]?.dbPath).toBe(seriesPaths(elsewhere, 'series').dbPath);
});

test('a start on a full disk says so, and what to do', () => {
  vi.spyOn(Database.prototype, 'pragma').mockImplementation(() => {
    throw Object.assign(new Error('disk I/O error'), { code: 'SQLITE_IOERR_SHMSIZE' });
  });
  expect(() => openRegistry(data)).toThrow(/^The disk is full.*make some room/);
});
