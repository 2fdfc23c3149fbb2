/*
 * Tests the verdict report and the evidence sweep over several series, one of which is sometimes
 * replaced by a file that is no database. The helpers rewrite two stored quotes so that one still
 * agrees with the book apart from its form and the other does not. A sweep is first reported, then
 * refused while a lock is held, then applied, and a further run has to find nothing left. Backups
 * and the changed series are read directly to compare the locators before and after.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect } from 'vitest';
import { getRawDatabase } from '../../../../src/main/db/database';
import { EVIDENCE_LOCATOR_CHECK } from '../../../../src/main/db/tables/checks';
import { withOpenedSeries } from '../../../../src/main/runs/kit/realSeries';
import { rowsOf, type Scratch, testRuns } from './harness';
import { QUOTES } from './installation';

const VERDICT = { KELMO_VERDICT_REPORT: '1' };
const SWEEP = { KELMO_EVIDENCE_SWEEP_REPORT: '1' };
const APPLY = { ...SWEEP, KELMO_EVIDENCE_SWEEP_APPLY: '1' };

const breakThird = ({ third }: Scratch) => writeFileSync(third, 'no database at all');

/** The pilot's quote differs from the book in form only, the clerk's in a word. */
function claimLoosely(locator: string): void {
  // Rows are found by their original quote, so a second call in the same series would match
  // nothing. The raw database is the one that is open, so the call belongs inside
  // withOpenedSeries.
  const claim = getRawDatabase().prepare('UPDATE bible_fact_evidence SET locator = ?, quote = ? WHERE quote = ?');
  claim.run(locator, QUOTES.pilot.toUpperCase(), QUOTES.pilot);
  // A changed word cannot be put right by comparing form. In the tests below this quote ends as
  // human_review and the pilot's as recovered.
  claim.run(locator, QUOTES.clerk.replace('nobody', 'everybody'), QUOTES.clerk);
}

/** As an early version left them: chunks cited, in a table that admits neither of the sweep's locators. */
const citeChunks = ({ main }: Scratch) =>
  withOpenedSeries(main, () => {
    claimLoosely('chunk');
    // better-sqlite3 refuses writes to sqlite_master in its normal mode, even with writable_schema
    // switched on. The edit changes the stored text of the table definition, which takes effect
    // for connections that open the file later. If the check's text did not occur in it, replace
    // would leave the definition as it was without an error.
    const raw = getRawDatabase().unsafeMode();
    raw.pragma('writable_schema = ON');
    raw
      .prepare("UPDATE sqlite_master SET sql = replace(sql, ?, ?) WHERE name = 'bible_fact_evidence'")
      .run(EVIDENCE_LOCATOR_CHECK, "'exact','chunk','context'");
  });

/**
 * Turns the rows into a plain, sorted list of the distinct locators other than 'exact', which can
 * be compared in one step.
 */
const locatorsIn = async (dbPath: string) =>
  (
    await rowsOf(dbPath, "SELECT DISTINCT locator FROM bible_fact_evidence WHERE locator <> 'exact' ORDER BY 1")
  ).flatMap((row) => Object.values(row as object));

/**
 * The fallback is a path that names no database, so a run that printed no backup line fails in the
 * check that reads it.
 */
const backupIn = (output: string): string => / {2}backup (.+)/.exec(output)?.[1] ?? 'no backup';

/**
 * Held here so that the check can close the connection that prepare opened.
 */
let application: Database.Database;

