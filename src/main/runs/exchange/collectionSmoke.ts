/*
 * Saves a planted series as a collection and as a plain bundle, installs both in a temporary
 * folder and compares what arrives. The collection has to carry its settings and leave out typing
 * that was never saved, while the bundle has to do the opposite. In between, bad options must be
 * refused without leaving a file, and the source database must keep its digest through the writes.
 * A second series without any readings covers the empty case.
 */
import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { COLLECTION_EXTENSION } from '../../../shared/exchange/bundleFormat';
import { readInstalledCollection } from '../../db/queries/exchange/seriesTexts';
import { sha256File } from '../../files/filePieces';
import { readBundleManifest } from '../../services/exchange/bundle/extractBundle';
import { importBundle } from '../../services/exchange/bundle/importBundle';
import { writeBundle } from '../../services/exchange/bundle/writeBundle';
import { writeCollection } from '../../services/exchange/collections';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withTemporaryRegistry } from '../kit/series';
import { COUNTED_ASSERTIONS, countIn, failureOf, type PlantedSeries, plantSeries } from './fixtures';

/**
 * The row in typed_chapters stands for typing that was never saved, and the last import check
 * looks for it. The two content hashes are set by hand, so the listed texts can be recognised.
 */
const ROWS = `
  INSERT INTO documents (id, title, content, content_hash, source_path) VALUES
    ('d1', 'The Book.txt', 'The tide came in twice that night.', 'hash-book', 'book.txt'),
    ('d2', 'Notes.md', 'Notes about the book.', 'hash-notes', 'notes.md');
  INSERT INTO record_saves (id, subject_kind, subject_ref, snapshot, source, saved_at)
    VALUES ('s1', 'character', 'Mara', '{}', 'yours', '2026-09-05');
  INSERT INTO drafts (filename, content) VALUES ('draft-1.md', 'A draft of mine');
  INSERT INTO books (id, number, title) VALUES ('b1', 1, 'The Book');
  INSERT INTO chapters (id, book_id, number, title) VALUES ('c1', 'b1', 1, 'Fog');
  INSERT INTO typed_chapters (chapter_id, body) VALUES ('c1', 'Never saved.');`;

/**
 * The run r2 is inserted before r1 but started later, so the order of the models has to come from
 * the start times: the three of r1, then the one that r2 adds. The model claude-haiku-4-5 is in
 * both and is listed once. The runs r3, with 0 passages, and r4, with an empty provider, must not
 * count.
 */
const READS = `
  INSERT INTO ingestion_runs (id, document_id, kind, provider, models_used, started_at, chunks_submitted) VALUES
    ('r2', 'd2', 'ingest', 'ollama', '["qwen2.5:latest", "claude-haiku-4-5"]', '2026-09-02T10:00:00Z', 3),
    ('r1', 'd1', 'ingest', 'anthropic', '["claude-haiku-4-5", "claude-sonnet-4-6", "claude-opus-4-8"]',
      '2026-09-01T10:00:00Z', 12),
    ('r3', 'd1', 'ingest', 'ollama', '["cancelled-model"]', '2026-09-03T10:00:00Z', 0),
    ('r4', 'd1', 'ingest', '', '["unnamed-model"]', '2026-09-04T10:00:00Z', 5);`;

async function checkSaving({ ok }: Recorder, book: PlantedSeries, destFile: string): Promise<void> {
  const options = { ...book, destFile, name: '  The Book, read twice ', license: 'Commercial' };
  const { indexEntry } = await writeCollection(options);
  // The settings are read back from the written file, so the checks cover what a recipient gets.
  // The defaults let a manifest without a collection fail the checks instead of throwing.
  const { name, license, models = [], texts = [], reads = [] } = (await readBundleManifest(destFile)).collection ?? {};
  ok('1a. the name is trimmed, the licence kept', name === 'The Book, read twice' && license === 'Commercial', name);
  ok(
    '1b. each model once, in the order of the readings',
    models.join() === 'claude-haiku-4-5,claude-sonnet-4-6,claude-opus-4-8,qwen2.5:latest',
    models,
  );
  // Sorted because the order of the texts is not part of what is checked.
  const hashes = texts.map(({ contentHash }) => contentHash).sort();
  ok('1c. both texts are listed', hashes.join() === 'hash-book,hash-notes', hashes);
  ok('2. a run without passages or without a provider is no reading', reads.length === 2, reads);
  // Size and digest are worked out again from the file on disk, so the entry can't pass by
  // agreeing with itself.
  ok(
    '8. the index entry describes the saved file',
    indexEntry.file === `the-book${COLLECTION_EXTENSION}` &&
      indexEntry.bytes === statSync(destFile).size &&
      indexEntry.sha256 === (await sha256File(destFile)),
    indexEntry,
  );
}

