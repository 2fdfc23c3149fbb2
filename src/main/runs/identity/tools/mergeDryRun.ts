import { formatPlan } from '../../../../shared/identity/planReport';
import { planMerges } from '../../../services/identity/identityPlan';
import { readCopyThroughStores } from '../../kit/realSeries';

/** Prints what the merge run would do to a series, and leaves its file as it is. */
export async function runMergeDryRun(dbPath: string): Promise<0> {
  console.log(await readCopyThroughStores(dbPath, () => formatPlan(dbPath, planMerges('dryrun'))));
  return 0;
}
