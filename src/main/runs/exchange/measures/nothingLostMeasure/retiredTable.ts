/*
 * Plants a retired table in a copy of one series, bundles that copy and tries to import the
 * bundle. The order is fixed: the table must be in the database before the bundle is written, so
 * that the manifest can list it. Whether it was listed and how the import ended are both returned
 * as findings.
 */
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { messageOf } from '../../../../../shared/common/unknownValues';
import { getRawDatabase, runInSeriesContext } from '../../../../db/database';
import { importBundle } from '../../../../services/exchange/bundle/importBundle';
import { writeBundle } from '../../../../services/exchange/bundle/writeBundle';
import { AUTHORS_SERIES, copySeriesInto } from '../../../kit/realSeries';
import { withTemporaryRegistry } from '../../../kit/series';
import { APP_VERSION, type Stage } from './stage';

const SLUG = AUTHORS_SERIES.second;

/** A series that is old enough has the table already. */
const RETIRED_TABLE = `
  DROP TABLE IF EXISTS costume_items;
  CREATE TABLE costume_items (id TEXT PRIMARY KEY, name TEXT);
  INSERT INTO costume_items VALUES ('c1', 'a cloak');`;

export const bundleRetiredTable: Stage = async ({ series, folder, say }) => {
  say('\n═══ A (75-02b) — A BUNDLE HOLDING ONE RETIRED TABLE ═══');
  const live = series.find(({ slug }) => slug === SLUG);
  if (!live) {
    say(`(no ${SLUG} on this machine)`);
    return { skipped: true };
  }
  const sourceDbPath = await copySeriesInto(folder, live);
  // The context points `getRawDatabase` at the copy, so the table is planted there and the live
  // series keeps its own.
  await runInSeriesContext(sourceDbPath, () => getRawDatabase().exec(RETIRED_TABLE));
  const tempDir = join(folder, 'tmp');
  // Not recursive: it needs `folder` to exist already, which is why it follows the copying, and it
  // throws if `tmp` is there.
  mkdirSync(tempDir);
  const { manifest, destFile } = await writeBundle({
    series: { name: SLUG, slug: SLUG, description: '' },
    sourceDbPath,
    seriesDir: dirname(sourceDbPath),
    destFile: join(folder, `${SLUG}.kelmobundle`),
    appVersion: APP_VERSION,
    tempDir,
  });
  const listed = manifest.tables.includes('costume_items');
  // A refusal is turned into text by the second handler, so it counts as an answer and doesn't
  // fail the stage. An error from `writeBundle` above is not caught here and does fail it.
  const outcome = await withTemporaryRegistry((userDataDir) =>
    importBundle({ file: destFile, userDataDir }).then(
      (imported) => `IMPORTED as ${imported.series.slug} (not reproduced)`,
      (failure) => `REFUSED: ${messageOf(failure)}`,
    ),
  );
  say(`manifest.tables lists costume_items: ${listed}`);
  say(`import: ${outcome}`);
  say("(the import compares the manifest's tables with those that are there after the upgrade;");
  say(' the upgrade drops a retired table from the staged copy, so the comparison has to let it through)');
  return { listed, outcome };
};