testRuns([
  {
    name: 'the verdict scores every series that can be read, and compares those of one book',
    prepare: breakThird,
    // The space after the first comma must not matter, as the DIFF line for second-series shows.
    // The snapshot path is relative to the working folder of the run, where the check looks for
    // one file per readable series, 3 in all.
    variables: () => ({
      ...VERDICT,
      KELMO_VERDICT_SNAPSHOT: 'snapshots/today',
      KELMO_VERDICT_DIFF: 'main-series, second-series,choreography-demo',
    }),
    says: [
      /verified (\d+) \/ \1 exact {2}\(100.0%\)/,
      '  ✗ third-series — SqliteError',
      'DIFF  main-series  vs  second-series     comparable: true',
      /fabrication\.mismatched +a= +0 {2}b= +0 {2}Δ= +0 {3}= {3}\(lower-better\)/,
      'deltas were computed and are WITHHELD',
      'VERDICT_REPORT_OK 3',
    ],
    check({ cwd }) {
      const folder = join(cwd, 'snapshots/today');
      expect(readdirSync(folder)).toHaveLength(3);
      expect(JSON.parse(readFileSync(join(folder, 'second-series.verdict.json'), 'utf8'))).toMatchObject({
        verdict: { seriesId: 'second-series' },
        recoveryCensus: { chunkRows: 0 },
      });
    },
    next: [
      {
        // An unreadable series is passed over in a general report, but fails the run when the
        // comparison needs it.
        variables: () => ({ ...VERDICT, KELMO_VERDICT_DIFF: 'main-series,third-series' }),
        code: 1,
        says: 'VERDICT_REPORT_FAIL — cannot diff, missing verdict for third-series',
      },
      {
        variables: () => ({ ...VERDICT, KELMO_VERDICT_SERIES: 'third-series' }),
        code: 1,
        says: 'VERDICT_REPORT_FAIL — no series could be read',
      },
    ],
  },
  {
    name: 'the sweep tells what it would do, backs up, does it, and has nothing left to do',
    prepare: citeChunks,
    // 'true' does not apply the sweep: the run must still say DRY RUN, and the later run with '1'
    // finds the same 2 citations.
    variables: () => ({ ...SWEEP, KELMO_EVIDENCE_SWEEP_APPLY: 'true' }),
    says: ['DRY RUN', 'FACTS LEFT WITH NO CITATION: 1 (1 revealed)', 'SWEEP_REPORT_OK 2 1 0 1'],
    next: [
      {
        prepare({ userData }) {
          // The exclusive transaction keeps the lock file taken for as long as the connection is
          // open, which the sweep must read as a running application. exec returns the database,
          // so the handle can be stored directly.
          application = new Database(join(userData, 'running.lock')).exec('BEGIN EXCLUSIVE');
        },
        variables: () => APPLY,
        code: 1,
        says: 'Taleweft is open',
        // Closing ends the transaction; otherwise the next run would be refused as well.
        check: () => application.close(),
      },
      {
        variables: () => APPLY,
        writes: true,
        says: 'SWEEP_REPORT_OK 2 1 0 1',
        async check({ main }, output) {
          expect(await locatorsIn(main)).toEqual(['human_review', 'recovered']);
          // The backup must show the state before the sweep, with both loose citations still
          // marked 'chunk'.
          expect(await locatorsIn(backupIn(output))).toEqual(['chunk']);
        },
      },
      { variables: () => APPLY, says: 'SWEEP_REPORT_OK 0 0 0 0' },
      { variables: () => VERDICT, says: '1 are recovered already and 1 were left to a person' },
    ],
  },
  {
    name: 'the re-sweep places what was refused',
    // Both citations start as already refused. The re-sweep places the pilot's and leaves the
    // clerk's to a person, hence one of each locator afterwards.
    prepare: ({ second }) => withOpenedSeries(second, () => claimLoosely('human_review')),
    variables: () => ({ ...APPLY, KELMO_SWEEP_REFUSED: '1' }),
    writes: true,
    says: [/second-series +refused= +2 .*\{"whole":1\}.* backup .*84-01/, 'RESWEEP_OK 2 0 1 1 1'],
    check: async ({ second }) => expect(await locatorsIn(second)).toEqual(['human_review', 'recovered']),
  },
  {
    name: 'a sweep that can read nothing fails',
    prepare: breakThird,
    variables: () => ({ ...APPLY, KELMO_SWEEP_SERIES: 'third-series' }),
    code: 1,
    says: ['✗ third-series', 'SWEEP_REPORT_FAIL — SqliteError'],
    next: [
      {
        // As a path, the second name would lead to an existing series. It must still count as
        // unknown, because names are compared with the list of available ones.
        variables: () => ({ ...SWEEP, KELMO_SWEEP_SERIES: 'unknown, ../series/main-series' }),
        code: 1,
        says: 'nothing to measure. requested=[unknown,../series/main-series] available=[choreography-demo,main-series,',
      },
      {
        // Without the whole folder the message differs from that for unknown names: there is no
        // directory to look in.
        prepare: ({ userData }) => rmSync(join(userData, 'series'), { recursive: true }),
        variables: () => SWEEP,
        code: 1,
        says: 'SWEEP_REPORT_FAIL — no series directory at',
      },
    ],
  },
]);
