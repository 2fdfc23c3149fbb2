import type {
  ContainPayload,
  DisownPayload,
  IdentityMergeEntry,
  LinkPayload,
  MergePayload,
} from '../../../../shared/types/identity/identityLedger';
import { emptyPayload } from './merge';

/** A ledger row with its payload read. What a verdict doesn't write is absent, or an empty list. */
export interface Decision extends IdentityMergeEntry {
  payload: MergePayload & Partial<ContainPayload & LinkPayload & Pick<DisownPayload, 'disownedAt' | 'replacedFacts'>>;
}

export const readDecision = (entry: IdentityMergeEntry): Decision => ({
  ...entry,
  payload: { ...emptyPayload(), ...JSON.parse(entry.payloadJson) },
});

export const isSameDecision = (a: IdentityMergeEntry, b: IdentityMergeEntry): boolean =>
  a.runId === b.runId && a.subjectKind === b.subjectKind && a.losingRef === b.losingRef;

/** Works a thing out once for a decision: the list of decisions holds each against every other. */
export function perDecision<Value extends object>(compute: (decision: Decision) => Value) {
  const values = new WeakMap<Decision, Value>();
  return (decision: Decision): Value => {
    const value = values.get(decision) ?? compute(decision);
    values.set(decision, value);
    return value;
  };
}
