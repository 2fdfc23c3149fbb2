import { spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  statfsSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { getRawDatabase, runInSeriesContext } from '../../../src/main/db/database';
import { searchAll } from '../../../src/main/db/queries/knowledge/search';
import { addRows } from '../../../src/main/runs/identity/seriesRows';
import { compactSeries } from '../../../src/main/services/upkeep/seriesMaintenance';
import { readRuns, timeExpectationFor } from '../../../src/main/services/upkeep/tuningEstimator';
import type { SeriesRecord } from '../../../src/shared/types/app/series';
import { ask, openHandlerContext } from './handlerContext';

let context: Awaited<ReturnType<typeof openHandlerContext>>;
let closed: SeriesRecord;
let open: SeriesRecord;

beforeEach(async () => {
  context = await openHandlerContext();
  closed = await ask(0, 'series:create', { name: 'Closed' });
  open = await ask(1, 'series:create', { name: 'Open' });
});
afterEach(() => context.close());

test('a damaged series is listed with its reason, and only the open one gets a sample', async () => {
  writeFileSync(closed.dbPath, 'x'.repeat(5000));
  const { series } = await ask(2, 'storage:census');
  expect(series).toMatchObject([
    { dbBytes: 5000, classesAvailable: false, error: 'file is not a database' },
    { classesAvailable: true, error: '', unclassified: [] },
  ]);
  expect(await ask(2, 'storage:observations')).toMatchObject([{ dbBytes: series[1]?.dbBytes }]);
  await expect(ask(2, 'storage:compact', closed.id)).rejects.toThrow('The file of this story is damaged.');
  rmSync(closed.dbPath);
  await expect(ask(2, 'storage:compact', closed.id)).rejects.toThrow('No database at');
  expect(existsSync(closed.dbPath)).toBe(false);
});

test('a story that has not changed is not read again', async () => {
  const errorOfClosed = async () => (await ask(2, 'storage:census')).series[0]?.error;
  const yesterday = new Date('2026-08-01');
  utimesSync(closed.dbPath, yesterday, yesterday);
  expect(await errorOfClosed()).toBe('');
  writeFileSync(closed.dbPath, 'x'.repeat(statSync(closed.dbPath).size));
  utimesSync(closed.dbPath, yesterday, yesterday);
  expect(await errorOfClosed()).toBe('');
  utimesSync(closed.dbPath, yesterday, new Date());
  expect(await errorOfClosed()).toBe('file is not a database');
});

test('work on a file that fills the disk gives the room back', async ({ skip }) => {
  const disk = mkdtempSync(join(tmpdir(), 'small-disk-'));
  onTestFinished(() => rmSync(disk, { recursive: true }));
  const { status } = spawnSync('mount', ['-t', 'tmpfs', '-o', 'size=6m', 'tmpfs', disk]);
  skip(status !== 0, 'Only root can make a small disk.');
  const dbPath = join(disk, 'series.db');
  getRawDatabase().exec(`VACUUM INTO '${dbPath}'`);
  // As the application has it open, the log outlives the work.
  const opened = new Database(dbPath);
  onTestFinished(() => {
    opened.close();
    spawnSync('umount', [disk]);
  });
  opened.pragma('journal_mode = WAL');
  opened.prepare('SELECT count(*) FROM books').get();
  const room = () => statfsSync(disk).bavail * statfsSync(disk).bsize;
  writeFileSync(join(disk, 'others'), Buffer.alloc(room() - 300_000));
  const before = room();
  await expect(compactSeries({ dbPath })).rejects.toMatchObject({ code: 'SQLITE_FULL' });
  expect(before - room()).toBeLessThan(50_000);
});

test('a write of many megabytes leaves no log of that size behind', () => {
  const raw = getRawDatabase();
  raw.exec('CREATE TABLE great AS SELECT zeroblob(80000000) AS one');
  for (const _save of [1, 2]) raw.exec('CREATE TABLE small (one); DROP TABLE small');
  expect(statSync(`${open.dbPath}-wal`).size).toBeLessThan(70_000_000);
});

test('a save waits for a compaction, and a compaction does not begin beside a task', async () => {
  const ended: string[] = [];
  const [compacted] = await Promise.all([
    ask(2, 'storage:compact', open.id).finally(() => ended.push('compaction')),
    ask(2, 'book:create', { number: 2, title: 'Second' }).finally(() => ended.push('save')),
  ]);
  expect(ended).toEqual(['compaction', 'save']);
  expect(compacted.rowCountsMatch).toBe(true);

  await runInSeriesContext(open.dbPath, async () => {
    await expect(ask(2, 'storage:reindex', open.id)).rejects.toThrow('still working on this series');
    expect(await ask(2, 'storage:reindex', closed.id)).toMatchObject({ rowCountsMatch: true });
  });
});

test('a damaged search index refuses a save, and the sentence leads to the button that mends it', async () => {
  await ask(2, 'writing:createLocation', { name: 'Pier' });
  getRawDatabase().unsafeMode().exec("UPDATE search_index_data SET block = CAST(printf('%.40c', 'z') AS BLOB)");
  const save = () => ask(2, 'writing:createLocation', { name: 'Long Pier' });
  await expect(save()).rejects.toThrow('Your text is whole. Settings → Storage → Tidy search index mends it');
  expect(await ask(2, 'storage:reindex', open.id)).toMatchObject({
    rowCountsMatch: true,
    detail: 'The search index was damaged. It has been made anew.',
  });
  await save();
  expect(
    searchAll('pier')
      .map(({ entityKey }) => entityKey)
      .sort(),
  ).toEqual(['Long Pier', 'Pier']);
});

test('removing strays never reaches a picture', async () => {
  const at = (...steps: string[]) => join(dirname(open.dbPath), ...steps);
  mkdirSync(at('media'), { recursive: true });
  writeFileSync(at('media', 'mara.png'), 'picture');
  symlinkSync(at('media'), at('link'), 'junction');
  for (const path of [at(), at('media'), at('MEDIA'), at('media', 'mara.png'), at('link', 'mara.png')]) {
    await expect(ask(2, 'storage:removeStrays', open.id, [path])).rejects.toThrow('Refused:');
  }
  const { detail } = await ask(2, 'storage:removeStrays', open.id, [at('gone'), at('link')]);
  expect(detail).toContain('Removed 1 file(s): link');
  expect(existsSync(at('media', 'mara.png'))).toBe(true);
});

test('the copies of drafts are no strays, and count in the size of the series', async () => {
  const folder = join(dirname(open.dbPath), 'drafts', 'storm');
  const measure = async () => (await ask(2, 'storage:census')).series.find(({ seriesId }) => seriesId === open.id);
  const before = await measure();
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'ch01-storm.md'), 'x'.repeat(5000));
  const after = await measure();
  expect(after?.strayFiles).toEqual(before?.strayFiles);
  expect((after?.totalBytes ?? 0) - (before?.totalBytes ?? 0)).toBeGreaterThanOrEqual(5000);
  await expect(ask(2, 'storage:removeStrays', open.id, [dirname(folder)])).rejects.toThrow('Refused:');
});

