/*
 * Imports the planted bundle repeatedly into one root and checks what each attempt leaves on disk
 * and in the registry. The first import must arrive whole and without the sender's private rows,
 * the second must settle beside it, and the doctored ones must leave nothing. The steps build on
 * each other: the second needs the first one's slug to be taken, and the failures are measured
 * against the state after both.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { BUNDLE_DB_ENTRY } from '../../../../shared/exchange/bundleFormat';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import { listSeries } from '../../../db/queries/series/series';
import { importBundle } from '../../../services/exchange/bundle/importBundle';
import { mediaRootFor, resolveMediaPath } from '../../../services/pictures/mediaStore';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { countIn, failureOf, packBundle, unpackBundle, valueIn } from '../fixtures';
import { isSidecar, PICTURE, PLANTED_FACTS, type SentBundle, SOURCE_PATH } from './export';

/**
 * The order matters, because the counts are joined and compared by position: two characters, one
 * location, one prop, 400 facts and one document.
 */
const COUNTED = ['character_profiles', 'location_profiles', 'prop_profiles', 'bible_facts', 'documents'];

function checkArrival({ ok }: Recorder, sent: SentBundle, series: SeriesRecord, root: string): void {
  const { dbPath } = series;
  const folder = join(root, 'series', series.slug);
  // Before anything reads the database, which makes sidecars.
  const listing = readdirSync(folder);
  const counts = COUNTED.map((table) => countIn(dbPath, table));
  ok('7. the round trip preserves every domain count', counts.join() === `2,1,1,${PLANTED_FACTS},1`, counts);
  ok(
    "8. the registry row holds the IMPORTER's exact paths, and the database is really at them",
    dbPath === join(folder, BUNDLE_DB_ENTRY) &&
      series.screenwritersDir === join(folder, 'screenwriters') &&
      existsSync(dbPath),
    dbPath,
  );
  // The id can only match if the one supplied by the first import call reached the registry row.
  ok(
    '9. the imported series gets a NEW id, and the directory carries no sidecars',
    series.id === 'imported-id-1' && !listing.some(isSidecar),
    pairs({ id: series.id, listing }),
  );

  // Source first, arrival second, so '1,0' below means that the row exists at the sender and is
  // gone from the imported copy. Looking at both rules out passing because the row was never
  // planted.
  const both = [sent.sourceDbPath, dbPath];
  const keys = both.map((db) => countIn(db, 'saved_credentials'));
  ok('14. a saved_credentials row does NOT survive the export', keys.join() === '1,0', keys);
  const batches = both.map((db) => countIn(db, 'sent_batches'));
  ok('14a. nor does a batch that only such a key can fetch', batches.join() === '1,0', batches);
  // The planted path uses backslashes, so it has to be cut down to 'x.txt' on systems whose own
  // separator is a slash as well.
  const [source, travelled] = both.map((db) => valueIn(db, 'SELECT source_path FROM documents'));
  ok(
    "14b. documents.source_path travels as a BASENAME — the sender's drive layout does not",
    source === SOURCE_PATH && travelled === 'x.txt',
    pairs({ source, travelled }),
  );
  const resolved = resolveMediaPath(mediaRootFor(dbPath), PICTURE.name);
  ok(
    '15. media round-trips content-addressed and resolves under the NEW root, unrewritten',
    resolved === join(folder, 'media', PICTURE.name) && readFileSync(resolved, 'utf8') === PICTURE.content,
    pairs({ resolved }),
  );
}

/**
 * Expects the first import to hold the slug 'varrick' already, with one row in the registry. The
 * same file then has to land as 'varrick-imported' and bring the count to two.
 */
async function checkSecondImport({ ok }: Recorder, file: string, first: SeriesRecord, root: string): Promise<void> {
  // Read before the second import, so that any write into the first database shows up as a byte
  // difference.
  const before = readFileSync(first.dbPath);
  const { series, slugChanged, originalSlug } = await importBundle({ file, userDataDir: root });
  ok(
    '10. a slug collision lands on a NEW free slug and reports the change',
    series.slug === 'varrick-imported' && slugChanged && originalSlug === 'varrick' && listSeries().length === 2,
    pairs({ slug: series.slug, changed: slugChanged, count: listSeries().length }),
  );
  ok(
    "11. the FIRST import's corpus is byte-identical after the second — nothing merged into it",
    before.equals(readFileSync(first.dbPath)) &&
      dirname(series.dbPath) === join(root, 'series', series.slug) &&
      existsSync(series.dbPath),
    pairs({ second: series.dbPath }),
  );
}

async function checkFailures({ ok }: Recorder, sent: SentBundle, root: string): Promise<void> {
  // Puts the registry count and the folder names into one string, so a leftover row or a leftover
  // folder makes it differ from the reading taken before the failures.
  const installed = (): string => [listSeries().length, ...readdirSync(join(root, 'series'))].join();
  const before = installed();
  // Two things must hold: the message contains the expected words, so that an unrelated error does
  // not pass, and the installed state is what it was. Each call overwrites the same doctored file.
  async function refused(label: string, bytes: Buffer, words: string, newId?: () => string): Promise<void> {
    const file = join(root, 'doctored.kelmobundle');
    writeFileSync(file, bytes);
    const refusal = await failureOf(importBundle({ file, userDataDir: root, newId }));
    ok(label, refusal.includes(words) && installed() === before, `${refusal || 'no throw'} · ${installed()}`);
  }

  const whole = readFileSync(sent.file);
  // Keeps the first 60 percent of the bytes, so the compressed stream breaks off before its end.
  const cut = whole.subarray(0, Math.floor(whole.length * 0.6));
  await refused('12. a failed import leaves NO registry row and NO directory behind', cut, 'Bundle is truncated');
  // The bundle itself is intact here; the failure comes from the id callback, which throws the
  // very words the check looks for.
  await refused(
    '12b. a failing registry write takes the corpus directory down with it (no orphaned corpus)',
    whole,
    'registry write failed',
    () => {
      throw new Error('registry write failed');
    },
  );
  // Only the table list is changed and the format version stays as it was, so the refusal has to
  // come from the unknown name.
  const future = unpackBundle(sent.file);
  future.manifest.tables.push('a_table_from_a_future_build');
  await refused(
    '13. 🔴 a bundle declaring an unknown TABLE is refused (and the table is named), version equal',
    packBundle(future),
    'a_table_from_a_future_build',
  );
}

/**
 * The fixed id is given to this first import alone; check 9 looks for it.
 */
export async function checkImports(recorder: Recorder, sent: SentBundle, root: string): Promise<void> {
  const { series } = await importBundle({ file: sent.file, userDataDir: root, newId: () => 'imported-id-1' });
  checkArrival(recorder, sent, series, root);
  await checkSecondImport(recorder, sent.file, series, root);
  await checkFailures(recorder, sent, root);
}
