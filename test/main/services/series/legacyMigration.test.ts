import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, expect, test } from 'vitest';
import { createSeries, getActiveSeries, getSeries, listSeries } from '../../../../src/main/db/queries/series/series';
import { closeRegistry, initRegistry } from '../../../../src/main/db/registry';
import { inTransactionOn } from '../../../../src/main/db/transaction';
import { closeStores, openLastSeries, openRegistry } from '../../../../src/main/openStores';
import { withTemporaryFolder } from '../../../../src/main/runs/kit/series';
import { migrateExistingData } from '../../../../src/main/services/series/legacyMigration';
import { seriesPaths } from '../../../../src/main/services/series/seriesFolders';

afterEach(closeRegistry);

const linesOf = (path: string): unknown => {
  const database = new Database(path, { readonly: true });
  try {
    return database.prepare('SELECT count(*) FROM lines').pluck().get();
  } finally {
    database.close();
  }
};

/** One row in the file, 500 only in the log beside it, as after a crash of the program that wrote them. */
function leaveUnfoldedDatabase(path: string): void {
  const database = new Database(`${path}.open`);
  database.pragma('journal_mode = WAL');
  database.pragma('wal_autocheckpoint = 0');
  database.exec('CREATE TABLE lines (text); INSERT INTO lines VALUES (0); PRAGMA wal_checkpoint(TRUNCATE)');
  inTransactionOn(database, () => {
    for (let line = 0; line < 500; line += 1) database.prepare('INSERT INTO lines VALUES (?)').run(line);
  });
  for (const sidecar of ['', '-wal']) writeFileSync(path + sidecar, readFileSync(`${path}.open${sidecar}`));
  database.close();
}

test('the old single database arrives with its log, once, and nothing that is there is lost', () =>
  withTemporaryFolder((folder) => {
    initRegistry(':memory:');
    expect(migrateExistingData(folder)).toBeNull();

    const legacy = join(folder, 'plotkiln.db');
    leaveUnfoldedDatabase(legacy);
    const before = readFileSync(legacy);
    const seriesFolder = join(folder, 'series', 'kelmo');
    mkdirSync(seriesFolder, { recursive: true });
    writeFileSync(join(seriesFolder, 'plotkiln.db'), 'the story of a lost registry');
    writeFileSync(join(seriesFolder, 'plotkiln.db-wal'), 'its last pages');

    const id = migrateExistingData(folder) as string;
    const series = getSeries(id);
    expect([series?.slug, getActiveSeries()]).toEqual(['kelmo', id]);
    expect(linesOf(series?.dbPath as string)).toBe(501);
    expect(readFileSync(legacy)).toEqual(before);
    const kept = readdirSync(seriesFolder).filter((name) => /^plotkiln-.*\.db(-wal)?$/.test(name));
    expect(kept.map((name) => readFileSync(join(seriesFolder, name), 'utf8'))).toEqual([
      'the story of a lost registry',
      'its last pages',
    ]);

    expect(migrateExistingData(folder)).toBeNull();
  }));

test.each([
  { left: 'an empty copy', row: false },
  { left: 'an empty copy that is listed', row: true },
])('where a power cut left $left, the old single database is copied again', ({ row }) =>
  withTemporaryFolder((folder) => {
    leaveUnfoldedDatabase(join(folder, 'plotkiln.db'));
    openRegistry(folder);
    const { dbPath, screenwritersDir } = seriesPaths(folder, 'kelmo', 'plotkiln.db');
    mkdirSync(screenwritersDir, { recursive: true });
    writeFileSync(dbPath, '');
    if (row) createSeries('kelmo', { name: 'Kelmo' }, 'kelmo', dbPath, screenwritersDir);

    expect(openRegistry(folder)).toBeNull();
    expect(migrateExistingData(folder)).toBe(listSeries()[0]?.id);
    expect([listSeries().length, linesOf(dbPath)]).toEqual([1, 501]);
  }),
);

test('an old single database that is damaged keeps nobody out', () =>
  withTemporaryFolder((folder) => {
    const legacy = join(folder, 'plotkiln.db');
    writeFileSync(legacy, 'no database at all, '.repeat(100));
    openRegistry(folder);
    expect(openLastSeries(folder)?.message).toContain(`could not be copied from ${legacy}`);
    expect(listSeries()).toEqual([]);
    closeStores();
  }));
