import { PROFILE_TABLE } from '../../../../shared/identity/nameSites';
import { type IdentityDecisionRow, VERDICTS, type Verdict } from '../../../../shared/types/identity/identity';
import type { IdentityMergeEntry } from '../../../../shared/types/identity/identityLedger';
import { listLedgerEntries, listLedgerEntriesAfter } from '../../../db/queries/identity/ledger';
import { hasRow, rowOf, valuesOf } from '../../../db/queries/identity/tableRows';
import { deletedNoteOf } from '../../history/setAside';
import { type Decision, isSameDecision, readDecision } from './decisions';
import { findLaterDependant, foldedIntoMovedFact } from './laterDecisions';

/** What can be undone, and the sentence that refuses the rest. */

const moves = ({ losingRef, canonicalRef }: Decision): boolean => losingRef !== canonicalRef;

/** The decision of the same run that took over the name which this one gave, or gave the one which it took. */
const findOtherHalf = (ledger: readonly Decision[], target: Decision): Decision | undefined =>
  ledger.find(
    (decision) =>
      decision.runId === target.runId &&
      !isSameDecision(decision, target) &&
      (decision.losingRef === target.canonicalRef || decision.canonicalRef === target.losingRef) &&
      moves(decision) &&
      moves(target),
  );

/** Why a decision can't be undone without the rest of its run; null when it can. */
function findEntanglement(ledger: readonly Decision[], target: Decision): string | null {
  const { runId, losingRef: losing, canonicalRef: canonical } = target;
  const otherDecisions = ledger.filter((other) => other.runId === runId && !isSameDecision(other, target));
  const wayOut = `roll back the whole run instead (run ${runId}).`;

  const half = findOtherHalf(ledger, target);
  if (half) {
    const shared = half.losingRef === canonical ? canonical : losing;
    return `"${half.losingRef}" and "${losing}" are two halves of ONE act in this run — the name "${shared}" is both folded into and folded out of. Undoing one alone would leave the other pointing at a name nobody holds — ${wayOut}`;
  }
  for (const decision of otherDecisions) {
    const op = decision.createdAt >= target.createdAt && foldedIntoMovedFact(target, decision);
    if (!op) continue;
    return `"${decision.losingRef}" later merged its ${op.field} citations into a fact that "${losing}" had renamed. Undoing "${losing}" alone would carry those citations back to the wrong name — ${wayOut}`;
  }
  return null;
}

export const cannotRollBack = ({ losingRef, runId }: IdentityMergeEntry, why: string): Error =>
  new Error(`cannot roll back: "${losingRef}" (run ${runId}) ${why} Nothing has been undone.`);

/** The refusal to put a record back while another one has its name. */
export function nameTakenRefusal(decision: Decision): Error | null {
  const { verdict, subjectKind, losingRef: name, payload } = decision;
  // A name without a record gave its facts away in a merge, and a record that has it since would get them back.
  const returns = payload.profileRow || verdict === 'merge';
  const holder = returns ? rowOf(PROFILE_TABLE[subjectKind], { name }) : null;
  if (!holder || JSON.stringify(holder) === JSON.stringify(payload.profileRow)) return null;
  return cannotRollBack(
    decision,
    `would write over the ${subjectKind} that has that name now. Rename or delete that record first.`,
  );
}

/**
 * The refusal to undo a merge or a rename whose record has been deleted since: what hung on it went along, and another
 * may have its name by now. Its History tells where it is.
 */
export function survivorGoneRefusal(decision: Decision): Error | null {
  const { runId, verdict, subjectKind: kind, losingRef, canonicalRef: name, payload } = decision;
  if (verdict !== 'merge' || !payload.profileRow) return null;
  // A merge may end with a rename, and what it had merged before that needs the record as well.
  const isRename = payload.seededCanonical && !listLedgerEntries(runId).some((one) => one.canonicalRef === losingRef);
  const rowOp = payload.rowOps.find(({ table }) => table === 'record_saves');
  const [filedUnder = name] = rowOp ? valuesOf('record_saves', 'subject_ref', rowOp.keyAfter) : [];
  const isReplaced = filedUnder !== name;
  if (isReplaced && hasRow(PROFILE_TABLE[kind], { name: filedUnder })) {
    const way = isRename ? 'renamed to' : 'merged into';
    const why = `was ${way} "${name}", which is called "${filedUnder}" now. Give that record its name back first.`;
    return cannotRollBack(decision, why);
  }
  if (isRename) {
    const why = `was renamed to "${name}" and deleted since, and another record has that name now.`;
    return isReplaced ? cannotRollBack(decision, why) : null;
  }
  const isGone = !hasRow(PROFILE_TABLE[kind], { name }) && deletedNoteOf(kind, name) !== null;
  const why = `was merged into "${name}", which has been deleted since. Bring that record back first.`;
  return isReplaced || isGone ? cannotRollBack(decision, why) : null;
}

