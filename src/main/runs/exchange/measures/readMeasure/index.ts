/*
 * Runs three measurements over temporary copies of the live series: the census of book text, the
 * comparison with other editions, and the import of one bundle twice. `measureTargets`
 * fingerprints the live series, copies them into the work folder, lets each section read those
 * copies, and compares the fingerprints at the end. Changed series and edition problems add up to
 * one count, which `measureIn` turns into the exit code.
 */
import { join } from 'node:path';
import { getRawDatabase, type RawDatabase, readSeriesFile } from '../../../../db/database';
import type { TransactionJob } from '../../../../db/transaction';
import { writeWhole } from '../../../../files/writeWhole';
import { importBundle } from '../../../../services/exchange/bundle/importBundle';
import { writeBundle } from '../../../../services/exchange/bundle/writeBundle';
import { readHistoryFor, type SeriesToSearch } from '../../../../services/ingestion/readHistory';
import {
  copySeries,
  liveSeriesRoot,
  makeReportFolder,
  printLines,
  requireLiveSeries,
  traceOf,
  watchFingerprints,
  withWorkFolder,
} from '../../../kit/realSeries';
import { withRegistryIn } from '../../../kit/series';
import { SHINGLE } from './bookText';
import { BOOK_TEXT, CARRIES, census, SAMPLE } from './census';
import { longestManuscript, measureEditions } from './editions';
import { IMPORTED_TWICE, TARGETS } from './targets';

/** How much of its book a series carries, whether its reading fits other editions, and what a second import does. */

const PLAN = '82-01';
const CHOSEN_MODEL = 'qwen2.5:latest';

const copyPathOf = (folder: string, slug: string): string => join(folder, `${slug}.db`);

/**
 * Opens the file with `readSeriesFile` and hands `job` the raw connection that `getRawDatabase`
 * gives inside that call, so the connection should not be kept after `job` returns.
 */
const readFile = <T>(dbPath: string, job: (raw: RawDatabase) => ReturnType<TransactionJob<T>>): T =>
  readSeriesFile<T>(dbPath, () => job(getRawDatabase()));

async function importTwice(folder: string): Promise<void> {
  const { slug, name } = IMPORTED_TWICE;
  // One bundle serves both imports, so the two turns differ only in what the receiver already
  // holds. Its database is the work folder's copy, which must exist by now; the series folder is
  // the live one.
  const { destFile } = await writeBundle({
    series: { name, slug, description: '' },
    sourceDbPath: copyPathOf(folder, slug),
    seriesDir: requireLiveSeries(slug).folder,
    destFile: join(folder, `${slug}.kelmobundle`),
    appVersion: `measure-${PLAN}`,
    tempDir: folder,
  });
  const userDataDir = join(folder, 'userData');
  // The name, slug and `slugChanged` printed here show how the receiver settled a clash. The
  // returned name and path are what the history search needs.
  async function importAs(turn: string): Promise<SeriesToSearch> {
    const { series, slugChanged, originalSlug } = await importBundle({ file: destFile, userDataDir });
    console.log(
      `  ${turn} import: series "${series.name}" · slug ${series.slug} · slugChanged ${slugChanged} (sender's ${originalSlug})`,
    );
    return { name: series.name, dbPath: series.dbPath };
  }
  // The literal's properties are awaited in order, so the second import starts when the first is
  // done and meets the registry it left. Running them in parallel would lose the situation being
  // measured.
  const { first, second } = await withRegistryIn(userDataDir, async () => ({
    first: await importAs('first'),
    second: await importAs('second'),
  }));

  // The hash is read from the second import, which is also marked `current`, so the search asks
  // what the history of both says about the text just brought in.
  const { contentHash } = readFile(second.dbPath, (raw) => longestManuscript(slug, raw));
  const { lines, repeats, unread } = readHistoryFor(contentHash, [first, { ...second, current: true }], [CHOSEN_MODEL]);
  printLines([
    `  read history for that text across the two: ${lines.length} line(s), ${repeats.length} repeat(s) for ${CHOSEN_MODEL}`,
    ...lines.map(
      ({ series, route, model, reads, passages }) =>
        `    ${series} · ${route} · ${model} · ${reads} read(s) · ${passages ?? '?'} passages`,
    ),
    ...unread.map(({ series, reason }) => `    not checked: ${series} (${reason})`),
    '  what noticed it was the same book on the way in: see the record (the import reads no content_hash)',
  ]);
}

