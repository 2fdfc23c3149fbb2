/*
 * Undoes recorded narrowings of evidence quotes, tallies what became of each ledger entry, and
 * returns 0 only when the tally accounts for them all.
 */
import { countNarrowings, undoNarrowings } from '../../../db/queries/facts/evidenceRepairs';
import { printLines, repairSeries, when } from '../../kit/realSeries';

/** Undoes the run that KELMO_QUOTE_RENORMALIZE_RUN names, or all of them. */
export const runQuoteRenormalizeRollback = (dbPath: string): Promise<0 | 1> =>
  repairSeries(dbPath, {}, () => {
    const runId = process.env.KELMO_QUOTE_RENORMALIZE_RUN;
    // Counted before the undo, so the sum below is held against the ledger as it stood: 5 entries
    // with 3 restored, 1 kept and 1 missing are sound.
    const entries = countNarrowings(runId);
    const { restored, kept, missing } = undoNarrowings(runId);
    const isSound = restored + kept + missing === entries;
    printLines([
      `QUOTE_RENORMALIZE_ROLLBACK db=${dbPath}  ${runId ? `run=${runId}` : '[ALL RUNS]'}`,
      `ledger entries to replay: ${entries}`,
      `restored: ${restored}`,
      ...when(kept, `evidence rows placed anew since, and kept: ${kept}`),
      `evidence rows no longer present: ${missing} (reported, not assumed)`,
      isSound ? 'ROLLBACK OK' : 'ROLLBACK UNSOUND',
    ]);
    return isSound ? 0 : 1;
  });
