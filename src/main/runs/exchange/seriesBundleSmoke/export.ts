import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { BUNDLE_DB_ENTRY } from '../../../../shared/exchange/bundleFormat';
import type { BundleManifest } from '../../../../shared/types/exchange/exchange';
import { getRawDatabase, runInSeriesContext } from '../../../db/database';
import { extractBundle, readBundleManifest } from '../../../services/exchange/bundle/extractBundle';
import { writeBundle } from '../../../services/exchange/bundle/writeBundle';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { countIn, failureOf, type PlantedSeries, packBundle, plantSeries, unpackBundle } from '../fixtures';

export const SOURCE_PATH = String.raw`F:\AI_Tools\x.txt`;
export const PICTURE = { name: 'abc123.png', content: 'fake-png-bytes-for-the-gate' };
export const PLANTED_FACTS = 400;
const SEALED_KEY = 'sealed-placeholder';

const numbersBelow = (end: number): string =>
  `WITH RECURSIVE numbers(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM numbers WHERE n + 1 < ${end})`;

const ROWS = `
  INSERT INTO character_profiles (name) VALUES ('Varrick'), ('Pellow');
  INSERT INTO location_profiles (name) VALUES ('Tallow Street');
  INSERT INTO prop_profiles (name) VALUES ('the revolver');
  INSERT INTO documents (id, title, content, content_hash, source_path)
    VALUES ('d1', 'A Study in Umber', 'It began to rain.', 'hash-d1', '${SOURCE_PATH}');
  INSERT INTO saved_credentials (id, service, encrypted_data) VALUES ('c1', 'anthropic', '${SEALED_KEY}');
  INSERT INTO sent_batches (id, task_id, provider, model, purpose) VALUES ('b1', 't1', 'anthropic', 'm', '{}');`;

/** Enough runs to fill several pages of the file, which is when rows move and leave their old words behind. */
const RUNS = `${numbersBelow(300)}
  INSERT INTO ingestion_runs (id, kind, started_at, log_path, error)
  SELECT 'r' || n, 'ingest', '2026-09-01', :home || '/logs/' || n || '.log', 'Could not open ' || :home || '/x.txt'
  FROM numbers`;

const FACTS = `${numbersBelow(PLANTED_FACTS)}
  INSERT INTO bible_facts (id, subject_kind, subject_ref, field, origin)
  SELECT 'f' || n, 'character', 'Varrick', 'field-' || n, 'authored' FROM numbers`;

export interface SentBundle extends PlantedSeries {
  file: string;
  manifest: BundleManifest;
  walBytes: number;
}

export const isSidecar = (name: string): boolean => /-(wal|shm)$/.test(name);

export async function exportVarrick(root: string): Promise<SentBundle> {
  const planted = { ...(await plantSeries(root, 'Varrick', 'varrick', ROWS)), appVersion: '9.9.9' };
  const files = {
    [`media/${PICTURE.name}`]: PICTURE.content,
    'screenwriters/episodes/01.md': '# Chapter One\n',
    'taleweft.pre-19-06.db': Buffer.alloc(4096, 7),
  };
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(planted.seriesDir, path)), { recursive: true });
    writeFileSync(join(planted.seriesDir, path), content);
  }
  const file = join(root, 'varrick.kelmobundle');
  // While this connection is open, what it writes stays in the write-ahead log.
  return runInSeriesContext(planted.sourceDbPath, async () => {
    getRawDatabase().exec(FACTS).prepare(RUNS).run({ home: homedir() });
    const walBytes = statSync(`${planted.sourceDbPath}-wal`).size;
    await writeBundle({ ...planted, destFile: file });
    return { ...planted, file, manifest: await readBundleManifest(file), walBytes };
  });
}

/** The shortest of several times: a busy machine only ever adds to one. */
async function fastestMs(job: (attempt: number) => Promise<unknown>): Promise<number> {
  let fastest = Number.POSITIVE_INFINITY;
  for (let attempt = 0; attempt < 3; attempt += 1) {
    const began = performance.now();
    await job(attempt);
    fastest = Math.min(fastest, performance.now() - began);
  }
  return fastest;
}

