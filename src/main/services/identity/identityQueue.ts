import { queueKey } from '../../../shared/identity/nameGroups';
import { PHONETIC_STANDARD, phoneticPairsIn } from '../../../shared/identity/phonetics';
import {
  type IdentityClass,
  type IdentityQueue,
  MERGE_SUBJECT_KINDS,
  type MergeSubjectKind,
  type NameWeight,
} from '../../../shared/types/identity/identity';
import { listDecidedNames, upsertLedgerEntry } from '../../db/queries/identity/ledger';
import { weighNameIn } from '../../db/queries/identity/namedFacts';
import { listMissingSiteTables } from '../../db/queries/identity/siteRows';
import { judgeRecordNames, proposalOf } from './identityPlan';

/** A name is weighed for the proposal, for its card, and again in every other group that holds it. */
function weighEachOnce(kind: MergeSubjectKind): (name: string) => NameWeight {
  const [weigh, weights] = [weighNameIn(kind), new Map<string, NameWeight>()];
  return (name) => {
    const weight = weights.get(name) ?? weigh(name);
    weights.set(name, weight);
    return weight;
  };
}

/** The author's open questions: every group in which two names or more are still undecided. */
export function assembleIdentityQueue(settings = PHONETIC_STANDARD): IdentityQueue {
  const queue: IdentityQueue = { pending: [], decided: 0, missingTables: listMissingSiteTables() };
  for (const subjectKind of MERGE_SUBJECT_KINDS) {
    const decided = new Set(listDecidedNames(subjectKind));
    const weigh = weighEachOnce(subjectKind);
    for (const { group, refusal, choice } of judgeRecordNames(subjectKind, settings, weigh)) {
      const { identityClass, members, bridged } = group;
      const open = members.filter((name) => !decided.has(name));
      if (open.length < 2) {
        queue.decided += 1;
        continue;
      }
      queue.pending.push({
        key: queueKey(subjectKind, members),
        subjectKind,
        identityClass,
        bridged,
        members: open.map((name) => {
          const { facts, citations, context } = weigh(name);
          return { name, facts, citations, context };
        }),
        phoneticDiffs: identityClass === 'phonetic-variant' ? phoneticPairsIn(open, settings) : [],
        refusalClass: refusal?.refusalClass ?? null,
        reason: refusal?.reason ?? 'the tool would merge this automatically',
        proposal: choice ? proposalOf(members, choice) : null,
      });
    }
  }
  return queue;
}

/** Keeps the author's word that these names are different subjects, so that the queue doesn't ask again. */
export function recordRejection(
  runId: string,
  subjectKind: MergeSubjectKind,
  identityClass: IdentityClass,
  members: readonly string[],
  note?: string,
): number {
  for (const name of members) {
    upsertLedgerEntry({
      runId,
      subjectKind,
      losingRef: name,
      canonicalRef: name,
      identityClass,
      rule: 'human:rejected',
      decidedBy: 'human',
      verdict: 'reject',
      payload: { note },
    });
  }
  return members.length;
}
