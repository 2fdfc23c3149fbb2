/*
 * Turns one answer about a group of names into database writes and a single outcome. applyDecision
 * makes a run id and calls carryOut inside a transaction, which hands the decision to the step for
 * its verdict. A merge goes through mergeGroup, which picks between two orders of work: mergeInto
 * first gives the kept name a record if it has none and then folds the rest, while
 * mergeUnderNameOf folds first and renames last. Both report the name that was renamed, if one
 * was, and the counts of the merge. The run id is handed down through each step.
 */
import { byName } from '../../../shared/common/collator';
import { columnOfField } from '../../../shared/identity/nameSites';
import type {
  IdentityClass,
  MergeGroupRequest,
  MergeResult,
  MergeSubjectKind,
} from '../../../shared/types/identity/identity';
import type { DecisionOf, DecisionOutcome, IdentityDecision } from '../../../shared/types/identity/identityActs';
import type { TableRow } from '../../../shared/types/identity/identityLedger';
import { inTransaction } from '../../db/database';
import { FACTS } from '../../db/queries/identity/namedFacts';
import { factsOn, getProfileRow, insertProfileRow } from '../../db/queries/identity/profileRows';
import { rowsOf } from '../../db/queries/identity/tableRows';
import { setAsideDeleted } from '../history/setAside';
import { fold, foldAsCanon, foldVerified, log, newDecisionRunId } from './authoredSteps';
import { linkRefusal } from './identityPlan';
import { recordRejection } from './identityQueue';
import { containPlaces, linkPersonas, linkVariants } from './linkDecisions';
import { renameSubject } from './rename';

/** Gives a member of a group a name that no record holds. Its undo leaves the record of that name in place. */
function renameOntoCanonical(
  runId: string,
  subjectKind: MergeSubjectKind,
  identityClass: IdentityClass,
  from: string,
  to: string,
): MergeResult {
  // A rename needs a free name, because the insert below makes a new record for it. Two records
  // that both exist have to go through a merge.
  if (getProfileRow(subjectKind, to)) {
    throw new Error(
      `cannot rename "${from}" → "${to}": a ${subjectKind} already holds that name (merge into it instead)`,
    );
  }
  if (to.trim() === '') throw new Error('a rename needs a non-empty name');
  // This comes before the insert, while no record holds the name.
  setAsideDeleted(subjectKind, to);
  // Otherwise a record out of canon would give it nothing.
  insertProfileRow(subjectKind, { name: to, in_canon: getProfileRow(subjectKind, from)?.in_canon ?? 1 });
  // The rule keeps the old name, so the ledger tells this rename from an ordinary merge.
  const rule = `human:renamed-to-chosen-canonical (from "${from}")`;
  return fold(runId, { subjectKind, identityClass, canonicalRef: to, losingRefs: [from], rule });
}

/**
 * A name without a record counts as not canon, since undefined is not 1.
 */
const isCanon = (kind: MergeSubjectKind, name: string): boolean => getProfileRow(kind, name)?.in_canon === 1;

/** Canon ones come first, since the merged record is in canon if this one is. */
function mostDescribed(kind: MergeSubjectKind, names: string[]): string {
  // Canon outweighs the number of facts, and the name settles a tie so that the same group gives
  // the same answer. A canon record with 3 facts comes before one out of canon with 40.
  const [first] = names
    .map((name) => ({ name, facts: factsOn(kind, name), canon: Number(isCanon(kind, name)) }))
    .sort((one, other) => other.canon - one.canon || other.facts - one.facts || byName(one, other));
  if (!first) throw new Error('a merge needs at least one losing name');
  return first.name;
}

/**
 * The fields of a result that can be summed. A counter left out of this list would keep the second
 * step's value alone in a merge of two steps.
 */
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

/**
 * Joins the results of two steps into one. What isn't a count, such as the run id, comes from the
 * second. With losersRemoved 1 in the first and 2 in the second, the sum says 3; a null first adds
 * 0.
 */
function addedUp(first: MergeResult | null, second: MergeResult): MergeResult {
  const sum = { ...second };
  for (const count of MERGE_COUNTS) sum[count] += first?.[count] ?? 0;
  return sum;
}

type Merged = Pick<DecisionOutcome, 'renamedFrom' | 'merge'>;

