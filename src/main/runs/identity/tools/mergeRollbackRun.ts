/*
 * Takes its scope from two environment variables, runs the rollback on a backed-up series and
 * prints what was restored, or the failure, with a matching exit code.
 */
import { rollbackMerges } from '../../../services/identity/identityMerge';
import { withBackedUpSeries } from '../../kit/realSeries';

/** Undoes the identity decisions of a series: all, those of one run, or one of them. */
export async function runMergeRollback(dbPath: string): Promise<0 | 1> {
  // An empty variable counts as unset: `||` turns it into null, where `??` would have kept it.
  const runId = process.env.KELMO_IDENTITY_MERGE_RUN || null;
  const losingRef = process.env.KELMO_IDENTITY_MERGE_LOSER || null;
  // A losing name is accepted only together with its run. This is settled before the series is
  // opened.
  if (losingRef && !runId) {
    console.log('MERGE_ROLLBACK_FAILED — KELMO_IDENTITY_MERGE_LOSER requires KELMO_IDENTITY_MERGE_RUN');
    return 1;
  }
  if (losingRef) console.log(`  (undoing ONE decision: "${losingRef}")`);
  try {
    const result = await withBackedUpSeries(dbPath, () => rollbackMerges(runId, losingRef));
    console.log(`MERGE_ROLLBACK run=${result.runId}`);
    console.log(
      `  merges undone=${result.mergesUndone} · profiles restored=${result.profilesRestored} · facts restored=${result.factsRestored} · citations returned=${result.citationsReturned} · rows restored=${result.rowsRestored}`,
    );
    return 0;
  } catch (failure) {
    console.log(`MERGE_ROLLBACK_FAILED — transaction rolled back: ${failure}`);
    return 1;
  }
}
