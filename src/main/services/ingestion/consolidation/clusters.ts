import { groupBy } from '../../../../shared/common/groupBy';
import { asText } from '../../../../shared/common/unknownValues';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { ConsolidationWorkload } from '../../../../shared/types/ingestion/consolidation';
import { type CandidateType, ENTITY_CANDIDATE_TYPES } from '../../../../shared/types/ingestion/extraction';
import {
  type CandidateTitle,
  eachFoundTie,
  eachPendingTitle,
  getCandidate,
} from '../../../db/queries/ingestion/candidates';
import type { ConsolidationCluster } from '../../lanes/consolidationResolver';
import { forEachInSlices } from '../../tasks/inSlices';
import { resolveIngestDisposition } from '../ingestDisposition';
import { groupLookAlikes, type Relative } from './lookAlikes';

export const toMember = (candidate: IngestionCandidate) => ({ ...candidate, candidateId: candidate.id });

/** A candidate as it stood when the model was asked. */
export type Member = ReturnType<typeof toMember>;

export interface CandidateCluster extends ConsolidationCluster {
  candidateType: CandidateType;
  members: Member[];
}

/**
 * The candidates that may be merged. What an earlier consolidation made is among them while it is pending. Another version of the story is
 * not: a merged candidate belongs to no document, so it would be promoted over the canon records in place of onto variants.
 */
export async function eligibleForConsolidation(): Promise<CandidateTitle[]> {
  const dispositions = new Map<string, string>();
  const eligible: CandidateTitle[] = [];
  await forEachInSlices(eachPendingTitle(ENTITY_CANDIDATE_TYPES), (candidate) => {
    const source = `${candidate.runId} ${candidate.documentId}`;
    if (!dispositions.has(source)) dispositions.set(source, resolveIngestDisposition(candidate));
    if (dispositions.get(source) !== 'variant') eligible.push(candidate);
  });
  return eligible;
}

/** What the other end of such a tie is. Of a kind like "Knows" many are the same to somebody. */
const OTHER_END = new Map<unknown, string>([
  ['SPOUSE_OF', 'SPOUSE_OF'],
  ['SIBLING_OF', 'SIBLING_OF'],
  ['PARENT_OF', 'CHILD_OF'],
  ['CHILD_OF', 'PARENT_OF'],
]);

/** Who is the spouse, sibling, parent or child of whom, from both ends of each tie that was found. */
async function listRelatives(): Promise<Relative[]> {
  const relatives: Relative[] = [];
  await forEachInSlices(eachFoundTie(), (tie) => {
    const [from, type, to, otherEnd] = [asText(tie.from), asText(tie.type), asText(tie.to), OTHER_END.get(tie.type)];
    if (otherEnd) relatives.push({ name: from, as: type, to }, { name: to, as: otherEnd, to: from });
  });
  return relatives;
}

/** Groups the candidates that look alike. A place and a character of one name are two things. */
async function lookAlikesByType(candidates: readonly CandidateTitle[]) {
  const groups: { candidateType: CandidateType; group: CandidateTitle[] }[] = [];
  for (const [candidateType, candidatesOfType] of groupBy(candidates, (candidate) => candidate.candidateType)) {
    const relatives = candidateType === 'character' ? await listRelatives() : [];
    for (const group of await groupLookAlikes(candidatesOfType, relatives)) groups.push({ candidateType, group });
  }
  return groups;
}

/** The groups of candidates about which a model is asked, each candidate with all that it tells. */
export async function buildClusters(candidates: readonly CandidateTitle[]): Promise<CandidateCluster[]> {
  const clusters: CandidateCluster[] = [];
  await forEachInSlices(await lookAlikesByType(candidates), ({ candidateType, group }) => {
    const members = group.flatMap(({ id }) => getCandidate(id) ?? []).map(toMember);
    if (members.length > 1) clusters.push({ id: `cluster-${clusters.length}`, candidateType, members });
  });
  return clusters;
}

/** What the author is asked to pay for, found in the same way as a run finds it. */
export async function consolidationWorkload(candidates?: readonly CandidateTitle[]): Promise<ConsolidationWorkload> {
  const eligible = candidates ?? (await eligibleForConsolidation());
  return { eligible: eligible.length, clusters: (await lookAlikesByType(eligible)).length };
}
