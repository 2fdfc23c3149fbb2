/*
 * Runs the verdict report: it picks the series, scores them one after another, prints each verdict
 * with its census and then diffs the series named for comparison. Environment variables choose the
 * series, the snapshot folder and the diff, and the answer is 0 or 1. A series that fails is
 * reported and passed over, but a diff that needs its verdict ends the run with 1.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { clearEvidenceCache } from '../../../../../shared/facts/quotes/documentIndex';
import { readClaims } from '../../../../db/queries/facts/verdict/verdictRows';
import { writeWhole } from '../../../../files/writeWhole';
import {
  assembleBibleVerdict,
  type BibleVerdict,
  censusRecovery,
  diffVerdictSet,
  readerFromSqlite,
} from '../../../../services/facts/bibleVerdict';
import { type LiveSeries, listIn, printLines, readCopyOfSeries } from '../../../kit/realSeries';
import { chooseSeries } from '../../chosenSeries';
import { comparisonLines } from './comparisonLines';
import { RULE } from './format';
import { censusLines, sweptLines, verdictLines } from './verdictLines';

/** Scores the author's series, each from a copy, and compares those that are named for it. */

/** Null when the series can't be read. A verdict counts even if its census or its snapshot fails after it. */
async function reportSeries({ slug, dbPath }: LiveSeries, snapshotFolder?: string): Promise<BibleVerdict | null> {
  // Assigned inside the callback but declared outside the try, so it outlives a throw from a later
  // step.
  let verdict: BibleVerdict | null = null;
  try {
    await readCopyOfSeries(dbPath, (copy) => {
      const reader = readerFromSqlite(copy);
      verdict = assembleBibleVerdict(reader, slug);
      printLines(verdictLines(verdict));
      // The census starts from an emptied evidence cache. The call after the try empties it again
      // before the next series, also when this one failed.
      clearEvidenceCache();
      const recoveryCensus = censusRecovery(reader, slug);
      printLines([...censusLines(verdict, recoveryCensus), ...sweptLines(readClaims(reader).claims)]);
      if (!snapshotFolder) return;
      const snapshot = JSON.stringify({ verdict, recoveryCensus }, null, 2);
      writeWhole(join(snapshotFolder, `${slug}.verdict.json`), `${snapshot}\n`);
    });
  } catch (failure) {
    console.error(`  ✗ ${slug} — ${failure}`);
  }
  clearEvidenceCache();
  return verdict;
}

function fail(why: string): number {
  console.error(`VERDICT_REPORT_FAIL — ${why}`);
  return 1;
}

export async function runVerdictReport(): Promise<number> {
  const chosen = chooseSeries(process.env.KELMO_VERDICT_SERIES, 'score');
  if (!chosen.ok) return fail(chosen.why);
  console.log(`VERDICT REPORT — ${chosen.series.length} series, READ-ONLY, $0 (no model, no network, no GPU)`);
  // Unset or blank means no snapshots. The folder is made before the loop, so a failure to create
  // it stops the whole run instead of being caught per series.
  const snapshotFolder = process.env.KELMO_VERDICT_SNAPSHOT?.trim();
  if (snapshotFolder) mkdirSync(snapshotFolder, { recursive: true });

  const verdicts = new Map<string, BibleVerdict>();
  for (const series of chosen.series) {
    const verdict = await reportSeries(series, snapshotFolder);
    if (verdict) verdicts.set(series.slug, verdict);
  }

  const compared = listIn(process.env.KELMO_VERDICT_DIFF);
  // One name makes no pair, so a diff is made only from two names upwards; a single one is passed
  // over without a message.
  if (compared.length > 1) {
    const missing = compared.filter((slug) => !verdicts.has(slug));
    // Comes before the check for an empty result, so when a diff was asked for and nothing could
    // be read, the message names the missing series.
    if (missing.length > 0) return fail(`cannot diff, missing verdict for ${missing.join(' or ')}`);
    printLines(comparisonLines(diffVerdictSet(compared.flatMap((slug) => verdicts.get(slug) ?? []))));
  }
  if (verdicts.size === 0) return fail('no series could be read');
  printLines([RULE, `VERDICT_REPORT_OK ${verdicts.size}`]);
  return 0;
}
