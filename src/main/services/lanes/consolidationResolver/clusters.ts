import { asList, asRecord, asText, isOneOf } from '../../../../shared/common/unknownValues';
import { GRADES, type Grade } from '../../../../shared/types/ingestion/ingestion';
import { coerceJsonObject } from '../../ai/structuredOutput';
import { withWrittenNames, writtenName } from '../writtenNames';

/** What the model is shown of a candidate. */
export interface ClusterMember {
  title: string;
  payload: Record<string, unknown>;
  qualityGrade: string;
  relevanceGrade: string;
  rationale: string;
}

/** Candidates of one type whose titles look alike. */
export interface ConsolidationCluster {
  /** Also the request's key in a batch: letters, digits and hyphens. */
  id: string;
  candidateType: string;
  members: readonly ClusterMember[];
}

/** One real entity among a cluster's members. */
export interface ResolvedGroup {
  canonicalTitle: string;
  aliases: string[];
  memberIndexes: number[];
  /** The model saw only the beginning of each member's payload: what is missing here still has to be added from them. */
  payload: Record<string, unknown>;
  qualityGrade: Grade;
  relevanceGrade: Grade;
  rationale: string;
}

export interface ClusterResolution {
  clusterId: string;
  /** Empty when there was no usable answer, and only then: a model that merges nothing gives groups of one. */
  groups: ResolvedGroup[];
}

const gradeOf = (value: unknown): Grade => (isOneOf(GRADES, value) ? value : 'medium');

export function toGroup(raw: unknown): ResolvedGroup | null {
  const group = asRecord(raw);
  if (typeof group.canonical_title !== 'string' || !Array.isArray(group.member_indexes)) return null;
  return {
    canonicalTitle: writtenName(group.canonical_title),
    aliases: asList(group.aliases).flatMap((alias) => (typeof alias === 'string' ? writtenName(alias) : [])),
    memberIndexes: group.member_indexes.filter(Number.isInteger),
    payload: withWrittenNames(coerceJsonObject(group.payload)),
    qualityGrade: gradeOf(group.quality_grade),
    relevanceGrade: gradeOf(group.relevance_grade),
    rationale: asText(group.rationale),
  };
}

export const toResolution = (clusterId: string, answer: unknown): ClusterResolution => ({
  clusterId,
  groups: asList(asRecord(answer).groups).flatMap((raw) => toGroup(raw) ?? []),
});
