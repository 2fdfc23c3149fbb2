import {
  getRawDatabase,
  migrateEvidenceLocatorChecks,
  readSeriesFile,
  runInSeriesContext,
} from '../../../../db/database';
import {
  type ResweepTallies,
  resweepRefusedQuotes,
  type SweepTallies,
  sweepChunkEvidence,
} from '../../../../services/facts/evidenceSweep';
import { backUpSeries, readCopyOfSeries } from '../../../kit/realSeries';

/** Either sweep over one series file, which is not upgraded for it. */

export type Swept<Tallies> = Tallies & { backup: string | null };

/** A copy is asked first, so a series with nothing to change is neither opened nor backed up. */
function overSeriesFile<Tallies>(sweep: (options: { apply: boolean }) => Tallies, changes: (dry: Tallies) => number) {
  return async (dbPath: string, apply: boolean, backupFolder: string): Promise<Swept<Tallies>> => {
    const dryRun = () => ({ dry: sweep({ apply: false }) });
    const { dry } = await readCopyOfSeries(dbPath, (copy) => readSeriesFile(copy.name, dryRun));
    if (!apply || changes(dry) === 0) return { ...dry, backup: null };
    const backup = await backUpSeries(dbPath, backupFolder);
    return runInSeriesContext(dbPath, () => {
      migrateEvidenceLocatorChecks(getRawDatabase());
      return { ...sweep({ apply }), backup };
    });
  };
}

export const measure = overSeriesFile<SweepTallies>(sweepChunkEvidence, ({ seen }) => seen);

export const measureRefused = overSeriesFile<ResweepTallies>(resweepRefusedQuotes, (dry) => dry.recoveredClaims);
