/*
 * Runs the map repair in two stages that meet in a ledger file. The dry run measures copies of the
 * live series, tries the actions on those copies and writes the ledger; the live run reads that
 * ledger from the same report folder, guards and backs up the series, and then applies it. Both
 * stages apply and read back through the same function, so a trial exercises the writers that the
 * live run uses. Environment variables choose the stage and the set of rulings, and have to name
 * the same set both times for the ledger to be found.
 */
import { join } from 'node:path';
import { writeWhole } from '../../../../files/writeWhole';
import {
  applyToLiveSeries,
  backUpAndGuard,
  closeRun,
  comparedFileLines,
  copySeriesInto,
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
import { applySeries } from './applySeries';
import { type Ledger, ledgerMarkdown, type SeriesLedger, seriesDrift } from './ledger';
import { legLines } from './legLines';
import { postCheck } from './postCheck';
import { MEASURES } from './rulings';

/**
 * Properties are evaluated in the order written, and the first is awaited, so the check reads the
 * series only after every action has been tried.
 */
const applyAndReadBack = async (ledger: SeriesLedger): Promise<LedgerOutcome> => ({
  applied: await applySeries(ledger),
  readBack: postCheck(ledger),
});

/** Drift on the very copy that was measured shows what the actions would trip over. */
async function tryOnCopy(ledger: SeriesLedger): Promise<boolean> {
  // Taken before anything is applied, since the actions change the very values that drift
  // compares.
  const drift = seriesDrift(ledger).map((line) => `  ✗ DRIFT at measure time: ${line}`);
  printLines([
    ...drift,
    '',
    `  ── ${ledger.series}: ${ledger.rows.length} rows, ${ledger.refActions.length} ref actions`,
  ]);
  // The actions run whatever the drift was, and the report is printed; drift then still makes the
  // result false.
  return printOutcome(await applyAndReadBack(ledger)) && drift.length === 0;
}

async function dryRun(step: keyof typeof MEASURES, folder: string): Promise<0 | 1> {
  console.log('MAP_TRUTH — 68-04 · DRY RUN · measured on COPIES, applied to the copies, read back · $0');
  const measures = MEASURES[step].map(({ slug, measure }) => ({ series: requireLiveSeries(slug), measure }));
  // The watch starts before the first copy is made and is compared after the last piece of work,
  // so it spans the whole dry run.
  const watch = await watchDatabases(measures.map(({ series }) => series.dbPath));
  const measuredAt = new Date().toISOString();
  const tried = [];
  for (const { series, measure } of measures) {
    const copyPath = await copySeriesInto(join(folder, 'dry'), series);
    const trial = await withOpenedSeries(copyPath, async () => {
      // Measured inside the opened copy and before the trial, so the ledger holds the state from
      // before the actions.
      const ledger = measure(series.slug);
      return { ledger, isSound: await tryOnCopy(ledger) };
    });
    tried.push({ ...trial, copyPath });
  }

  const ledger: Ledger = { measuredAt, series: tried.map((trial) => trial.ledger) };
  writeJson(ledgerPathIn(folder), ledger);
  writeWhole(join(folder, 'ledger.md'), ledgerMarkdown(ledger));
  const [first] = tried;
  // The legs belong to the main series, which the 'rows' rulings list first. Its copy has been
  // written by now, so they show the repaired state.
  if (step === 'rows' && first) {
    printLines([
      '',
      `  ── ${first.ledger.series}, the four real legs on the written copy (the jump census's own assembly):`,
    ]);
    printLines(await legLines(first.copyPath));
  }
  const files = await watch.compare();
  printLines([...comparedFileLines(files), `  ledger → ${ledgerPathIn(folder)} and ledger.md`]);
  // Sound trials are not enough: the watched databases must also be found intact.
  return closeRun('MAP_TRUTH_DRY', isIntact(files) && tried.every(({ isSound }) => isSound));
}

async function applyLive(folder: string): Promise<0 | 1> {
  console.log('MAP_TRUTH — 68-04 · APPLY · writes through the app writers · $0');
  const approved = await readLedger<Ledger>(folder);
  if (!approved) {
    console.log('  ✗ no approved ledger: run the dry run first');
    return 1;
  }
  console.log(`  ledger sha256 ${approved.sha256} · measured ${approved.ledger.measuredAt}`);
  // All series are looked up before any is touched. Drift and apply are kept as functions because
  // both read the series in force, and so must wait until their own series is open.
  const targets = approved.ledger.series.map((ledger) => ({
    series: requireLiveSeries(ledger.series),
    drift: () => seriesDrift(ledger),
    apply: () => applyAndReadBack(ledger),
  }));
  if (!(await backUpAndGuard(targets, folder))) return 1;
  console.log(`  guard: every row, ref and stop in ${targets.length} corpora matches the approved ledger`);

  let isSound = true;
  for (const target of targets) {
    printLines(['', `  ── ${target.series.slug}`]);
    const outcome = await applyToLiveSeries(target);
    // One outcome that is not sound decides the verdict for good, yet the loop goes on to the next
    // series unless nothing was written.
    isSound &&= outcome === 'sound';
    // With the later series written, neither this ledger nor a new dry run could reach this one again.
    if (outcome === 'unwritten') break;
  }
  return closeRun('MAP_TRUTH_APPLY', isSound);
}

/** Puts the places of three series where the author has ruled that they stand. */
export const runMapTruthApply = (): Promise<0 | 1> =>
  failingAs('MAP_TRUTH', async () => {
    // Any value other than 'cellars', or none, selects 'rows'.
    const step = process.env.KELMO_MAP_TRUTH_STEP === 'cellars' ? 'cellars' : 'rows';
    // Each step has its own folder, 68-04 or 68-04/cellars, so the ledger of one never replaces
    // that of the other.
    const folder = makeReportFolder(step === 'rows' ? '68-04' : join('68-04', step));
    // Live series are written only when the variable is exactly "1"; everything else is a dry run.
    return process.env.KELMO_MAP_TRUTH_APPLY === '1' ? applyLive(folder) : dryRun(step, folder);
  });
