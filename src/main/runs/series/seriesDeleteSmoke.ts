/*
 * Plants two series in a temporary registry, exports one and then deletes it, and checks that its
 * export is complete and that the other series is untouched. The order matters: the export needs
 * the target's database before the purge removes it, and the last check borrows the surviving
 * series to build a record that has to be refused. What the checks share is the user data folder,
 * the registry and the two planted records.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { messageOf } from '../../../shared/common/unknownValues';
import type { SeriesRecord } from '../../../shared/types/app/series';
import { createSeries, getSeries, listSeries } from '../../db/queries/series/series';
import { exportSeries } from '../../services/series/seriesExport';
import { purgeSeries } from '../../services/series/seriesPurge';
import type { Closing, Outcome } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withTemporaryRegistry } from '../kit/series';

/** Deleting a series: the copy that is offered first is whole, and the delete takes that series and nothing else. */

function plantSeries(userData: string, slug: string, name: string): SeriesRecord {
  // The layout on disk has to match the dbPath and slug in the record, because the delete checks
  // look for the folder by slug and for the database by path.
  const folder = join(userData, 'series', slug);
  const screenwriters = join(folder, 'screenwriters');
  mkdirSync(screenwriters, { recursive: true });
  const dbPath = join(folder, 'taleweft.db');
  new Database(dbPath).exec('CREATE TABLE placeholder (x)').close();
  writeFileSync(join(screenwriters, 'notes.md'), `# ${name}\n`);
  return createSeries(`id-${slug}`, { name }, slug, dbPath, screenwriters);
}

/**
 * Two documents give the export its expected count. location_profiles exists but stays empty,
 * which lets the export show that a domain without rows produces no file.
 */
function fillTarget(dbPath: string): void {
  new Database(dbPath)
    .exec(`
      CREATE TABLE documents (id TEXT, title TEXT, content TEXT);
      CREATE TABLE character_profiles (name TEXT, description TEXT);
      CREATE TABLE bible_facts (subject TEXT, field TEXT, asserted_value TEXT);
      CREATE TABLE location_profiles (name TEXT);
      INSERT INTO documents VALUES
        ('d1', 'Chapter One', 'The fog came in.'),
        ('d2', 'Chapter Two', 'Varrick counts the ships again.');
      INSERT INTO character_profiles VALUES ('Varrick', 'A lamplighter by trade.');
      INSERT INTO bible_facts VALUES ('Varrick', 'trait', 'observant')`)
    .close();
}

/**
 * A missing folder or file reads as empty, so an incomplete export fails its checks instead of
 * throwing halfway through them.
 */
const filesIn = (folder: string): string[] => (existsSync(folder) ? readdirSync(folder) : []);
const textOf = (file: string): string => (existsSync(file) ? readFileSync(file, 'utf8').trim() : '');

async function checkExport(target: SeriesRecord, destination: string, { ok }: Recorder): Promise<void> {
  const { destPath, documentCount, bibleFiles } = await exportSeries(target, destination);
  const source = join(destPath, 'source');
  const files = filesIn(source);
  ok(
    'export: one source .md per document (2)',
    documentCount === 2 && files.length === 2,
    `count=${documentCount} files=${files.length}`,
  );
  // `every` is true for an empty list, so without the length test an export that wrote no files
  // would pass.
  ok(
    'export: each source file non-empty',
    files.length > 0 && files.every((file) => textOf(join(source, file)) !== ''),
  );
  ok(
    'export: populated bible domains written (characters + bible-facts)',
    bibleFiles.includes('characters.md') && bibleFiles.includes('bible-facts.md'),
    bibleFiles.join(','),
  );
  ok(
    'export: characters.md non-empty + names Varrick',
    textOf(join(destPath, 'bible', 'characters.md')).includes('Varrick'),
  );
  ok(
    'export[non-vacuity]: EMPTY location_profiles produced NO file',
    !bibleFiles.includes('locations.md') && !existsSync(join(destPath, 'bible', 'locations.md')),
    bibleFiles.join(','),
  );
}

function checkDelete(target: SeriesRecord, keeper: SeriesRecord, userData: string, { ok }: Recorder): void {
  // SQLite uses these names beside a database in WAL mode. They are planted only after the export
  // has read the database.
  const sidecars = [`${target.dbPath}-wal`, `${target.dbPath}-shm`];
  for (const sidecar of sidecars) writeFileSync(sidecar, 'stray');
  // Counted directly before the purge, so the check rests on the difference and not on how many
  // series the registry holds.
  const before = listSeries().length;
  purgeSeries(target, userData);
  const after = listSeries().length;
  ok('delete: series dir removed from disk', !existsSync(join(userData, 'series', target.slug)));
  ok('delete: -wal/-shm sidecars gone with the dir', !sidecars.some(existsSync));
  ok('delete: registry row count dropped by exactly 1', after === before - 1, `before=${before} after=${after}`);
  ok('delete: getSeries(target) is now null', getSeries(target.id) === null);
  ok(
    'delete[non-vacuity]: sibling series dir SURVIVES',
    existsSync(join(userData, 'series', keeper.slug)) && existsSync(keeper.dbPath),
  );
  // The slug is compared through `?.`, so a missing row gives undefined and fails.
  ok('delete[non-vacuity]: sibling registry row SURVIVES', getSeries(keeper.id)?.slug === keeper.slug);
}

function checkGuard(keeper: SeriesRecord, userData: string, { ok }: Recorder): void {
  // This folder lies inside the user data but beside its series folder, so being somewhere under
  // userData must not be enough to permit a delete.
  const outside = join(userData, 'evil');
  const precious = join(outside, 'precious.txt');
  mkdirSync(outside);
  writeFileSync(precious, 'do not delete');
  let refused = false;
  try {
    // The copied record changes id, slug and path together. Its x.db is never created, so the
    // refusal has to come from where the path points.
    purgeSeries({ ...keeper, id: 'id-evil', slug: 'evil', dbPath: join(outside, 'x.db') }, userData);
  } catch {
    refused = true;
  }
  ok('guard[non-vacuity]: out-of-root dbPath REFUSED (throws)', refused);
  // A throw alone would not show that the refusal came before any deletion; the surviving file
  // does.
  ok('guard[non-vacuity]: the out-of-root file was NOT removed', existsSync(precious));
}

/**
 * Passing and failing runs share one format, passed before failed: 13 passes and no failure print
 * "SERIES_DELETE 13 0".
 */
const totals = ({ name, passed, failed }: Outcome): string => `${name} ${passed} ${failed}`;

const closing: Closing = {
  passed: totals,
  failed: totals,
  escaped: { line: (failure, { name }) => `${name}_SMOKE_FAIL: ${messageOf(failure)}`, label: 'threw' },
};

const RUN: SelfCheckOptions = {
  name: 'SERIES_DELETE',
  banner: 'SERIES_DELETE smoke — delete purges disk+registry, export dumps source+bible (20-15)',
  closing,
};

export const runSeriesDeleteSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withTemporaryRegistry(async (userData) => {
      // Only the target is filled, since the keeper is never exported and merely has to survive.
      // The export goes to a folder outside `series`, apart from what the purge removes.
      const target = plantSeries(userData, 'junk', 'Junk Corpus');
      const keeper = plantSeries(userData, 'keep', 'Keeper Corpus');
      fillTarget(target.dbPath);
      await checkExport(target, join(userData, 'exports'), recorder);
      checkDelete(target, keeper, userData, recorder);
      checkGuard(keeper, userData, recorder);
    }),
  );
