import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import { listEarlierDrafts, listRevisedTexts } from '../../../db/queries/facts/documents';
import { bankChunkExtraction, getChunk } from '../../../db/queries/ingestion/ingestionChunks';
import { unionOfLists } from '../findings/itemMerge';
import { idsOf } from '../reading/answers';
import { type ExtractionPlan, isUsed, readBanked, readUsed } from '../reading/readingPlan';
import type { DraftPlan } from '../reading/replaceReading';
import { bankKeyFor } from '../reuse';
import { PASTED, planPasted } from './pastedPlan';

/** How pasted answers stand to what else was answered about a text, and to its earlier drafts. */

/** The passages that are told anew: all with the first answer about a draft, and with the last. */
function listToldAnew(
  passages: readonly StoredChunk[],
  { toAsk, replayed }: Pick<ExtractionPlan, 'toAsk' | 'replayed'>,
  newIds: ReadonlySet<string>,
): ReadonlySet<string> | undefined {
  const toldIds = idsOf(passages.filter((passage) => isUsed(passage)));
  const isLast = toAsk.length > 0 && toAsk.every(({ id }) => newIds.has(id));
  if (toldIds.length === 0 || isLast) return undefined;
  return new Set([...newIds, ...idsOf(replayed).filter((id) => !toldIds.includes(id))]);
}

/**
 * What the pasted answers add to a text, and what it tells beside them. Of passages that an earlier draft has with the same words, they add
 * nothing: those go on telling what they told.
 */
export function sortAnswers(
  documentId: string,
  passages: readonly StoredChunk[],
  { pastedAnswers, model }: { pastedAnswers: readonly ChunkExtraction[]; model: string },
): { plan: DraftPlan; newAnswers: ChunkExtraction[] } {
  const { keptAnswers, ...plan } = planPasted(passages, model);
  const newAnswers = pastedAnswers.filter(({ id }) => !plan.replayed.some((one) => one.id === id));
  // A text that she goes back to tells all that anybody has found in it.
  const comesBack = listRevisedTexts().includes(documentId);
  const answersBefore = comesBack ? passages.flatMap((passage) => readUsed(passage) ?? []) : [];
  if (comesBack && answersBefore.length === passages.length)
    return { plan: { ...plan, toAsk: [], keptAnswers: answersBefore, comesBack }, newAnswers: [] };
  const otherAnswers = keptAnswers.filter(({ id }) => !newAnswers.some((one) => one.id === id));
  // What she pastes again is judged like the first time.
  const isDraftNow = otherAnswers.length < keptAnswers.length;
  const toldAnew = listToldAnew(passages, plan, new Set(idsOf(newAnswers)));
  return { plan: { ...plan, keptAnswers: otherAnswers, comesBack, isDraftNow, toldAnew }, newAnswers };
}

/** Until she pastes an answer about it, a passage of a draft tells what its old sentences told. */
export function listOpen(documentId: string, { toAsk }: DraftPlan, newIds: ReadonlySet<string>): ChunkExtraction[] {
  if (listEarlierDrafts(documentId).length === 0) return [];
  const openPassages = toAsk.filter(({ id }) => !newIds.has(id));
  return openPassages.map(({ id }) => ({ id, items: [], confidence: 'medium', unheard: true }));
}

/** Keeps a pasted answer. That of somebody else stays, with these findings beside its own: a service may have been paid for it. */
function keepAnswer(answer: ChunkExtraction, model: string): void {
  const passage = getChunk(answer.id);
  const ownKey = bankKeyFor(PASTED, [model]);
  const otherAnswer = passage && passage.extractionAnswerKey !== ownKey ? readBanked(passage) : undefined;
  // One that waits to be used has yet to become candidates itself.
  if (otherAnswer && !otherAnswer.isUsed) return;
  const items = unionOfLists(otherAnswer?.items ?? [], answer.items);
  const bankKey = (otherAnswer && passage?.extractionAnswerKey) || ownKey;
  bankChunkExtraction(
    answer.id,
    JSON.stringify({ ...answer, ...otherAnswer, items, brokeOff: undefined, isUsed: true }),
    bankKey,
  );
}

/** Keeps what an earlier draft was answered about the same words. Without a key it is nobody's, and spares any model the passage. */
function keepEarlierAnswer(answer: ChunkExtraction): void {
  if (!getChunk(answer.id)?.extractionAnswer)
    bankChunkExtraction(answer.id, JSON.stringify({ ...answer, isUsed: true }), '');
}

/** Keeps with the passages of a text what they tell by now. */
export function keepAnswers(answers: readonly ChunkExtraction[], newIds: ReadonlySet<string>, model: string): void {
  for (const answer of answers.filter(({ unheard }) => !unheard)) {
    if (newIds.has(answer.id)) keepAnswer(answer, model);
    else keepEarlierAnswer(answer);
  }
}
