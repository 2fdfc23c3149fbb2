import { createHash, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import Database from 'better-sqlite3';
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { applySchema, readSeriesFile } from '../../../../src/main/db/database';
import { listSentBatches } from '../../../../src/main/db/queries/ingestion/sentBatches';
import { listSeries } from '../../../../src/main/db/queries/series/series';
import { closeRegistry, initRegistry, registryPathIn } from '../../../../src/main/db/registry';
import { type PlantedSeries, packBundle, plantSeries, unpackBundle } from '../../../../src/main/runs/exchange/fixtures';
import { failureMessage } from '../../../../src/main/services/app/failureMessage';
import { importBundle } from '../../../../src/main/services/exchange/bundle/importBundle';
import { writeBundle } from '../../../../src/main/services/exchange/bundle/writeBundle';

/** What happens just before the next piece of a file is hashed, which every piece is on its way to or from a bundle. */
const trouble = vi.hoisted(() => ({ onPiece: (): void => {} }));
vi.mock('../../../../src/main/files/filePieces', async (original) => {
  const real = await original<typeof import('../../../../src/main/files/filePieces')>();
  const watched =
    <Piece, Answer>(take: (piece: Piece) => Answer) =>
    (piece: Piece) => {
      trouble.onPiece();
      return take(piece);
    };
  return {
    ...real,
    startFingerprint() {
      const fingerprint = real.startFingerprint();
      return { ...fingerprint, add: watched(fingerprint.add) };
    },
    writePieces: ((path, fill) => real.writePieces(path, (write) => fill(watched(write)))) as typeof real.writePieces,
  };
});

function fillDiskHalfWay(): void {
  let pieces = 0;
  trouble.onPiece = () => {
    pieces += 1;
    if (pieces > 1) throw Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
  };
}

let root: string;
let book: PlantedSeries;
let backup: string;

beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), 'bundles-'));
  initRegistry(registryPathIn(root));
  book = await plantSeries(root, 'The Book', 'the-book', '');
  mkdirSync(join(book.seriesDir, 'media'));
  writeFileSync(join(book.seriesDir, 'media', 'a.png'), randomBytes(2_000_000));
  backup = (await writeBundle({ ...book, destFile: join(root, 'out', 'backup.kelmobundle') })).destFile;
});

afterEach(() => {
  trouble.onPiece = () => {};
});

afterAll(() => {
  closeRegistry();
  rmSync(root, { recursive: true, force: true });
});

const whole = (): Buffer => readFileSync(backup);

const entryOf = (path: string, content: Buffer = Buffer.alloc(0)) => ({
  path,
  bytes: content.length,
  sha256: createHash('sha256').update(content).digest('hex'),
});

function saying(changes: object, ...moreEntries: object[]): Buffer {
  const { manifest, payload } = unpackBundle(backup);
  return packBundle({
    manifest: Object.assign(manifest, { entries: [...manifest.entries, ...moreEntries] }, changes),
    payload,
  });
}

const withDatabase = (payload: Buffer): Buffer =>
  packBundle({ manifest: { ...unpackBundle(backup).manifest, entries: [entryOf('taleweft.db', payload)] }, payload });

function flipped(at: number): Buffer {
  const bytes = whole();
  const index = at < 0 ? bytes.length + at : at;
  return bytes.fill(bytes.readUInt8(index) ^ 0xff, index, index + 1);
}

function hiddenTrigger(): Buffer {
  const db = new Database(':memory:').unsafeMode().exec(`
    CREATE TABLE notes (line TEXT);
    CREATE TRIGGER hidden AFTER INSERT ON notes BEGIN DELETE FROM notes; END;
    PRAGMA writable_schema = ON;
    UPDATE sqlite_master SET type = 'TRIGGER' WHERE name = 'hidden'`);
  const bytes = db.serialize();
  db.close();
  return bytes;
}

function brokenPage(): Buffer {
  const db = new Database(':memory:').exec('PRAGMA page_size = 4096; CREATE TABLE notes (line TEXT)');
  const bytes = db.serialize();
  db.close();
  return bytes.fill(0xaa, 4096);
}

function importing(bytes: Buffer) {
  const file = join(root, 'given.kelmobundle');
  writeFileSync(file, bytes);
  return importBundle({ file, userDataDir: root });
}

async function expectRefusal(bytes: Buffer, words: string): Promise<void> {
  const installed = () => [listSeries(), existsSync(join(root, 'series')) ? readdirSync(join(root, 'series')) : []];
  const before = installed();
  expect(await importing(bytes).then(() => 'imported', failureMessage)).toContain(words);
  expect(installed()).toEqual(before);
}

