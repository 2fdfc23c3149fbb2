import type {
  ContainPayload,
  DisownPayload,
  IdentityMergeEntry,
  LinkPayload,
  MergePayload,
} from '../../../../shared/types/identity/identityLedger';
import { emptyPayload } from './merge';

/** When a decision can't be undone without the rest of its run. */

/** A ledger row with its payload read. What a verdict doesn't write is absent, or an empty list. */
export interface Decision extends IdentityMergeEntry {
  payload: MergePayload & Partial<ContainPayload & LinkPayload & Pick<DisownPayload, 'disownedAt' | 'replacedFacts'>>;
}

export const readDecision = (entry: IdentityMergeEntry): Decision => ({
  ...entry,
  payload: { ...emptyPayload(), ...JSON.parse(entry.payloadJson) },
});

export const isSameDecision = (one: IdentityMergeEntry, other: IdentityMergeEntry): boolean =>
  one.runId === other.runId && one.subjectKind === other.subjectKind && one.losingRef === other.losingRef;

/** Works a thing out once for a decision: the list of decisions holds each against every other. */
export function perDecision<Value extends object>(compute: (decision: Decision) => Value) {
  const known = new WeakMap<Decision, Value>();
  return (decision: Decision): Value => {
    const value = known.get(decision) ?? compute(decision);
    known.set(decision, value);
    return value;
  };
}

const movedFactIds = perDecision(
  ({ payload }) => new Set(payload.factOps.filter((op) => op.winningFactId === null).map((op) => op.losingFactId)),
);

/** The first of the other's facts that was folded into one which the target had brought along. */
export const foldedIntoMovedFact = (target: Decision, other: Decision) =>
  other.payload.factOps.find(({ winningFactId }) => winningFactId && movedFactIds(target).has(winningFactId));

const moves = ({ losingRef, canonicalRef }: Decision): boolean => losingRef !== canonicalRef;

/** The decision of the same run that took over the name which this one gave, or gave the one which it took. */
export const findOtherHalf = (ledger: readonly Decision[], target: Decision): Decision | undefined =>
  ledger.find(
    (other) =>
      other.runId === target.runId &&
      !isSameDecision(other, target) &&
      (other.losingRef === target.canonicalRef || other.canonicalRef === target.losingRef) &&
      moves(other) &&
      moves(target),
  );

/** Why a decision can't be undone without the rest of its run; null when it can. */
export function findEntanglement(ledger: readonly Decision[], target: Decision): string | null {
  const { runId, losingRef: losing, canonicalRef: canonical } = target;
  const others = ledger.filter((other) => other.runId === runId && !isSameDecision(other, target));
  const wayOut = `roll back the whole run instead (run ${runId}).`;

  const half = findOtherHalf(ledger, target);
  if (half) {
    const shared = half.losingRef === canonical ? canonical : losing;
    return `"${half.losingRef}" and "${losing}" are two halves of ONE act in this run — the name "${shared}" is both folded into and folded out of. Undoing one alone would leave the other pointing at a name nobody holds — ${wayOut}`;
  }
  for (const other of others) {
    const op = other.createdAt >= target.createdAt && foldedIntoMovedFact(target, other);
    if (!op) continue;
    return `"${other.losingRef}" later merged its ${op.field} citations into a fact that "${losing}" had renamed. Undoing "${losing}" alone would carry those citations back to the wrong name — ${wayOut}`;
  }
  return null;
}

export const cannotRollBack = ({ losingRef, runId }: IdentityMergeEntry, why: string): Error =>
  new Error(`cannot roll back: "${losingRef}" (run ${runId}) ${why} Nothing has been undone.`);
