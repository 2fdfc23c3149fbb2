import { existsSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { sha256File } from '../../../files/filePieces';
import { copyDatabaseFiles, copySeries, withCopyOfSeries, withOpenedSeries } from './copies';
import { contentFilesOf, hashDatabases } from './liveFiles';
import type { LiveSeries } from './liveSeries';
import { flushToDisk, inOneTransaction, makeStampedFolder, requireApplicationClosed } from './repair';
import { printLines, traceOf, writeJson } from './report';

/**
 * A repair by ledger: a dry run measures what is to be done and tries it on a copy, the author reads the ledger, and
 * the live run writes exactly that, unless the series has moved since.
 */

/** What the writers did, and what they refused to do. */
export interface Applied {
  lines: string[];
  refusals: string[];
}

/** The changes, read back. */
export interface ReadBack {
  ok: boolean;
  lines: string[];
}

export type Check = [holds: boolean, text: string];

export const readBackOf = (checks: Check[], ...counts: string[]): ReadBack => ({
  ok: checks.every(([holds]) => holds),
  lines: [...checks.map(([holds, text]) => `${holds ? '✓' : '✗'} ${text}`), ...counts.map((line) => `  ${line}`)],
});

export interface LedgerOutcome {
  applied: Applied;
  readBack: ReadBack;
}

/** Answers whether all went well. */
export function printOutcome({ applied, readBack }: LedgerOutcome): boolean {
  const refusals = applied.refusals.map((refusal) => `✗ REFUSED ${refusal}`);
  printLines([...applied.lines, ...refusals, ...readBack.lines].map((line) => `  ${line}`));
  return readBack.ok && refusals.length === 0;
}

export function closeRun(name: string, isSound: boolean): 0 | 1 {
  console.log(isSound ? `  ${name}_OK` : `  ${name} FAIL`);
  return isSound ? 0 : 1;
}

/** Whatever the job throws ends the run under its name. */
export const failingAs = (name: string, job: () => Promise<0 | 1>): Promise<0 | 1> =>
  job().catch((failure) => {
    console.log(`  🔴 ${name} failed: ${traceOf(failure)}`);
    return 1;
  });

export const ledgerPathIn = (folder: string): string => join(folder, 'ledger.json');

/** Null before the first dry run. */
export async function readLedger<Ledger>(folder: string): Promise<{ ledger: Ledger; sha256: string } | null> {
  const path = ledgerPathIn(folder);
  return existsSync(path) ? { ledger: JSON.parse(readFileSync(path, 'utf8')), sha256: await sha256File(path) } : null;
}

/** One series of a ledger. Both functions work on the series in force. */
export interface LedgerTarget {
  series: LiveSeries;
  drift(): string[];
  apply(): Promise<LedgerOutcome>;
}

const backupPathOf = ({ slug, dbPath }: LiveSeries, folder: string): string => join(folder, slug, basename(dbPath));

/** Each series twice: its files byte for byte, and as one database. Answers the folder. */
async function backUpAll(allSeries: LiveSeries[], reportFolder: string): Promise<string> {
  const folder = makeStampedFolder(join(reportFolder, 'backup'), 'apply');
  const hashes: Record<string, string> = {};
  for (const series of allSeries) {
    const [rawPath, backupPath] = [
      join(folder, series.slug, `raw-${basename(series.dbPath)}`),
      backupPathOf(series, folder),
    ];
    await copyDatabaseFiles(series.dbPath, rawPath);
    await copySeries(rawPath, backupPath);
    [...contentFilesOf(rawPath), backupPath].forEach(flushToDisk);
    Object.assign(hashes, Object.fromEntries(await hashDatabases([series.dbPath, backupPath])));
  }
  writeJson(join(folder, 'SHA256.json'), hashes);
  printLines(Object.entries(hashes).map(([path, hash]) => `  backup  ${hash}  ${path}`));
  return folder;
}

/** Backs every series up and asks whether any has moved. It asks copies, since opening a series may upgrade it. */
export async function backUpAndGuard(targets: LedgerTarget[], reportFolder: string): Promise<boolean> {
  for (const { series } of targets) requireApplicationClosed(series.dbPath);
  const folder = await backUpAll(
    targets.map(({ series }) => series),
    reportFolder,
  );
  const moved: string[] = [];
  for (const { series, drift } of targets) moved.push(...(await withCopyOfSeries(backupPathOf(series, folder), drift)));
  if (moved.length === 0) return true;
  console.log(`  🔴 ${moved.length} target(s) have moved since the ledger was approved. NOTHING WRITTEN.`);
  printLines(moved.map((line) => `    ${line}`));
  return false;
}

/**
 * Writes one series, whole or not at all: half a ledger could never be completed, since the guard would refuse it. It
 * stays "unwritten" after a refusal, or when some other program has written to it after the guard.
 */
export const applyToLiveSeries = ({ series, drift, apply }: LedgerTarget): Promise<'sound' | 'unsound' | 'unwritten'> =>
  withOpenedSeries(series.dbPath, async () => {
    const { moved, outcome } = await inOneTransaction(
      async () => {
        const moved = drift();
        return { moved, outcome: moved.length === 0 ? await apply() : null };
      },
      ({ outcome }) => outcome?.applied.refusals.length === 0,
    );
    if (!outcome) {
      printLines(moved.map((line) => `  ✗ DRIFT ${line}`));
      return 'unwritten';
    }
    if (printOutcome(outcome)) return 'sound';
    if (outcome.applied.refusals.length === 0) return 'unsound';
    console.log(`  rolled back: nothing was written to ${series.slug}`);
    return 'unwritten';
  });
