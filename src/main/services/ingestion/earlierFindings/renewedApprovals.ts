import type { Steps } from '../../../../shared/common/steps';
import { asList } from '../../../../shared/common/unknownValues';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { ExtractedItem, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { listAuthoredFields } from '../../../db/queries/facts/bibleFacts';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import { listFieldsQuoting } from '../../../db/queries/facts/factEvidence';
import { isCorrected, without } from '../findings/corrections';
import { hasLost, isSamePayload } from '../findings/itemMerge';
import { isInBible, refOf } from '../findings/recordFields';
import { holdsNames } from '../names/currentNames';
import type { DraftNames } from '../names/earlierNames';
import { hasSceneOf } from '../names/sceneNames';
import { isSaidBy, type Told } from './approvedBefore';
import { isDeletedSince } from './deletedSince';
import type { EarlierTexts } from './earlierTexts';
import type { OwnFindings } from './ownFindings';

export interface Ruling extends Pick<IngestionCandidate, 'status' | 'promotedAt'> {
  /** Those of earlier drafts that wait for their promotion and say the same: they would only be promoted twice. */
  replaces?: string[];
}

/** The last one first. */
export type Approvals = readonly [IngestionCandidate, ...IngestionCandidate[]];

/** Tells whether what she has approved has to be promoted once more, now that a text says it again. */
export function openRenewals(
  documentId: string | null,
  { inBible, toldNow }: DraftNames,
  { ofThisBook, ofItsDrafts }: OwnFindings,
  texts: EarlierTexts,
) {
  /**
   * Whether facts would gain by what this text says now: they cite neither it nor a draft before it, or words that it has no
   * longer. A list has no fact, and what gave way to her own word would only do so again.
   */
  function* provesMore(
    { candidateType, fields, payload }: Told,
    ref: string,
    unseen: readonly FieldProvenanceEntry[],
    approved: Approvals,
  ): Steps<boolean> {
    const cited = new Set(listFieldsQuoting(approved.map(({ id }) => id)).map(({ candidateId }) => candidateId));
    if (cited.size === 0) return false;
    const ofDrafts = (yield* ofItsDrafts(approved)).filter(({ id }) => cited.has(id));
    const isHere = (entry: FieldProvenanceEntry): boolean => texts.hold(documentId, entry);
    /** By a quotation for the same value: what stood before that proves nothing of it. */
    const isProved = ({ field }: FieldProvenanceEntry): boolean =>
      ofDrafts.some(
        (one) =>
          !hasLost(payload[field], one.payload[field]) &&
          one.fieldProvenance.some((entry) => entry.field === field && isHere(entry)),
      );
    const hers = listAuthoredFields(candidateType, ref).map(({ field }) => field);
    const ofFacts = fields.filter(({ field }) => !Array.isArray(payload[field]) && !hers.includes(field));
    return ofFacts.some((entry) => isHere(entry) && (unseen.includes(entry) || !isProved(entry)));
  }

  /**
   * Whether the draft before had others in a scene, or in on a secret. Only a promotion takes out whom this one leaves out, and
   * lets in again whom that one had left out.
   */
  function hasOthers(item: ExtractedItem, approved: Approvals): boolean {
    const lists = Object.keys(item.payload).filter(
      (field) => asList(item.payload[field]).length > 0 && holdsNames(item.candidateType, field),
    );
    const drafts = lists.length > 0 ? listEarlierDrafts(documentId) : [];
    const before = approved.find((one) => drafts.includes(one.documentId ?? ''));
    if (!before) return false;
    const [then, now] = [before, item].map((one) => toldNow(one).payload);
    return lists.some((field) => {
      const [past, present] = [asList(then?.[field]), asList(now?.[field])];
      return [...without(past, present), ...without(present, past)].length > 0;
    });
  }

  /** `told` is the finding under the names of what she has approved, and `unseen` what it quotes otherwise than that. */
  return function* renew(
    item: ExtractedItem,
    approved: Approvals,
    told: Told,
    unseen: readonly FieldProvenanceEntry[],
  ): Steps<Ruling> {
    const now = toldNow(item);
    // The bible's own sentences still have the old name, and are written anew with the next promotion.
    const isWritten = inBible.size === 0 || isSaidBy(approved.map(toldNow), now);
    // Another book may have taken a scene along.
    const source = { documentId, runId: null };
    const isThere = item.candidateType !== 'scene' || approved.some(({ title }) => hasSceneOf(source, title));
    // With the next promotion, the facts cite what the text says now. What she has deleted since stays deleted.
    const isGone = !isInBible(now) && isDeletedSince(approved);
    const isComplete =
      isGone ||
      (isWritten && isThere && !(yield* provesMore(told, refOf(now), unseen, approved)) && !hasOthers(item, approved));
    const waiting = approved.filter(
      (one) =>
        one.promotedAt === null &&
        one.documentId !== documentId &&
        !isCorrected(one) &&
        isSamePayload(one.payload, item.payload),
    );
    const replaces = (yield* ofThisBook(waiting)).map(({ id }) => id);
    // What waits for the sake of another book is promoted there.
    const ofOthers = waiting.filter(({ id }) => !replaces.includes(id));
    const mayStand = (one: IngestionCandidate): boolean => (isGone ? one.promotedAt !== null : !ofOthers.includes(one));
    const { status, promotedAt } = approved.find(mayStand) ?? approved[0];
    return { status, promotedAt: isComplete ? promotedAt : null, replaces };
  };
}
