import { asList, asText } from '../../../../shared/common/unknownValues';
import type { CandidateInput } from '../../../../shared/types/ingestion/candidate';
import type { CandidateType } from '../../../../shared/types/ingestion/extraction';
import type { ResolvedGroup } from '../../lanes/consolidationResolver';
import { resolveIngestDisposition } from '../ingestDisposition';
import { mergePayloads, unionFieldProvenance } from '../reading/itemMerge';
import type { Member } from './clusters';

function dedupeAliases(canonical: string, names: readonly string[]): string[] {
  const taken = new Set(['', canonical.trim().toLowerCase()]);
  const isNew = (folded: string): boolean => !taken.has(folded) && !!taken.add(folded);
  return names.map((name) => name.trim()).filter((name) => isNew(name.toLowerCase()));
}

/** It has no document and no chunk: it spans several, and has to outlast the next reading of any of them. */
export function mergedCandidate(
  candidateType: CandidateType,
  group: ResolvedGroup,
  members: readonly Member[],
): CandidateInput {
  const title = group.canonicalTitle.trim() || (members[0]?.title ?? '');
  // The model saw only the beginning of each payload. A member's own name would undo the choice of the title.
  const ownFields = members.map(({ payload }) => ('name' in payload ? { ...payload, name: title } : payload));
  const aliases = [
    ...group.aliases,
    ...members.map((member) => member.title),
    ...members.flatMap(({ payload }) => asList(payload.aliases).map(asText)),
  ];
  return {
    candidateType,
    title,
    // Without its run, what was only a proposal would be promoted as canon.
    runId: members.find((member) => resolveIngestDisposition(member) === 'proposal')?.runId,
    payload: {
      ...mergePayloads([group.payload, ...ownFields]).payload,
      aliases: dedupeAliases(title, aliases),
      consolidated: true,
      consolidated_from: members.map(({ candidateId, title, documentId, sourceChunkId }) => ({
        candidateId,
        title,
        documentId,
        sourceChunkId,
      })),
    },
    fieldProvenance: unionFieldProvenance(
      members.map((member) => ({ fields: member.fieldProvenance, fallbackChunkId: member.sourceChunkId })),
    ),
    qualityGrade: group.qualityGrade,
    relevanceGrade: group.relevanceGrade,
    rationale: group.rationale || `Consolidated ${members.length} candidates.`,
  };
}