function checkEntries({ ok }: Recorder, { file, manifest }: SentBundle): void {
  const magic = readFileSync(file).subarray(0, 2).join();
  const paths = manifest.entries.map(({ path }) => path);
  ok(
    '1. the bundle is gzip on the wire and its manifest parses',
    magic === '31,139' && manifest.formatVersion === 1 && manifest.appVersion === '9.9.9',
    `magic=${magic} fmt=${manifest.formatVersion}`,
  );
  ok(
    '2. entries are exactly the database + media/ + screenwriters/, nothing else',
    paths.join() === `${BUNDLE_DB_ENTRY},media/abc123.png,screenwriters/episodes/01.md`,
    paths,
  );
  ok(
    '3. the stray taleweft.pre-19-06.db is ABSENT (enumerate, never copy a directory)',
    !paths.slice(1).some((path) => path.endsWith('.db') || isSidecar(path)),
    paths,
  );
  ok(
    '16. no graph artefact travels — the graph is :memory: and rebuilt from SQLite at boot',
    !paths.some((path) => /\.(kuzu|lbug|ladybug)$|graph/i.test(path)),
    paths,
  );
}

export async function checkContents(recorder: Recorder, sent: SentBundle, root: string): Promise<void> {
  const { ok } = recorder;
  const { file, walBytes } = sent;
  checkEntries(recorder, sent);

  const { manifest, dir } = await extractBundle(file, join(root, 'peek'));
  const names = readdirSync(dir);
  const [bundled, source] = [join(dir, BUNDLE_DB_ENTRY), sent.sourceDbPath].map((db) => countIn(db, 'bible_facts'));
  ok(
    '4. ⭐ un-checkpointed -wal content TRAVELS (VACUUM INTO, not a file copy)',
    walBytes > 0 && bundled === source && source === PLANTED_FACTS,
    pairs({ walBytes, bundled, source }),
  );
  ok('5. the bundle names no sidecar, and the extracted copy has none beside it', !names.some(isSidecar), names);
  ok(
    '6a. every entry carries a sha256 and the extract verified all of them',
    manifest.entries.every(({ sha256 }) => /^[0-9a-f]{64}$/.test(sha256)),
    manifest.entries,
  );

  const { payload } = unpackBundle(file);
  const readable = [SEALED_KEY, 'AI_Tools', `${homedir()}/`].filter((text) => payload.includes(text));
  ok(
    '14c. no byte of the bundle still spells a deleted key or a folder of the sender',
    readable.length === 0,
    readable,
  );

  const at = payload.length - 20;
  payload.writeUInt8(payload.readUInt8(at) ^ 0xff, at);
  const corrupt = join(root, 'corrupt.kelmobundle');
  writeFileSync(corrupt, packBundle({ manifest, payload }));
  const refusal = await failureOf(extractBundle(corrupt, join(root, 'corrupt-out')));
  ok(
    '6. a single flipped payload byte is REFUSED by the integrity check',
    refusal.includes('integrity check failed for media/abc123.png'),
    refusal || 'no throw',
  );
}

/** On a bundle so large that no load on the machine makes up the difference. */
export async function checkPreviewIsCheap({ ok }: Recorder, root: string): Promise<void> {
  const large = await plantSeries(root, 'Large', 'large', 'CREATE TABLE ballast AS SELECT zeroblob(32000000)');
  const { destFile } = await writeBundle({ ...large, destFile: join(root, 'large.kelmobundle') });
  const preview = await fastestMs(() => readBundleManifest(destFile));
  const extract = await fastestMs((attempt) => extractBundle(destFile, join(root, 'timing-out', String(attempt))));
  ok(
    '17. readBundleManifest does NOT inflate the payload (cheaper than a full extract)',
    preview < extract,
    `preview=${preview.toFixed(1)}ms extract=${extract.toFixed(1)}ms`,
  );
}