function mergeInto(runId: string, request: MergeGroupRequest): Merged {
  const { subjectKind, identityClass, canonicalRef } = request;
  // The seed is the losing name whose record becomes the canonical one. It is null when the
  // canonical name already has a record, and then nothing is renamed.
  const seed = getProfileRow(subjectKind, canonicalRef) ? null : mostDescribed(subjectKind, request.losingRefs);
  const merge = seed === null ? null : renameOntoCanonical(runId, subjectKind, identityClass, seed, canonicalRef);
  // The seed has already been folded by the rename, so folding it again would look for a record
  // that has moved.
  const losingRefs = request.losingRefs.filter((name) => name !== seed);
  // With the seed as the only losing name, the rename was the whole merge. With no losing names
  // and a record already there, merge stays null and nothing has been written.
  if (losingRefs.length === 0) return { renamedFrom: seed, merge };
  return { renamedFrom: seed, merge: addedUp(merge, foldVerified('merge', runId, { ...request, losingRefs })) };
}

/** The texts of a record that others claim and the author has neither typed nor taken into canon, as blanks. */
function blankedClaims(kind: MergeSubjectKind, name: string): TableRow {
  // A column is blanked while its text is still the very one that the claim asserts. A text that
  // has since come to differ stays. The result may be empty.
  const record = getProfileRow(kind, name);
  const columns = rowsOf(FACTS, { subject_kind: kind, subject_ref: name, in_canon: 0 })
    .filter(({ origin, field, asserted_value }) => {
      return origin !== 'authored' && record?.[columnOfField(String(field))] === asserted_value;
    })
    .map(({ field }) => columnOfField(String(field)));
  return Object.fromEntries(columns.map((column) => [column, '']));
}

/**
 * Merges canon records into one that isn't: the most described of them takes in the others, and then the name. So whoever
 * is canon stays so, with what her books say, and the undo gives each record back whole.
 */
function mergeUnderNameOf(runId: string, request: MergeGroupRequest): Merged {
  const { subjectKind: kind, canonicalRef: name, losingRefs } = request;
  // Asked before the first write, so a refusal comes before anything is folded.
  const refusal = linkRefusal(kind, name, losingRefs);
  if (refusal) throw new Error(refusal);
  const canonName = mostDescribed(kind, losingRefs);
  // The names swap places for the fold. With A out of canon as the chosen name and B and C losing,
  // B being the most described, A and C are folded into B, and B is then renamed to A.
  const foldedNames = [name, ...losingRefs.filter((losing) => losing !== canonName)];
  const folded = foldAsCanon({ runId, subjectKind: kind, losingRef: name }, blankedClaims(kind, name), () =>
    foldVerified('merge', runId, { ...request, canonicalRef: canonName, losingRefs: foldedNames }),
  );
  // The rename has to come last, since the name belongs to the other record until the fold has
  // taken it in. The counts of both steps are added up.
  return { renamedFrom: canonName, merge: addedUp(folded, renameSubject(kind, canonName, name, runId)) };
}

function mergeGroup(runId: string, decision: DecisionOf<'merge'>): Partial<DecisionOutcome> {
  const { subjectKind, identityClass, canonicalRef } = decision;
  // A name given twice would be folded a second time after its record had gone, and the canonical
  // name can't be folded into itself.
  const losingRefs = [...new Set(decision.losingRefs)].filter((name) => name !== canonicalRef);
  const request = { subjectKind, identityClass, canonicalRef, losingRefs, rule: 'human:queue-decision' };
  // A canonical name without a record gives undefined here, not 0, so it goes to mergeInto and
  // gets its record by a rename.
  const isOutcast = getProfileRow(subjectKind, canonicalRef)?.in_canon === 0;
  const takesName = isOutcast && losingRefs.some((name) => isCanon(subjectKind, name));
  const { renamedFrom, merge } = takesName ? mergeUnderNameOf(runId, request) : mergeInto(runId, request);
  const renamed = renamedFrom === null ? '' : ` (renamed from "${renamedFrom}")`;
  log.info(`MERGE run=${runId} canonical="${canonicalRef}" losers=${decision.losingRefs.length}${renamed}`);
  return { renamedFrom, merge, graphRebuildRequired: merge !== null };
}

/**
 * The default is left with merges, the one kind of decision that mergeGroup accepts.
 */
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
  // The spread stands last, so what the verdict's step reports replaces these defaults. If the
  // step throws, no outcome is returned.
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
