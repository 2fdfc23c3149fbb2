/*
 * Runs the repair in two phases that a saved ledger links. By default it measures the ledger on a
 * copy of the series, applies it there, reads the result back and writes the reports. With the
 * environment switch set to 1 it loads the approved ledger instead, backs up, checks for drift and
 * writes to the live series. The dry run therefore has to come first.
 */
import { join } from 'node:path';
import { ledgerDrift } from '../../../../../shared/audits/applyDrift';
import { writeWhole } from '../../../../files/writeWhole';
import {
  applyToLiveSeries,
  backUpAndGuard,
  closeRun,
  comparedFileLines,
  copySeries,
  failingAs,
  isIntact,
  type LedgerOutcome,
  ledgerPathIn,
  makeReportFolder,
  printLines,
  printOutcome,
  readLedger,
  requireLiveSeries,
  watchDatabases,
  withOpenedSeries,
  writeJson,
} from '../../../kit/realSeries';
import { franceAnchor, snapshotAll } from '../placeSnapshots';
import { applyLedger } from './applyLedger';
import { type Ledger, ledgerMarkdown } from './ledger';
import { franceDisagreements, postCheck } from './postCheck';
import { measureLedger, SERIES } from './rulings';

/**
 * The properties are evaluated in order, so the read-back sees the series after the writes.
 */
const applyAndReadBack = (ledger: Ledger): LedgerOutcome => ({
  applied: applyLedger(ledger),
  readBack: postCheck(ledger),
});

/**
 * Runs with the copy open, so measuring, applying and reading back all work on the copy. The
 * ledger is measured and saved before the first write, or its `before` values would show the
 * repaired state.
 */
function tryOnCopy(folder: string): boolean {
  const ledger = measureLedger();
  writeJson(ledgerPathIn(folder), ledger);
  const franceDisagreeBefore = franceDisagreements();
  const outcome = applyAndReadBack(ledger);
  const franceDisagreeAfter = franceDisagreements();
  const isSound = printOutcome(outcome);
  // This snapshot is taken after the apply and fills the ledger's after column.
  writeWhole(join(folder, 'ledger.md'), ledgerMarkdown(ledger, snapshotAll()));
  const report = { apply: outcome.applied, post: outcome.readBack.lines, franceDisagreeBefore, franceDisagreeAfter };
  writeJson(join(folder, 'dry-report.json'), report);
  printLines([
    `  ledger: ${ledger.rows.length} rows → ${ledgerPathIn(folder)} and ledger.md`,
    `  France map vs globe, ≥ 1 km apart: before ${franceDisagreeBefore.length} · after ${franceDisagreeAfter.length}`,
  ]);
  return isSound;
}

async function dryRun(folder: string): Promise<0 | 1> {
  console.log(`ROW_RULINGS — 68-03 · DRY RUN · measured on ${SERIES}, applied to a COPY · $0`);
  const [{ dbPath }, copyPath] = [requireLiveSeries(SERIES), join(folder, 'dry', 'taleweft.db')];
  // The watch starts before the copy is made, so the later comparison covers the copying too.
  const watch = await watchDatabases([dbPath]);
  await copySeries(dbPath, copyPath);
  const isSound = await withOpenedSeries(copyPath, () => tryOnCopy(folder));
  const files = await watch.compare();
  printLines(comparedFileLines(files));
  return closeRun('ROW_RULINGS_DRY', isSound && isIntact(files));
}

async function applyLive(folder: string): Promise<0 | 1> {
  console.log(`ROW_RULINGS — 68-03 · APPLY · writes ${SERIES} through the app writers · $0`);
  const approved = await readLedger<Ledger>(folder);
  // Catches a missing ledger as well, since undefined never equals the series name.
  if (approved?.ledger.series !== SERIES) {
    const unapproved = '  ✗ no approved ledger: run the dry run first, and have it approved';
    console.log(approved ? `  ✗ the ledger is for ${approved.ledger.series}, not ${SERIES}` : unapproved);
    return 1;
  }
  const { ledger, sha256 } = approved;
  console.log(`  ledger sha256 ${sha256} · ${ledger.rows.length} rows · measured ${ledger.measuredAt}`);
  const target = {
    series: requireLiveSeries(SERIES),
    // A function, so the series is measured when it is called and not when the target is built.
    drift: () => ledgerDrift(ledger, snapshotAll(), franceAnchor()),
    async apply() {
      const outcome = applyAndReadBack(ledger);
      // After a refusal nothing is kept.
      if (outcome.applied.refusals.length === 0)
        writeWhole(join(folder, 'applied.md'), ledgerMarkdown(ledger, snapshotAll()));
      return outcome;
    },
  };
  if (!(await backUpAndGuard([target], folder))) return 1;
  console.log(`  guard: all ${ledger.rows.length} rows and the France anchor match the approved ledger`);
  return closeRun('ROW_RULINGS_APPLY', (await applyToLiveSeries(target)) === 'sound');
}

/** Puts the France map back at its anchor, clears what lies outside it, and makes the steamer one vessel. */
export const runRowRulingsApply = (): Promise<0 | 1> =>
  failingAs('ROW_RULINGS', async () =>
    (process.env.KELMO_ROW_RULINGS_APPLY === '1' ? applyLive : dryRun)(makeReportFolder('68-03')),
  );
