import { formatPlan } from '../../../../shared/identity/planReport';
import { readSeriesFile } from '../../../db/database';
import { planMerges } from '../../../services/identity/identityPlan';

/** Prints what the merge run would do to a series, and leaves its file as it is. */
export function runMergeDryRun(dbPath: string): 0 {
  console.log(readSeriesFile(dbPath, () => formatPlan(dbPath, planMerges('dryrun'))));
  return 0;
}
