import { chooseCanonical } from '../../../shared/identity/mergeRefusals';
import { classifyPair, queueKey } from '../../../shared/identity/nameGroups';
import { divideParted, partedTest } from '../../../shared/identity/partedNames';
import { PHONETIC_STANDARD, phoneticPairsIn } from '../../../shared/identity/phonetics';
import {
  type IdentityClass,
  type IdentityQueue,
  MERGE_SUBJECT_KINDS,
  type MergeSubjectKind,
  type NameWeight,
} from '../../../shared/types/identity/identity';
import { listLinkedNames, listRejections, upsertLedgerEntry } from '../../db/queries/identity/ledger';
import { weighNameIn } from '../../db/queries/identity/namedFacts';
import { listMissingSiteTables } from '../../db/queries/identity/siteRows';
import { readInSlices } from '../tasks/readInSlices';
import { groupRecordNames, judgeRecordNames, listNamesToAskAbout, proposalOf } from './identityPlan';

/** A name is weighed for the proposal, for its card, and again in every other group that holds it. */
function weighEachOnce(kind: MergeSubjectKind): (name: string) => NameWeight {
  const [weigh, weights] = [weighNameIn(kind), new Map<string, NameWeight>()];
  return (name) => {
    const weight = weights.get(name) ?? weigh(name);
    weights.set(name, weight);
    return weight;
  };
}

/**
 * The author's open questions: every group in which two names or more are still undecided. Names that she has parted come
 * to stand on different cards, where a later spelling may still belong to one of them.
 */
export function assembleIdentityQueue(settings = PHONETIC_STANDARD): IdentityQueue {
  const queue: IdentityQueue = { pending: [], decided: 0, missingTables: listMissingSiteTables() };
  for (const subjectKind of MERGE_SUBJECT_KINDS) {
    const linkedNames = new Set(listLinkedNames(subjectKind));
    const areParted = partedTest(listRejections(subjectKind));
    const weigh = weighEachOnce(subjectKind);
    const names = listNamesToAskAbout(subjectKind);
    for (const { group, refusal, choice } of judgeRecordNames(subjectKind, settings, weigh, names)) {
      const { identityClass, bridged } = group;
      const areRelated = (one: string, other: string) => classifyPair(one, other, settings) === identityClass;
      const cards = divideParted(group.members, areParted, areRelated)
        .map((members, at) => ({
          members,
          open: members.filter((name) => !linkedNames.has(name)),
          // What the author has chosen on a card stays with it when a name is parted from the others.
          key: queueKey(subjectKind, at === 0 ? group.members : members),
        }))
        .filter(({ open }) => open.length >= 2);
      if (cards.length === 0) queue.decided += 1;
      for (const { members, open, key } of cards) {
        const cardChoice = choice && chooseCanonical(members, identityClass, weigh);
        queue.pending.push({
          key,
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
          proposal: cardChoice ? proposalOf(members, cardChoice) : null,
        });
      }
    }
  }
  return queue;
}

/** The same for the page, whose other requests are answered while the names are compared: that takes longest by far. */
export const assembleIdentityQueueInSlices = (settings = PHONETIC_STANDARD): Promise<IdentityQueue> =>
  readInSlices(function* () {
    for (const kind of MERGE_SUBJECT_KINDS) yield* groupRecordNames(kind, settings, listNamesToAskAbout(kind));
    return assembleIdentityQueue(settings);
  });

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
