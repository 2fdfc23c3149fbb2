/*
 * Merges one named record into another by checking both names and handing a single "merge"
 * decision to `applyDecision`. The checks come first, so a refused merge never reaches that step.
 * The in-app variant wraps the same outcome for its caller.
 */
import type { MergeSubjectKind } from '../../../shared/types/identity/identity';
import type { ActResult, DecisionOutcome } from '../../../shared/types/identity/identityActs';
import { getProfileRow } from '../../db/queries/identity/profileRows';
import { log } from './authoredSteps';
import { applyDecision } from './identityDecision';

const AUTHORED_MERGE_IDENTITY_CLASS = 'authored-merge';

/** Folds one record into another that exists. */
export function mergeSubject(subjectKind: MergeSubjectKind, from: string, target: string): DecisionOutcome {
  // Only the target is trimmed; `from` is looked up exactly as given.
  const into = target.trim();
  if (into === '') throw new Error('a merge needs a target name');
  if (into === from) throw new Error(`"${from}" cannot be merged into itself`);
  if (!getProfileRow(subjectKind, from)) throw new Error(`cannot merge "${from}": no ${subjectKind} by that name`);
  // Both records must exist. A target without one is refused with a pointer to renaming, which
  // makes the new record itself.
  if (!getProfileRow(subjectKind, into)) {
    throw new Error(
      `no ${subjectKind} named "${into}" exists — that is a RENAME, not a merge (rename "${from}" instead)`,
    );
  }
  const outcome = applyDecision({
    verdict: 'merge',
    subjectKind,
    identityClass: AUTHORED_MERGE_IDENTITY_CLASS,
    canonicalRef: into,
    losingRefs: [from],
  });
  const { losersRemoved, factsRenamed, factsMergedEvidence } = outcome.merge ?? {};
  log.info(
    `AUTHORED_MERGE ${subjectKind} "${from}" → "${into}" losersRemoved=${losersRemoved} facts=${factsRenamed}/${factsMergedEvidence}`,
  );
  return outcome;
}

export function mergeSubjectInApp(
  kind: MergeSubjectKind,
  from: string,
  into: string,
): ActResult<'merged', DecisionOutcome> {
  const merged = mergeSubject(kind, from, into);
  // Repeats the outcome's own rebuild flag at the top level, where `ActResult` carries it.
  return { merged, graphRebuildRequired: merged.graphRebuildRequired };
}
