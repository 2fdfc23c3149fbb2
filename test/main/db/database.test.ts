import { chmodSync, copyFileSync, existsSync, mkdtempSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  closeDatabase,
  currentDatabasePath,
  getDatabase,
  getRawDatabase,
  hasSeries,
  initDatabase,
  inTransaction,
  isDatabaseInitialized,
  openDatabasePath,
  openReadOnlyDatabase,
  readSeriesFile,
  runInSeriesContext,
  schema,
  stampSubjectCanon,
  switchDatabase,
  takeCitationBackfillPending,
} from '../../../src/main/db/database';
import { withReadOnly } from '../../../src/main/db/workerConnection';

let folder: string;
let salt: string;
let amber: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'series-'));
  [salt, amber] = ['salt', 'amber'].map((name) => join(folder, name, 'taleweft.db')) as [string, string];
  initDatabase(salt);
  switchDatabase(amber);
  switchDatabase(salt);
});
afterEach(() => {
  closeDatabase();
  rmSync(folder, { recursive: true, force: true });
});

const write = (name: string) => getDatabase().insert(schema.roles).values({ name }).run();
const written = () =>
  getDatabase()
    .select()
    .from(schema.roles)
    .all()
    .map((role) => role.name);
const wait = () => new Promise((done) => setTimeout(done));

test('a run stays with its series, whatever the author opens or closes meanwhile', async () => {
  const [first, second] = [salt, amber].map((path) =>
    runInSeriesContext(path, async () => {
      write(`${path} before`);
      await wait();
      write(`${path} after`);
      await wait();
      expect([currentDatabasePath(), hasSeries()]).toEqual([path, true]);
      return written();
    }),
  );
  switchDatabase(amber);
  write('by hand');
  await wait();
  closeDatabase();
  expect([isDatabaseInitialized(), openDatabasePath()]).toEqual([false, '']);
  expect(await first).toEqual([`${salt} before`, `${salt} after`]);
  expect(await second).toEqual(expect.arrayContaining([`${amber} before`, `${amber} after`, 'by hand']));

  initDatabase(salt);
  expect(written()).toEqual([`${salt} before`, `${salt} after`]);
});

const lookAgain = () => new Promise((done) => setTimeout(done, 150));

/** What a crash at this moment would leave, as the next start finds it. */
function wouldBeThere(): string[] {
  const copy = join(mkdtempSync(join(folder, 'crash-')), 'taleweft.db');
  for (const ending of ['', '-wal']) if (existsSync(salt + ending)) copyFileSync(salt + ending, copy + ending);
  return readSeriesFile(copy, written);
}

test
  .runIf(process.platform !== 'win32')
  .each<[beside: string, work: (end: Promise<void>, begun: () => void) => Promise<unknown>]>([
    ['with nobody else there', async (_, begun) => begun()],
    [
      'beside a task',
      (end, begun) =>
        runInSeriesContext(salt, async () => {
          write('as the task began');
          begun();
          await end;
          write('as the task ended');
        }),
    ],
    [
      'beside a thread that reads',
      (end, begun) =>
        withReadOnly(salt, async (db) => {
          await db.query('BEGIN');
          await db.query('SELECT * FROM roles');
          begun();
          await end;
        }),
    ],
  ])('what is saved outlives a crash after a sync program has deleted the log, %s', async (_, work) => {
  let end = (): void => undefined;
  const ended = new Promise<void>((done) => (end = done));
  let working: Promise<unknown> = ended;
  await new Promise<void>((begun) => {
    working = work(ended, begun);
  });
  write('before');
  for (const ending of ['-wal', '-shm']) rmSync(salt + ending);
  await lookAgain();
  expect(written()).toContain('before');
  expect(wouldBeThere()).toContain('before');
  await runInSeriesContext(salt, () => write('by another task'));
  write('after');
  end();
  await working;
  await lookAgain();
  expect(written()).toEqual(expect.arrayContaining(['before', 'by another task', 'after']));
  await lookAgain();
  expect(wouldBeThere()).toEqual(written());
  expect(getRawDatabase().pragma('quick_check', { simple: true })).toBe('ok');
});

test('a story whose file was replaced while it was open is kept beside the new one, which is told', () => {
  write('saved last');
  renameSync(salt, `${salt}.away`);
  copyFileSync(amber, salt);
  closeDatabase();

  const kept: string[][] = [];
  for (let opening = 0; opening < 2; opening += 1) {
    switchDatabase(salt, { onKept: (path, holds) => kept.push([holds, ...readSeriesFile(path, written)]) });
  }
  expect(written()).toEqual([]);
  expect(kept).toEqual([['replaced story', 'saved last']]);
});

test('a backup that takes the place of a file after a crash is not mixed with what was saved last', () => {
  const [backup, log] = [join(folder, 'backup.db'), join(folder, 'log')];
  const writeMany = (from: number) =>
    inTransaction(() => {
      for (let at = from; at < from + 500; at += 1) write(`${at} ${'x'.repeat(200)}`);
    });
  write('in the backup');
  closeDatabase();
  copyFileSync(salt, backup);
  initDatabase(salt);
  writeMany(0);
  switchDatabase(salt);
  writeMany(500);
  copyFileSync(`${salt}-wal`, log);
  closeDatabase();
  renameSync(log, `${salt}-wal`);
  copyFileSync(backup, salt);
  const kept: string[] = [];
  initDatabase(salt, { onKept: (path, holds) => kept.push(holds, path) });
  expect(written()).toEqual(['in the backup']);
  expect(kept).toEqual(['log', expect.stringContaining(`${salt}-wal-`)]);
  expect(existsSync(String(kept[1]))).toBe(true);
  expect(getRawDatabase().pragma('quick_check', { simple: true })).toBe('ok');
});

