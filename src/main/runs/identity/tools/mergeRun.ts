/*
 * Plans the merges of a series, prints the plan, applies it and then counts what is left over. One
 * plan object passes through all three steps, so what is printed, applied and verified is the
 * same.
 */
import { formatPlan } from '../../../../shared/identity/planReport';
import type { MergeResult } from '../../../../shared/types/identity/identity';
import { newDecisionRunId } from '../../../services/identity/authoredSteps';
import { applyMerges, verifyMergeByQuery } from '../../../services/identity/identityMerge';
import { planMerges } from '../../../services/identity/identityPlan';
import { withBackedUpSeries } from '../../kit/realSeries';

function merge(dbPath: string): 0 | 1 {
  // The plan is printed before it is applied, so it can still be read when applying fails.
  const plan = planMerges(newDecisionRunId('merge'));
  console.log(formatPlan(dbPath, plan));
  // Declared outside the `try` so that the block covers the applying alone. An error from the
  // verification is passed on to the caller and not reported as a merge that was rolled back.
  let result: MergeResult;
  try {
    result = applyMerges(plan);
  } catch (failure) {
    console.log(`MERGE_FAILED — transaction rolled back, corpus untouched: ${failure}`);
    return 1;
  }
  const { losersRemaining, danglingEvidence, selfContainments } = verifyMergeByQuery(plan);
  const lines = [
    `MERGE_APPLIED run=${plan.runId}`,
    `  merges=${result.merges} losers removed=${result.losersRemoved} · facts renamed=${result.factsRenamed} · facts merged-evidence=${result.factsMergedEvidence}`,
    `  citations RE-PARENTED=${result.citationsReparented} · citations lost (self-edge claims)=${result.citationsLost}`,
    `  rows rewritten=${result.rowsRewritten} · rows deleted (collisions/self-edges)=${result.rowsDeleted}`,
    `  BY QUERY: losing refs remaining=${losersRemaining} · dangling evidence=${danglingEvidence} · self-containments=${selfContainments}`,
  ];
  if (result.graphRebuildRequired) {
    lines.push('  ⚠️ the derived graph is stale until the next app boot (it rebuilds from SQLite there).');
  }
  console.log(lines.join('\n'));
  // One leftover of any of the three sorts is enough for exit code 1. By then the merge has been
  // applied, and this function does not undo it.
  return losersRemaining + danglingEvidence + selfContainments === 0 ? 0 : 1;
}

/** Merges the names of a series that need no person, and asks the database whether that left anything behind. */
export const runIdentityMerge = (dbPath: string): Promise<0 | 1> => withBackedUpSeries(dbPath, () => merge(dbPath));