test('usage history is thinned from its old end, and only in the open series', async () => {
  const days = Array.from({ length: 370 }, (_, day) => [`day-${day}`, new Date(Date.UTC(2024, 0, day)).toISOString()]);
  addRows('storage_observations', 'id observed_at', days);
  await expect(ask(2, 'storage:prune', closed.id, 'thin-observations', false)).rejects.toThrow('Open "Closed" first');
  expect(await ask(2, 'storage:prune', open.id, 'thin-observations', false)).toMatchObject({ deleted: 5, kept: 365 });
  expect((await ask(2, 'storage:observations')).at(-1)?.id).toBe('day-5');
  expect((await ask(2, 'storage:census')).series.map(({ pruneCount }) => pruneCount)).toEqual([0, 1]);
});

test('only a reading that asked for its whole text, and got it, tells how long one takes', () => {
  const at = (hour: number, minutes = 0) => new Date(Date.UTC(2026, 7, 1, hour, minutes)).toISOString();
  const columns = 'id kind state document_id chunks chunks_submitted chunks_failed started_at finished_at';
  addRows('ingestion_runs', columns, [
    ['whole', 'ingest', 'done', 'a', 90, 80, 0, at(1), at(1, 50)],
    ['reused', 'ingest', 'done', 'a', 95, 20, 0, at(2), at(2, 1)],
    ['failures', 'ingest', 'done', 'b', 95, 95, 70, at(3), at(3, 2)],
    ['rest', 'ingest', 'done', 'b', 95, 70, 0, at(4), at(4, 3)],
    ['stopped', 'ingest', 'cancelled', 'c', 95, null, null, at(5), at(5, 4)],
    ['after a stop', 'ingest', 'done', 'c', 95, 60, 0, at(6), at(6, 5)],
  ]);
  const { healthy, overrun } = readRuns();
  expect([healthy, overrun]).toMatchObject([[{ runId: 'whole' }], [{ runId: 'stopped' }]]);
});

test("a reading is compared with its own provider's runs; one without a provider was the default's", () => {
  addRows('ingestion_runs', 'id kind state provider chunks started_at finished_at', [
    ['early', 'ingest', 'done', '', 1, '2026-08-01 10:00:00', '2026-08-01T10:01:00.000Z'],
    ['local', 'ingest', 'done', 'ollama', 9, '2026-08-02T10:00:00.000Z', '2026-08-02T11:00:00.000Z'],
    ['basemap', 'map', 'done', '', 9, '2026-08-03T10:00:00.000Z', '2026-08-03T10:00:02.000Z'],
  ]);
  expect(['anthropic', 'ollama', 'google'].map((provider) => timeExpectationFor(9, null, provider).note)).toEqual([
    expect.stringContaining('1 chunk — took 1 minute.'),
    expect.stringContaining('9 chunks — took 1 hour 0 minutes.'),
    expect.stringContaining('No reading run on this series'),
  ]);
});