test.each([
  { place: 'a backup', last: 'saved last', kept: 1 },
  { place: 'the file itself, with all of the log in it,', last: 'in the backup', kept: 0 },
])('after a crash, $place is neither lost nor taken for what was saved last', ({ last, kept }) => {
  const [backup, log] = [join(folder, 'backup.db'), join(folder, 'log')];
  write('in the backup');
  if (kept) switchDatabase(salt);
  getRawDatabase().pragma('wal_checkpoint');
  copyFileSync(salt, backup);
  if (kept) write(last);
  copyFileSync(`${salt}-wal`, log);
  closeDatabase();
  renameSync(log, `${salt}-wal`);
  copyFileSync(backup, salt);

  const paths: string[] = [];
  initDatabase(salt, { onKept: (path) => paths.push(path) });
  expect([written().at(-1), paths.length]).toEqual([last, kept]);
  expect(readdirSync(dirname(salt)).filter((name) => name.startsWith('taleweft-'))).toHaveLength(kept);
  for (const path of paths) expect(readSeriesFile(path, written)).toEqual(['in the backup']);
});

test('work that a run leaves behind fails instead of reaching the open series', async () => {
  let late: Promise<void> | undefined;
  await runInSeriesContext(amber, () => {
    late = wait().then(() => void write('late'));
  });
  await expect(late).rejects.toThrow('not open');
  expect(written()).toEqual([]);
});

test('without a series a run has no storage, and in memory it shares the one there is', async () => {
  closeDatabase();
  await expect(runInSeriesContext('', written)).rejects.toThrow('Database not initialized. Call initDatabase() first.');
  initDatabase(':memory:');
  write('here');
  expect(await runInSeriesContext(':memory:', written)).toEqual(['here']);
});

test('a file that is only looked at has to exist', () => {
  const missing = join(folder, 'none.db');
  expect(() => openReadOnlyDatabase(missing)).toThrow();
  expect(existsSync(missing)).toBe(false);
});

test.each<{ mishap: string; replace: boolean }>([
  { mishap: 'moved away', replace: false },
  { mishap: 'replaced', replace: true },
])('nothing counts as saved while the file of the series is $mishap', async ({ replace }) => {
  const saves = [async () => write('by hand'), () => runInSeriesContext(salt, () => write('by a task'))];
  renameSync(salt, `${salt}.away`);
  if (replace) copyFileSync(amber, salt);
  await lookAgain();
  for (const save of saves) await expect(save()).rejects.toThrow('was moved, deleted or replaced');
  expect(existsSync(salt)).toBe(replace);

  renameSync(`${salt}.away`, salt);
  for (const save of saves) await save();
  expect(written()).toEqual(['by hand', 'by a task']);
});

test('each open asks once for the claims that wait for a person', () => {
  takeCitationBackfillPending();
  switchDatabase(amber);
  expect([takeCitationBackfillPending(), takeCitationBackfillPending()]).toEqual([true, false]);
});

test('only records of some kinds can leave canon', () => {
  getDatabase().insert(schema.characterProfiles).values({ name: 'Mara' }).run();
  expect(stampSubjectCanon('relationship', 'Mara', false, 'tool')).toBe(false);
  expect(stampSubjectCanon('character', 'Mara', false, 'promotion:create')).toBe(true);
  expect(getDatabase().select().from(schema.characterProfiles).get()).toMatchObject({
    inCanon: false,
    canonSetBy: 'promotion:create',
  });
});

test('a transaction inside another is taken back alone, and one that waits is refused', () => {
  const failing = () => {
    write('inner');
    throw new Error('No.');
  };
  inTransaction(() => {
    write('outer');
    expect(() => inTransaction(failing)).toThrow('No.');
  });
  // @ts-expect-error The type refuses it too.
  expect(() => inTransaction(async () => write('waiting'))).toThrow('promise');
  expect(written()).toEqual(['outer']);
});

test('every connection waits for the disk before it calls a thing saved', async () => {
  const FULL = 2;
  const settings = () => ['synchronous', 'fullfsync'].map((name) => getRawDatabase().pragma(name, { simple: true }));
  expect(settings()).toEqual([FULL, 1]);
  expect(await runInSeriesContext(amber, settings)).toEqual([FULL, 1]);
});

test('a protected file can be written once its protection is lifted', () => {
  chmodSync(amber, 0o444);
  const reader = openReadOnlyDatabase(amber);
  reader.pragma('user_version');
  reader.close();
  chmodSync(amber, 0o644);
  switchDatabase(amber);
  write('Pilot');
  // The administrator can write whatever the mode says.
  expect(statSync(`${amber}-shm`).mode & 0o200).not.toBe(0);
});
