import { byName } from '../../../shared/common/collator';
import type { IdentityClass, MergeResult, MergeSubjectKind } from '../../../shared/types/identity/identity';
import type { DecisionOf, DecisionOutcome, IdentityDecision } from '../../../shared/types/identity/identityActs';
import { inTransaction } from '../../db/database';
import { factsOn, getProfileRow, insertProfileRow } from '../../db/queries/identity/profileRows';
import { setAsideDeleted } from '../history/setAside';
import { fold, foldVerified, log, newDecisionRunId } from './authoredSteps';
import { recordRejection } from './identityQueue';
import { containPlaces, linkPersonas, linkVariants } from './linkDecisions';

/** Gives a member of a group a name that no record holds. Its undo leaves the record of that name in place. */
function renameOntoCanonical(
  runId: string,
  subjectKind: MergeSubjectKind,
  identityClass: IdentityClass,
  from: string,
  to: string,
): MergeResult {
  if (getProfileRow(subjectKind, to)) {
    throw new Error(
      `cannot rename "${from}" → "${to}": a ${subjectKind} already holds that name (merge into it instead)`,
    );
  }
  if (to.trim() === '') throw new Error('a rename needs a non-empty name');
  setAsideDeleted(subjectKind, to);
  insertProfileRow(subjectKind, { name: to });
  const rule = `human:renamed-to-chosen-canonical (from "${from}")`;
  return fold(runId, { subjectKind, identityClass, canonicalRef: to, losingRefs: [from], rule });
}

function mostDescribed(kind: MergeSubjectKind, names: string[]): string {
  const [first] = names
    .map((name) => ({ name, facts: factsOn(kind, name) }))
    .sort((one, other) => other.facts - one.facts || byName(one, other));
  if (!first) throw new Error('a merge needs at least one losing name');
  return first.name;
}

const MERGE_COUNTS = [
  'merges',
  'losersRemoved',
  'factsRenamed',
  'factsMergedEvidence',
  'citationsReparented',
  'citationsLost',
  'rowsRewritten',
  'rowsDeleted',
] as const;

function addedUp(first: MergeResult | null, second: MergeResult): MergeResult {
  const sum = { ...second };
  for (const count of MERGE_COUNTS) sum[count] += first?.[count] ?? 0;
  return sum;
}

function mergeGroup(runId: string, decision: DecisionOf<'merge'>): Partial<DecisionOutcome> {
  const { subjectKind, identityClass, canonicalRef } = decision;
  const losers = [...new Set(decision.losingRefs)].filter((name) => name !== canonicalRef);
  const seed = getProfileRow(subjectKind, canonicalRef) ? null : mostDescribed(subjectKind, losers);
  let merge = seed === null ? null : renameOntoCanonical(runId, subjectKind, identityClass, seed, canonicalRef);
  const losingRefs = losers.filter((name) => name !== seed);
  if (losingRefs.length > 0) {
    const request = { subjectKind, identityClass, canonicalRef, losingRefs, rule: 'human:queue-decision' };
    merge = addedUp(merge, foldVerified('merge', runId, request));
  }
  const renamed = seed === null ? '' : ` (renamed from "${seed}")`;
  log.info(`MERGE run=${runId} canonical="${canonicalRef}" losers=${decision.losingRefs.length}${renamed}`);
  return { renamedFrom: seed, merge, graphRebuildRequired: merge !== null };
}

function carryOut(runId: string, decision: IdentityDecision): Partial<DecisionOutcome> {
  switch (decision.verdict) {
    case 'variant':
      return linkVariants(runId, decision);
    case 'persona':
      return linkPersonas(runId, decision);
    case 'contain':
      return containPlaces(runId, decision);
    case 'reject': {
      const { subjectKind, identityClass, members, note } = decision;
      return { rejectionsRecorded: recordRejection(runId, subjectKind, identityClass, members, note) };
    }
    default:
      return mergeGroup(runId, decision);
  }
}

/** Carries out the author's answer to a group of the queue, whole or not at all, as one run of the ledger. */
export function applyDecision(decision: IdentityDecision): DecisionOutcome {
  const runId = newDecisionRunId(decision.verdict);
  return {
    runId,
    verdict: decision.verdict,
    renamedFrom: null,
    merge: null,
    containmentsWritten: 0,
    factsWritten: 0,
    rejectionsRecorded: 0,
    variantsLinked: 0,
    graphRebuildRequired: false,
    ...inTransaction(() => carryOut(runId, decision)),
  };
}