describe('an import is refused in a sentence and leaves nothing behind', () => {
  test.each<[string, () => Buffer, string]>([
    ['an empty file', () => Buffer.alloc(0), 'Not a Taleweft bundle'],
    ['a text', () => Buffer.from('Chapter One'), 'Not a Taleweft bundle'],
    ['another gzip file', () => gzipSync('Chapter One'), 'Not a Taleweft bundle'],
    ['a header of 4 GB', () => gzipSync(Buffer.from('TLB1\xff\xff\xff\xff', 'latin1')), 'truncated or unreadable'],
    ['a header that is no JSON', () => gzipSync('TLB1\x01\0\0\0{'), 'not readable JSON'],
    ['a flipped byte in the middle', () => flipped(1_000_000), 'damaged or altered'],
    ['a flipped byte in the last checksum', () => flipped(-6), 'damaged or altered'],
    ['a file cut in its header', () => whole().subarray(0, 300), 'truncated or unreadable'],
    ['a file cut by one byte', () => whole().subarray(0, -1), 'Bundle ended early'],
    ['a newer format', () => saying({ formatVersion: 2 }), 'format version 2; this build reads version 1'],
    ['terabytes', () => saying({}, { ...entryOf('media/b.png'), bytes: 2 ** 50 }), 'the disk has only'],
    ['a size below zero', () => saying({}, { ...entryOf('media/b.png'), bytes: -1 }), 'without its path, size'],
    ['one path twice', () => saying({}, entryOf('./taleweft.db')), 'path is taken'],
    ['no database', () => saying({ entries: [entryOf('media/b.png')] }), 'it is not a series'],
    ['a database that is none', () => withDatabase(randomBytes(8192)), 'database in this bundle is damaged'],
    ['an empty database', () => withDatabase(Buffer.alloc(0)), 'is not a series (it is empty)'],
    ['a broken page that no upgrade reads', () => withDatabase(brokenPage()), 'database in this bundle is damaged'],
    ['a trigger in disguise', () => withDatabase(hiddenTrigger()), 'cannot be removed'],
    ['a folder outside', () => saying({ series: { name: 'Книга', slug: '../out' } }), 'outside the series directory'],
    ['a folder in a series', () => saying({ series: { name: 'Книга', slug: 'a/media' } }), 'outside the series'],
  ])('%s', (_, bytes, words) => expectRefusal(bytes(), words));

  test.each(['../x', 'media/../../x', '/x', 'media//x', 'media/', 'C:x', 'media\\x', 'x\0', './Taleweft.db-journal'])(
    'the path %j',
    (path) => expectRefusal(saying({}, entryOf(path)), 'unsafe path'),
  );

  test('a disk that is full half-way', () => {
    fillDiskHalfWay();
    return expectRefusal(whole(), 'The disk is full');
  });
});

function seriesWithBatch(): Buffer {
  const db = new Database(':memory:');
  applySchema(db);
  db.exec("INSERT INTO sent_batches (id, task_id, provider, model, purpose) VALUES ('b', 't', 'google', 'm', '{}')");
  const bytes = db.serialize();
  db.close();
  return bytes;
}

describe('an odd bundle arrives all the same', () => {
  test("a stranger's batch is never fetched with the author's key", async () => {
    const { series } = await importing(withDatabase(seriesWithBatch()));
    expect(readSeriesFile(series.dbPath, listSentBatches)).toEqual([]);
  });

  test('what follows the last entry is never unpacked to its end', async () => {
    const neverReached = gzipSync(Buffer.alloc(50_000_000)).fill(0, 40_000);
    await expect(importing(Buffer.concat([whole(), neverReached]))).resolves.toBeDefined();
  });

  test('a header of more than 4 MB, with nonsense where the page expects lists', async () => {
    const series = { name: 'Книга', slug: 'kniga', description: 'x'.repeat(5_000_000) };
    const { manifest, series: landed } = await importing(saying({ series, counts: null, collection: { texts: 7 } }));
    expect([landed.slug, manifest.counts, manifest.collection?.texts]).toEqual(['kniga', {}, []]);
  });

  test('a series from a folder in another script gets a folder that every computer can name', async () => {
    const { series } = await importing(saying({ series: { name: 'Соль', slug: 'соль' } }));
    expect(series).toMatchObject({ name: 'Соль', slug: 'imported-series' });
  });

  test('two imports at once get a folder each, and what a killed one left is cleared', async () => {
    const abandoned = join(root, 'series', '.importing-twin-0');
    mkdirSync(abandoned, { recursive: true });
    const twin = saying({ series: { name: 'Twin' } });
    const landed = await Promise.all([importing(twin), importing(twin)]);
    expect(landed.map(({ series }) => series.slug)).toEqual(['twin', 'twin-imported']);
    expect(existsSync(abandoned)).toBe(false);
  });
});

const changePictureMeanwhile = (): void => {
  trouble.onPiece = () => writeFileSync(join(book.seriesDir, 'media', 'a.png'), 'another picture');
};

test.each([
  ['a full disk', fillDiskHalfWay, 'The disk is full'],
  ['a picture that changes', changePictureMeanwhile, '"media/a.png" changed while it was being exported'],
])('an export that fails over %s leaves the last good one, and nothing beside it', async (_, arrange, words) => {
  const before = whole();
  arrange();
  expect(await writeBundle({ ...book, destFile: backup }).then(() => 'exported', failureMessage)).toContain(words);
  expect(whole().equals(before)).toBe(true);
  expect(readdirSync(join(root, 'out'))).toEqual(['backup.kelmobundle']);
});

test('an export clears the copy that a killed one left, and no copy of a running one', async () => {
  const tempDir = join(root, 'temp');
  mkdirSync(tempDir);
  // No process can have the first number.
  const [abandoned, running] = [2 ** 30, process.ppid].map((pid) => `.bundle-staging-the-book-${pid}.db.draft`);
  for (const name of [abandoned, running]) writeFileSync(join(tempDir, String(name)), '');
  await writeBundle({ ...book, tempDir, destFile: join(root, 'again.kelmobundle') });
  expect(readdirSync(tempDir)).toEqual([running]);
});
