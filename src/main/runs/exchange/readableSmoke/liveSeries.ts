/*
 * Tries the readable export and import on up to two real series found in the application data
 * folder. Each one's database files are copied under the given root, the copy is written out as a
 * markdown file, and that file is imported as a new series. The tables of the copy and the import
 * are then compared, and hashes taken before and after show whether the live files changed.
 */
import { copyFileSync, existsSync, mkdirSync, readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { applicationDataFolder } from '../../../../../desktop';
import { countRecords } from '../../../../shared/exchange/readable/format';
import { createDatabase } from '../../../db/database';
import { writeReadable } from '../../../services/exchange/readable/readableFile';
import { importReadable } from '../../../services/exchange/readable/readableImport';
import { seriesPaths } from '../../../services/series/seriesFolders';
import type { Recorder } from '../../kit/selfCheck';
import { type Comparison, compareCarried, databaseFiles, differences, hashOf, MADE_BY } from './fixture';

const SERIES_TRIED = 2;

const tableLine = ({ table, source, imported, same }: Comparison): string =>
  same ? `      same   ${table} ${source}` : `      DIFFER ${table} ${source} → ${imported}`;

/** Sends copies of this computer's own series out and back. Their files are only copied and hashed. */
export async function checkLiveSeries({ ok }: Recorder, root: string, userDataDir: string): Promise<void> {
  const home = join(applicationDataFolder(), 'taleweft');
  // A missing series folder gives an empty list. Dot names and folders without a database are
  // dropped before the slice, so they don't use up one of the two places.
  const slugs = (existsSync(join(home, 'series')) ? readdirSync(join(home, 'series')) : [])
    .filter((slug) => !slug.startsWith('.') && existsSync(seriesPaths(home, slug).dbPath))
    .slice(0, SERIES_TRIED);
  if (slugs.length === 0) console.log('  · live series: not on this machine — part B skipped for it (not counted)');

  for (const slug of slugs) {
    const live = seriesPaths(home, slug).dbPath;
    // A function rather than a value, because the same reading is needed again after the import;
    // the list of files is asked for anew each time.
    const hashes = (): string => databaseFiles(live).map(hashOf).join('|');
    const before = hashes();
    const folder = join(root, 'copies', slug);
    mkdirSync(folder, { recursive: true });
    // Each file keeps its base name, since SQLite looks for a write-ahead log beside the database
    // under the database's own name.
    for (const path of databaseFiles(live)) copyFileSync(path, join(folder, basename(path)));
    const sourceDbPath = join(folder, basename(live));
    await createDatabase(sourceDbPath, () => undefined);

    const file = join(root, `${slug}-readable.md`);
    const series = { name: `${slug} copy`, description: '' };
    const began = Date.now();
    const { bytes, records } = await writeReadable({ series, sourceDbPath, destFile: file, madeBy: MADE_BY });
    const exported = Date.now();
    const imported = await importReadable({ file, userDataDir, nameOverride: `${slug} round trip` });
    console.log(
      `  · ${slug}: ${(bytes / 1024 ** 2).toFixed(1)} MB · ${Object.keys(records).length} kinds · ${countRecords(records)} records · export ${exported - began} ms · import ${Date.now() - exported} ms · ${imported.queued} waiting for approval`,
    );
    const compared = compareCarried(sourceDbPath, imported.series.dbPath, ['documents']);
    // Tables empty on both sides are left out of the printout only; they stay in the comparison
    // that check 25 judges.
    for (const table of compared) if (table.source > 0 || table.imported > 0) console.log(tableLine(table));
    ok(`25-${slug}. every carried table comes back row for row`, differences(compared) === '', differences(compared));
    ok(`26-${slug}. the live series is unchanged (db/wal/shm hashed)`, hashes() === before);
  }
}