/** Answers the number of problems. */
async function measureTargets(folder: string): Promise<number> {
  const reportFolder = makeReportFolder(PLAN, process.env.KELMO_READ_MEASURE_OUT);
  // `||` rather than `??`, so a variable set to an empty string also falls back to the default
  // folder.
  const editionsFolder =
    process.env.KELMO_READ_MEASURE_EDITIONS || join(process.cwd(), '.charter-run', PLAN, 'editions');
  const writeReport = (file: string, rows: object[]) =>
    writeWhole(join(reportFolder, file), JSON.stringify(rows, null, 1));
  // Looks up all the series before anything is copied, so a missing one can stop the run early.
  // The fingerprints come next, ahead of the copying, so that the copying is covered by the
  // comparison too.
  const everySeries = TARGETS.map(({ slug }) => requireLiveSeries(slug));
  const compareLive = await watchFingerprints(everySeries, '(none)');
  for (const { slug, dbPath } of everySeries) await copySeries(dbPath, copyPathOf(folder, slug));

  console.log('═══ A · WHAT A SERIES FILE CARRIES OF THE BOOK ═══');
  // `census` strips its own `-census.db` file, not the copy it reads, so the copy is still whole
  // for the edition comparison and the bundle below.
  const columns = TARGETS.flatMap(({ slug }) =>
    readFile(copyPathOf(folder, slug), (raw) => census(slug, raw, join(folder, `${slug}-census.db`))),
  );
  // Written as soon as the census ends, so the report survives if a later section throws.
  writeReport('census.json', columns);

  printLines([
    '\n═══ B · THE READ AGAINST OTHER EDITIONS ═══',
    '(i) chunks found whole · (ii) chunks by shingle coverage ≥95% / 50–95% / 5–50% / <5% · (iii) quotes found (of those found in A) · (iv) ms',
  ]);
  const editions = TARGETS.map(({ slug, pairs }) =>
    readFile(copyPathOf(folder, slug), (raw) => measureEditions(slug, raw, pairs, editionsFolder)),
  );
  writeReport(
    'editions.json',
    editions.flatMap(({ rows }) => rows),
  );

  console.log('\n═══ C · IMPORTING A BOOK SHE ALREADY HAS ═══');
  await importTwice(folder);

  console.log('\n═══ LIVE SERIES UNTOUCHED ═══');
  // Has to come after the three sections, since a change made after this comparison would go
  // unnoticed.
  const states = await compareLive();
  for (const { name, before, after } of states) {
    console.log(`  ${name}: ${before} → ${before === after ? 'identical ✓' : `${after} ❌`}`);
  }
  const changed = states.filter(({ before, after }) => before !== after);
  // Starts the sum at the number of changed series: one changed series and editions with 2 and 0
  // problems make 3. Census results and import lines don't enter the count.
  return editions.reduce((sum, { problems }) => sum + problems, changed.length);
}

async function measureIn(folder: string): Promise<0 | 1> {
  printLines([
    `MEASURE THE READ (${PLAN}) · ${new Date().toISOString()} · live root ${liveSeriesRoot()} (read-only) · temp ${folder}`,
    `Fold: the shipped normalizeQuote/locateQuote (case-sensitive, diacritics kept) · shingle = ${SHINGLE} words`,
    `Classes: BOOK TEXT ≥ ${BOOK_TEXT * 100}% of a column's folded shingles found in the book · CARRIES QUOTES ≥ ${CARRIES * 100}% · THE READ below`,
    `Sample: up to ${SAMPLE} values per column, evenly spaced; a column with no prose (under 3 words a value) is THE READ\n`,
  ]);
  // A thrown failure ends as exit code 1 with its trace printed, the same code as a run that
  // finished with problems; the printed line tells the two apart.
  try {
    const problems = await measureTargets(folder);
    console.log(
      `\nRESULT: ${problems === 0 ? 'measured; controls green; live series untouched' : `${problems} problem(s) ❌`}`,
    );
    return problems === 0 ? 0 : 1;
  } catch (failure) {
    console.error(`THREW ❌ ${traceOf(failure)}`);
    return 1;
  }
}

/**
 * The work folder is kept when the variable is exactly `1`; other values, such as `true`, don't
 * count.
 */
export const runReadMeasure = (): Promise<0 | 1> =>
  withWorkFolder('read-measure-', measureIn, { isKept: process.env.KELMO_READ_MEASURE_KEEP === '1' });
