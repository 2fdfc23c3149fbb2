/*
 * Goes through the chosen series one at a time, measures each, and prints a line for those where
 * something was seen, then the totals. The environment decides which of the two reports runs and
 * whether it writes. A failure in one series stops the ones after it and ends as exit code 1.
 */
import { join } from 'node:path';
import { backupsFolder, type LiveSeries, printLines, requireApplicationClosed } from '../../../kit/realSeries';
import { chooseSeries } from '../../chosenSeries';
import { resweepBanner, resweepLine, resweepTotalLines, sweepBanner, sweepLine, sweepTotalLines } from './sweepLines';
import { measure, measureRefused } from './sweepSeries';

/** Tells what a sweep would do to the author's series, and does it only when asked to. */

const sweepBackups = (): string => join(backupsFolder(), '84-01');

/** The failure ends the run, which has to say where: the series before it may have been written. */
async function sweep<T>({ slug }: LiveSeries, measured: Promise<T>): Promise<T> {
  try {
    // Awaited here, because a promise returned as it is would reject outside this try and the
    // series would go unnamed.
    return await measured;
  } catch (failure) {
    console.error(`  ✗ ${slug} stopped the sweep; KELMO_SWEEP_SERIES can name the others`);
    throw failure;
  }
}

async function reportChunks(series: LiveSeries[], apply: boolean): Promise<void> {
  console.log(sweepBanner(series.length, apply));
  const all = [];
  for (const one of series) {
    const swept = await sweep(one, measure(one.dbPath, apply, sweepBackups()));
    // A series with nothing seen gets no line of its own but still goes into the totals.
    if (swept.seen > 0) console.log(sweepLine(one.slug, swept));
    all.push(swept);
  }
  printLines(sweepTotalLines(all));
}

async function reportRefused(series: LiveSeries[], apply: boolean): Promise<void> {
  console.log(resweepBanner(series.length, apply, sweepBackups()));
  const all = [];
  for (const one of series) {
    const swept = await sweep(one, measureRefused(one.dbPath, apply, sweepBackups()));
    if (swept.seen > 0) console.log(resweepLine(one.slug, swept, apply));
    all.push(swept);
  }
  printLines(resweepTotalLines(all, apply));
}

function fail(why: unknown): number {
  console.error(`SWEEP_REPORT_FAIL — ${why}`);
  if (why instanceof Error && why.stack) console.error(why.stack);
  return 1;
}

export async function runEvidenceSweepReport(): Promise<number> {
  // Only the exact text '1' writes; 'true' or 'yes' still just measures.
  const apply = process.env.KELMO_EVIDENCE_SWEEP_APPLY === '1';
  const report = process.env.KELMO_SWEEP_REFUSED === '1' ? reportRefused : reportChunks;
  try {
    const chosen = chooseSeries(process.env.KELMO_SWEEP_SERIES, 'measure');
    if (!chosen.ok) return fail(chosen.why);
    // Goes over all chosen series before the first is written, so that an open application is not
    // first met halfway through.
    if (apply) for (const { dbPath } of chosen.series) requireApplicationClosed(dbPath);
    await report(chosen.series, apply);
    return 0;
  } catch (failure) {
    return fail(failure);
  }
}
