/*
 * Exports the open series as a bundle, a collection and a readable file, and tells whether the
 * probe table and the archive went along. The first two are unpacked again and their database is
 * opened; for the readable file, the writer's own account of carried and excluded tables is used.
 * `measureEntryCost` must have run on the same database, because the probe table is trimmed here
 * before the exports start.
 */
import { dirname, join } from 'node:path';
import { BUNDLE_DB_ENTRY } from '../../../../../shared/exchange/bundleFormat';
import { getRawDatabase, readSeriesFile } from '../../../../db/database';
import { rowCount, tableExists } from '../../../../db/upgrade/probes';
import { extractBundle } from '../../../../services/exchange/bundle/extractBundle';
import { type WrittenBundle, writeBundle } from '../../../../services/exchange/bundle/writeBundle';
import { writeCollection } from '../../../../services/exchange/collections';
import { type WrittenReadable, writeReadable } from '../../../../services/exchange/readable/readableFile';
import { answerOf, type Transcript } from '../../../kit/realSeries';
import { PROBE_TABLE } from './rewrite';

/** Whether a table that the exports have never heard of leaves with the series. */

const ARCHIVE = 'superseded_records';

async function lookInto({ destFile }: WrittenBundle, outFolder: string): Promise<string> {
  const { dir } = await extractBundle(destFile, outFolder);
  return readSeriesFile(join(dir, BUNDLE_DB_ENTRY), () => {
    // The handle is fetched inside the callback, where the unpacked file is the one being read;
    // taken outside, it would be that of the source series.
    const raw = getRawDatabase();
    return `probe table ${tableExists(raw, PROBE_TABLE) ? 'PRESENT' : 'absent'} · ${ARCHIVE} ${rowCount(raw, ARCHIVE)}`;
  });
}

function stateIn({ records, excluded }: WrittenReadable, table: string): string {
  // Carried wins over excluded, and a table in neither list is reported as not mentioned, which
  // tells a deliberate exclusion from a table the writer does not know.
  if (table in records) return `carried (${records[table]})`;
  return table in excluded ? `excluded: "${excluded[table]}"` : 'not mentioned';
}

export async function measureTravel(slug: string, folder: string, say: Transcript['say']) {
  const raw = getRawDatabase();
  // One row is enough to see whether the table travels. On an empty table `min(id)` is NULL, the
  // comparison is never true and nothing is deleted.
  raw.exec(`DELETE FROM ${PROBE_TABLE} WHERE id > (SELECT min(id) FROM ${PROBE_TABLE})`);
  // Moves what is still in the write-ahead log into the database file, because the exports are
  // given its path and a plain copy of that file would lack the latest writes.
  raw.pragma('wal_checkpoint(TRUNCATE)');
  const pathOf = (ending: string) => join(folder, slug + ending);
  const source = {
    series: { name: slug, slug: `${slug}-measure`, description: '' },
    sourceDbPath: raw.name,
    seriesDir: dirname(raw.name),
    tempDir: folder,
    appVersion: 'measure',
  };

  // Each export has its own target and its own folder to unpack into: for a slug `north` these are
  // `north.kelmobundle` and `north-bundle-out`. The results therefore do not overwrite one
  // another.
  const bundle = await answerOf(async () =>
    lookInto(await writeBundle({ ...source, destFile: pathOf('.kelmobundle') }), pathOf('-bundle-out')),
  );
  const collection = await answerOf(async () => {
    const options = { ...source, destFile: pathOf('.kelmocollection'), name: `${slug} measure`, license: 'MIT' };
    return lookInto(await writeCollection(options), pathOf('-collection-out'));
  });
  const readable = await answerOf(async () => {
    const written = await writeReadable({ ...source, destFile: pathOf('.md'), madeBy: 'measure' });
    return `probe: ${stateIn(written, PROBE_TABLE)} · ${ARCHIVE}: ${stateIn(written, ARCHIVE)}`;
  });
  say(`\n── does a new table travel?  bundle: ${bundle} · collection: ${collection} · readable: ${readable}`);
  return { bundle, collection, readable };
}
