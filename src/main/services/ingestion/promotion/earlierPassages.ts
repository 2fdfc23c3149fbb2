import { isPendingCitation, supportsFactPersistence } from '../../../../shared/facts/evidence';
import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import { FACT_CONFIDENCES, type FactConfidence } from '../../../../shared/types/facts/bible';
import type { BibleFact, FactEvidence, QuotedPassage } from '../../../../shared/types/facts/facts';
import type { EvidenceInput } from '../../../db/queries/facts/bibleFacts';
import { isClaimSettled, makeClaimKey } from '../../../db/queries/facts/citationReviewQueue';
import { isStillShown, listEarlierDrafts, listRevisedTexts } from '../../../db/queries/facts/documents';
import { listSupersededOf } from '../../../db/queries/facts/supersededQueries';
import { saysOtherwise } from '../findings/itemMerge';
import type { ResolvedEvidence } from '../findings/quotedEvidence';

/** A fact cites every text that says it. Only a draft replaces what was quoted from the drafts before it. */

export interface FactPlan {
  field: string;
  /** Always the adapter's, never the model's quote. */
  assertedValue: string;
  origin: BibleFact['origin'];
  confidence: FactConfidence;
  reasoning: string;
  evidence: ResolvedEvidence[];
}

export const REASON_SEPARATOR = ' · ';

/** Unplaced quotes all have the span of their chunk, so only their words tell them apart. */
export const evidenceKey = (row: Omit<QuotedPassage, 'chunkId'>): string =>
  JSON.stringify([row.documentId, row.charStart, row.charEnd, row.locator, skeletonText(row.quote)]);

type Passage = QuotedPassage & Partial<Pick<FactEvidence, 'isRepeat'>>;

const passagesOf = ({ evidence, context }: Record<'evidence' | 'context', Passage[]>) => [...evidence, ...context];

/**
 * When a value comes back that another had replaced, its old passages speak for it again: this gets them from the archive. Passages in
 * which another value was read since don't count.
 */
function archivedSupport({ assertedValue, origin: planOrigin }: FactPlan, fact: BibleFact) {
  const archived = planOrigin === 'authored' ? [] : listSupersededOf(fact.subjectKind, fact.subjectRef, fact.field);
  const at = archived.findIndex(
    ({ origin, supersededValue }) => origin && !saysOtherwise(assertedValue, supersededValue),
  );
  const record = archived[at];
  if (!record?.origin) return null;
  const readOtherwise = new Set([fact, ...archived.slice(0, at)].flatMap(passagesOf).map(({ chunkId }) => chunkId));
  const revisedTexts = listRevisedTexts();
  const passages = passagesOf(record).filter(
    ({ documentId, chunkId }) => isStillShown(revisedTexts, documentId, chunkId) && !readOtherwise.has(chunkId),
  );
  const { origin, confidence, reasoning } = record;
  return { origin, confidence: confidence ?? 'low', reasoning: reasoning ?? '', passages };
}

/** Adds to what a text says of a value the passages that said so before, in this text and in others. */
export function withEarlierPassages(
  plan: FactPlan,
  factBefore: BibleFact | undefined,
  documentId: string | null,
): Omit<FactPlan, 'evidence'> & { evidence: EvidenceInput[] } {
  if (!factBefore) return plan;
  const isSame = !saysOtherwise(plan.assertedValue, factBefore.assertedValue);
  const support = isSame ? { ...factBefore, passages: passagesOf(factBefore) } : archivedSupport(plan, factBefore);
  if (!support) return plan;

  // A quotation that isn't in the text, and that she has settled in review, goes now that the value is quoted anew.
  const isSettled = ({ documentId, locator, quote }: Passage): boolean =>
    isPendingCitation(locator) &&
    isClaimSettled(makeClaimKey(documentId, factBefore.subjectKind, factBefore.subjectRef, factBefore.field, quote));
  const quotedAnew = new Set<string | null | undefined>(plan.evidence.map(({ chunkId }) => chunkId));
  const drafts = listEarlierDrafts(documentId);
  const passages = support.passages.filter(
    (passage) =>
      passage.documentId !== null &&
      passage.charStart !== null &&
      isStillShown(drafts, passage.documentId, passage.chunkId) &&
      !quotedAnew.has(passage.chunkId) &&
      !isSettled(passage),
  );
  if (passages.length === 0) return plan;

  const isRepeat = passages.some((passage) => passage.documentId !== documentId && !passage.isRepeat);
  const evidence = [...passages, ...plan.evidence.map((row) => ({ ...row, isRepeat }))];
  // Of the passages that state a value, only pointers to what a tool was reading may be left.
  const isRevealed = support.origin === 'revealed' && passages.some(({ locator }) => supportsFactPersistence(locator));
  const { origin } = isRevealed ? support : plan;
  const ofOrigin = [support, plan].filter((each) => each.origin === origin);
  const confidences = ofOrigin.map(({ confidence }) => confidence);
  // Each book has its own reasons to conclude the same, and those of the last one are enough.
  const isSameText = support.passages.at(-1)?.documentId === documentId;
  const reasons = (isSameText ? [support, plan] : ofOrigin.slice(-1)).flatMap((each) =>
    each.reasoning.split(REASON_SEPARATOR),
  );
  return {
    ...plan,
    origin,
    confidence: FACT_CONFIDENCES.find((confidence) => confidences.includes(confidence)) ?? plan.confidence,
    reasoning: [...new Set(reasons)].filter(Boolean).join(REASON_SEPARATOR),
    evidence: [...new Map(evidence.map((row) => [evidenceKey(row), row])).values()],
  };
}
