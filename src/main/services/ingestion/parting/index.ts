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
import { type Joined, listJoined, openNamesWithout, type Told } from './names';
import { nameAgain, partLists } from './records';
import { listUnsaid } from './unsaid';

/**
 * While several records are one, texts go on telling of each, and all of it is written to that one. When the merge is undone,
 * each gets what was told under its name, as if they had never been one.
 */

/** The replaced values that the undo gives back by itself. */
function listReturning(undone: readonly IdentityMergeEntry[]): ReadonlySet<unknown> {
  const payloads = undone.map(({ payloadJson }): Partial<MergePayload> => JSON.parse(payloadJson));
  return new Set(
    payloads.flatMap(({ rowOps = [], archivedIds = [] }) => [
      ...archivedIds,
      ...rowOps.map(({ keyAfter }) => keyAfter.id),
    ]),
  );
}

function part(joined: Joined, undone: readonly IdentityMergeEntry[], promoted: IngestionCandidate[]): () => string[] {
  const { kind, names } = joined;
  const nameIn = openNamesWithout(kind, undone);
  const whose = (finding: IngestionCandidate | null): string | undefined =>
    finding ? nameIn(finding).names.find((name) => names.includes(name)) : undefined;
  const findings = new Map(promoted.filter((one) => whose(one)).map((one) => [one.id, nameIn(one)]));
  if (findings.size === 0) return () => [];

  const owners = new Map<string | null, string>([[null, names[0]]]);
  function ownerOf({ candidateId }: QuotedPassage): string {
    const owner = owners.get(candidateId) ?? whose(getCandidate(candidateId ?? '')) ?? names[0];
    owners.set(candidateId, owner);
    return owner;
  }
  const quotations = listFieldsQuoting([...findings.keys()]);
  const writtenIds = new Set(quotations.map(({ candidateId }) => candidateId));
  const returning = listReturning(undone);
  const ofFields = groupBy(quotations, ({ subjectKind, subjectRef, field }) =>
    JSON.stringify([subjectKind, subjectRef, field]),
  );
  const partings = [...ofFields.values()].flatMap((ofField) => {
    const [place] = ofField;
    if (!place) return [];
    if (isOneOf([kind, 'relationship', 'skill', 'containment'], place.subjectKind)) {
      return partField(place, { ...joined, ownerOf, returning });
    }
    return () =>
      nameAgain(
        place,
        joined,
        ofField.flatMap(({ candidateId }) => findings.get(candidateId) ?? []),
      );
  });
  let approved: Told[] | null = null;
  const lists = partLists(joined, [...findings.values()], () => {
    approved ??= listCandidatesByStatus('approved').flatMap((one) => (one.candidateType === kind ? nameIn(one) : []));
    return approved;
  });
  return () => {
    for (const partOne of [...partings, lists]) partOne();
    const mergedAt = Math.min(...undone.map(({ createdAt }) => Date.parse(`${createdAt}Z`)));
    return listUnsaid([...findings.values()], (id) => writtenIds.has(id), mergedAt);
  };
}

/**
 * Reads what has been told since these merges. What this answers is to be called after their undo, and then names the findings
 * that have to be promoted once more.
 */
export function openParting(undone: readonly IdentityMergeEntry[]): () => string[] {
  const [oldest] = undone;
  const joined = listJoined(undone);
  const promoted = oldest && joined.length > 0 ? listPromotedSince(oldest.createdAt) : [];
  const partings = promoted.length > 0 ? joined.map((one) => part(one, undone, promoted)) : [];
  return () => {
    const unsaid = partings.flatMap((partOne) => partOne());
    unstampPromotions(unsaid);
    return unsaid;
  };
}
