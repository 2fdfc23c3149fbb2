/*
 * Turns context rows back into chunk rows and returns 0 if as many were restored as were listed
 * beforehand, otherwise 1.
 */
import { listKindsOfEmptyQuotes, undoReclassification } from '../../../db/queries/facts/evidenceRepairs';
import { printLines, repairSeries } from '../../kit/realSeries';

export const runEvidenceReclassifyRollback = (dbPath: string): Promise<0 | 1> =>
  repairSeries(dbPath, {}, () => {
    // Counted before the write, which changes the locator being listed.
    const expected = listKindsOfEmptyQuotes('context').length;
    const restored = undoReclassification();
    printLines([
      `EVIDENCE_RECLASSIFY_ROLLBACK db=${dbPath}`,
      `context rows restored to 'chunk': ${restored} (of ${expected})`,
    ]);
    return restored === expected ? 0 : 1;
  });