/** The refusal that lies with the record itself, as it stands now. */
const recordRefusal = (decision: Decision): Error | null => nameTakenRefusal(decision) ?? survivorGoneRefusal(decision);

function assertUndoableAlone(runId: string, losingRef: string): void {
  const run = listLedgerEntries(runId).map(readDecision);
  const target = run.find((decision) => decision.losingRef === losingRef);
  if (!target) throw new Error(`no decision for "${losingRef}" in run ${runId}`);
  const entanglement = findEntanglement(run, target);
  if (entanglement) throw new Error(`cannot undo this decision alone — ${entanglement}`);
}

function assertKnownVerdict(decision: Decision): void {
  if (VERDICTS.includes(decision.verdict as Verdict)) return;
  throw cannotRollBack(
    decision,
    `carries an unrecognised verdict "${decision.verdict}" — rollback has no branch for it, and treating it as a merge would replay a payload this decision never wrote.`,
  );
}

function builtOnRefusal(decision: Decision, laterDecisions: readonly Decision[]): Error | null {
  const laterDecision = findLaterDependant(decision, laterDecisions);
  if (!laterDecision) return null;
  const description = `the later decision on "${laterDecision.losingRef}" (run ${laterDecision.runId})`;
  return cannotRollBack(decision, `would put back what ${description} has changed since. Undo that one first.`);
}

/** Refuses when a decision that is to stay builds on one of these. */
function assertNothingBuildsOn(selection: Decision[]): void {
  const [oldest] = selection;
  if (!oldest) return;
  const stayingDecisions: Decision[] = [];
  for (const entry of [oldest, ...listLedgerEntriesAfter(oldest)].reverse()) {
    const selected = selection.find((decision) => isSameDecision(decision, entry));
    const refusal = selected && builtOnRefusal(selected, stayingDecisions);
    if (refusal) throw refusal;
    if (!selected) stayingDecisions.unshift(readDecision(entry));
  }
}

/** The decisions of a run, those on one name, the one that is both, or all there are. Refuses unless all can go. */
export function selectUndoable(runId?: string | null, losingRef?: string | null): Decision[] {
  if (runId != null && losingRef != null) assertUndoableAlone(runId, losingRef);
  const selection = listLedgerEntries(runId, losingRef).map(readDecision);
  selection.toReversed().forEach(assertKnownVerdict);
  assertNothingBuildsOn(selection);
  return selection;
}

/** What would refuse to undo an act of two halves. Its newest half is undone first, and meets the records as they are. */
function runRefusal(ledger: readonly Decision[], runId: string): Error | null {
  const run = ledger.filter((decision) => decision.runId === runId);
  for (const decision of run.toReversed()) {
    const laterDecisions = ledger.slice(ledger.indexOf(decision) + 1).filter((other) => other.runId !== runId);
    const refusal = builtOnRefusal(decision, laterDecisions);
    if (refusal) return refusal;
  }
  const newest = run.at(-1);
  return newest ? recordRefusal(newest) : null;
}

/** Whether a decision goes only with its run, and what would refuse to undo it. `ledger` holds all since its run began. */
export function undoStateOf(
  target: Decision,
  ledger: readonly Decision[],
): Pick<IdentityDecisionRow, 'undoBlocked' | 'undoneWithRun'> {
  // A tool's run may hold hundreds of merges; an author's is one act.
  if (target.decidedBy === 'human' && findOtherHalf(ledger, target)) {
    return { undoBlocked: runRefusal(ledger, target.runId)?.message ?? null, undoneWithRun: true };
  }
  const laterDecisions = ledger.slice(ledger.indexOf(target) + 1);
  const refusal = () => builtOnRefusal(target, laterDecisions) ?? recordRefusal(target);
  return { undoBlocked: findEntanglement(ledger, target) ?? refusal()?.message ?? null, undoneWithRun: false };
}