/**
 * Both refusals use the same destination. The second check can rely on it being free because the
 * first one requires that nothing was written there.
 */
async function checkRefusals({ ok }: Recorder, book: PlantedSeries, destFile: string): Promise<void> {
  const unlicensed = await failureOf(writeCollection({ ...book, destFile, name: 'x', license: 'GPL' }));
  ok('3. another licence is refused', unlicensed.includes('MIT or Commercial') && !existsSync(destFile), unlicensed);
  const unnamed = await failureOf(writeCollection({ ...book, destFile, name: '   ', license: 'MIT' }));
  ok('4. a blank name is refused', unnamed !== '' && !existsSync(destFile));
}

async function checkCollections(recorder: Recorder, root: string): Promise<void> {
  const { ok } = recorder;
  const book = await plantSeries(root, 'The Book', 'the-book', ROWS + READS);
  // Taken before the first write, so that check 5 can show that saving leaves the source file as
  // it was.
  const before = await sha256File(book.sourceDbPath);
  const out = (name: string): string => join(root, 'out', name);
  const [collection, bundle] = [out(`the-book${COLLECTION_EXTENSION}`), out('the-book.kelmobundle')];

  await checkSaving(recorder, book, collection);
  await checkRefusals(recorder, book, out('bad.kelmocollection'));
  const { manifest } = await writeBundle({ ...book, destFile: bundle });
  // Tests for the key itself, since a key that is present with an undefined value would be a
  // different manifest.
  ok('9a. a plain bundle has no collection settings', !('collection' in manifest), manifest.collection);
  ok('5. source sha256 unchanged after three writes', before === (await sha256File(book.sourceDbPath)));

  const installed = await importBundle({ file: collection, userDataDir: root });
  const { dbPath } = installed.series;
  const settings = readInstalledCollection(dbPath);
  // Comparing the JSON texts makes the order of the keys count as well as their values.
  ok(
    '6. the installed series keeps the settings, key for key',
    settings !== null && JSON.stringify(settings) === JSON.stringify(installed.manifest.collection),
    settings,
  );
  ok('7. History and drafts travel', countIn(dbPath, 'record_saves') === 1 && countIn(dbPath, 'drafts') === 1);
  const plain = await importBundle({ file: bundle, userDataDir: root });
  ok('9b. a plain import holds no Settings', readInstalledCollection(plain.series.dbPath) === null);
  // The one typed chapter must be in the import of the bundle, a count of 1, and gone from that of
  // the collection, a count of 0.
  ok(
    '11. typing that was never saved is in a backup, and not in what is shared',
    countIn(plain.series.dbPath, 'typed_chapters') === 1 && countIn(dbPath, 'typed_chapters') === 0,
  );

  // Planted without the reading runs, so models and reads must both be empty while the two texts
  // are still listed.
  const bare = await plantSeries(root, 'Bare', 'bare', ROWS);
  const saved = await writeCollection({ ...bare, destFile: out('bare.kelmocollection'), name: 'Bare', license: 'MIT' });
  const { models, reads, texts } = saved.settings;
  ok('10. an unread series lists its texts alone', models.length + reads.length === 0 && texts.length === 2, models);
}

/**
 * The planted series, the written files and the imports all lie under the temporary root.
 */
export const runCollectionSmoke = (): Promise<number> =>
  selfCheck(
    { name: 'COLLECTION_SMOKE', banner: '═══ KELMO_COLLECTION_SMOKE (83-01) ═══', closing: COUNTED_ASSERTIONS },
    (recorder) => withTemporaryRegistry((root) => checkCollections(recorder, root)),
  );
