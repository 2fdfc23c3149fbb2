import { asList, asText, isEmptyValue } from '../../../../shared/common/unknownValues';
import type { CandidateInput } from '../../../../shared/types/ingestion/candidate';
import type { CandidateType } from '../../../../shared/types/ingestion/extraction';
import type { ResolvedGroup } from '../../lanes/consolidationResolver';
import { resolveIngestDisposition } from '../ingestDisposition';
import { mergePayloads, nameConflicts } from '../reading/itemMerge';
import type { Member } from './clusters';
import { mergedProvenance } from './mergedProvenance';

type Payload = Member['payload'];

function dedupeAliases(canonical: string, names: readonly string[]): string[] {
  const taken = new Set(['', canonical.trim().toLowerCase()]);
  const isNew = (folded: string): boolean => !taken.has(folded) && !!taken.add(folded);
  return names.map((name) => name.trim()).filter((name) => isNew(name.toLowerCase()));
}

const kindOf = (value: unknown): string => (Array.isArray(value) ? 'list' : typeof value);

/** What the model merged, but for what is of another kind than all that the members have there: a record for a text. */
function usableFields(merged: Payload, members: readonly Payload[]): Payload {
  const isUsable = ([field, value]: [string, unknown]): boolean => {
    const held = members.map((payload) => payload[field]).filter((own) => !isEmptyValue(own));
    return held.length === 0 || held.some((own) => kindOf(own) === kindOf(value));
  };
  return Object.fromEntries(Object.entries(merged).filter(isUsable));
}

/** Only of fields in which the members differ from each other: the model may word anew what they agree on. */
function disagreement(merged: Payload, members: readonly Payload[]): string {
  const disputed = new Set(mergePayloads(members).conflicts.map(({ field }) => field));
  const conflicts = mergePayloads([merged, ...members]).conflicts.filter(({ field }) => disputed.has(field));
  return conflicts.length > 0 ? ` ⚠️ The merged entries disagree: ${nameConflicts(conflicts)}` : '';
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
  const corrected = members.map(({ fieldProvenance }, at) =>
    Object.fromEntries(
      fieldProvenance.flatMap(({ field, correctedFrom }) =>
        correctedFrom === undefined ? [] : [[field, ownFields[at]?.[field]]],
      ),
    ),
  );
  const { payload } = mergePayloads([...corrected, usableFields(group.payload, ownFields), ...ownFields]);
  const rationale = group.rationale || `Consolidated ${members.length} candidates.`;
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
      ...payload,
      aliases: dedupeAliases(title, aliases),
      consolidated: true,
      consolidated_from: members.map(({ candidateId, title, documentId, sourceChunkId }) => ({
        candidateId,
        title,
        documentId,
        sourceChunkId,
      })),
    },
    fieldProvenance: mergedProvenance(payload, members, rationale),
    qualityGrade: group.qualityGrade,
    relevanceGrade: group.relevanceGrade,
    rationale: rationale + disagreement(payload, ownFields),
  };
}
