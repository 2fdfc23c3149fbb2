import { groupBy } from '../../../../shared/common/groupBy';
import { isOneOf } from '../../../../shared/common/unknownValues';
import type { QuotedPassage } from '../../../../shared/types/facts/facts';
import type { IdentityMergeEntry, MergePayload } from '../../../../shared/types/identity/identityLedger';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { listFieldsQuoting } from '../../../db/queries/facts/factEvidence';
import {
  getCandidate,
  listCandidatesByStatus,
  listPromotedSince,
  unstampPromotions,
} from '../../../db/queries/ingestion/candidates';
import { partField } from './fields';
import { createReaderWithout, type Joined, listJoined, type Told } from './names';
import { partLists, restoreNames } from './records';
import { listUnsaid } from './unsaid';

/**
 * While several records are one, texts go on telling of each, and all of it is written to that one. When the merge is undone,
 * each gets what was told under its name, as if they had never been one.
 */

/** The replaced values that the undo gives back by itself. */
function listRestoredIds(undone: readonly IdentityMergeEntry[]): ReadonlySet<unknown> {
  const payloads = undone.map(({ payloadJson }): Partial<MergePayload> => JSON.parse(payloadJson));
  return new Set(
    payloads.flatMap(({ rowOps = [], archivedIds = [] }) => [
      ...archivedIds,
      ...rowOps.map(({ keyAfter }) => keyAfter.id),
    ]),
  );
}

/**
 * Plans what each of the subjects in one record gets of all that texts have told since they were merged. What stood there before comes
 * back by the undo itself (`rollbackMerges`). So this reads before the undo, and what it answers writes after it, and then names the
 * findings to be promoted once more.
 */
function planParting(
  joined: Joined,
  undone: readonly IdentityMergeEntry[],
  promoted: IngestionCandidate[],
): () => string[] {
  const { kind, names } = joined;
  const withoutMerges = createReaderWithout(kind, undone);
  // Of the names that were one, the one that a finding tells of.
  const nameOfOwner = (finding: IngestionCandidate | null): string | undefined =>
    finding ? withoutMerges(finding).names.find((name) => names.includes(name)) : undefined;
  const findingsById = new Map(promoted.filter((one) => nameOfOwner(one)).map((one) => [one.id, withoutMerges(one)]));
  if (findingsById.size === 0) return () => [];

  // What nobody can assign belongs to the record that took in the others.
  const owners = new Map<string | null, string>([[null, names[0]]]);
  function ownerOf({ candidateId }: QuotedPassage): string {
    const owner = owners.get(candidateId) ?? nameOfOwner(getCandidate(candidateId ?? '')) ?? names[0];
    owners.set(candidateId, owner);
    return owner;
  }
  const quotations = listFieldsQuoting([...findingsById.keys()]);
  const writtenIds = new Set(quotations.map(({ candidateId }) => candidateId));
  const restoredIds = listRestoredIds(undone);
  const mergedAt = Math.min(...undone.map(({ createdAt }) => Date.parse(`${createdAt}Z`)));
  const quotationsByField = groupBy(quotations, ({ subjectKind, subjectRef, field }) =>
    JSON.stringify([subjectKind, subjectRef, field]),
  );
  const partings = [...quotationsByField.values()].flatMap((fieldQuotations) => {
    const [factField] = fieldQuotations;
    if (!factField) return [];
    if (isOneOf([kind, 'relationship', 'skill', 'containment'], factField.subjectKind)) {
      return partField(factField, { ...joined, ownerOf, restoredIds, mergedAt });
    }
    return () =>
      restoreNames(
        factField,
        joined,
        fieldQuotations.flatMap(({ candidateId }) => findingsById.get(candidateId) ?? []),
      );
  });
  let approved: Told[] | null = null;
  const lists = partLists(joined, [...findingsById.values()], () => {
    approved ??= listCandidatesByStatus('approved').flatMap((candidate) =>
      candidate.candidateType === kind ? withoutMerges(candidate) : [],
    );
    return approved;
  });
  return () => {
    for (const partOne of [...partings, lists]) partOne();
    return listUnsaid([...findingsById.values()], (id) => writtenIds.has(id), mergedAt);
  };
}

/**
 * Reads what has been told since these merges. What this answers is to be called after their undo. It gives each subject its own, and
 * names the findings that have to be promoted once more.
 */
export function prepareParting(undone: readonly IdentityMergeEntry[]): () => string[] {
  const [oldest] = undone;
  const joined = listJoined(undone);
  const promoted = oldest && joined.length > 0 ? listPromotedSince(oldest.createdAt) : [];
  const partings = promoted.length > 0 ? joined.map((one) => planParting(one, undone, promoted)) : [];
  return () => {
    const findingsToPromoteAgain = partings.flatMap((partOne) => partOne());
    unstampPromotions(findingsToPromoteAgain);
    return findingsToPromoteAgain;
  };
}
