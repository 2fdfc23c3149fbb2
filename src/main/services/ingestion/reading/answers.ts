import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import { betterOf } from '../../lanes/extraction';
import type { ExtractionPlan } from './readingPlan';

/** What an answer about a passage is worth. */

export const wasRead = ({ failed, unreadable, declined }: ChunkExtraction): boolean =>
  !failed && !unreadable && !declined;
/** Of an answer that broke off the findings count, but its chunk is still to be read. */
export const isWhole = ({ brokeOff }: ChunkExtraction): boolean => !brokeOff;

export const idsOf = (some: readonly { id: string }[]): string[] => some.map(({ id }) => id);

/** One answer for each chunk, the later where it isn't the worse one. */
export function bestOfEach(answers: readonly ChunkExtraction[]): ChunkExtraction[] {
  const bestAnswers = new Map<string, ChunkExtraction>();
  for (const answer of answers) bestAnswers.set(answer.id, betterOf(answer, bestAnswers.get(answer.id)));
  return [...bestAnswers.values()];
}

/** The model was unsure and found nothing: no ground to replace an earlier reading, and none to ask it again. */
export const saysNothing = ({ items, confidence }: ChunkExtraction): boolean =>
  items.length === 0 && confidence === 'low';

/**
 * The answers that count: not those that failed. Where all are empty and unsure, none does: the model hasn't found an empty book, it has
 * understood nothing.
 */
export function listUsable(answers: readonly ChunkExtraction[], { reused }: ExtractionPlan): ChunkExtraction[] {
  const readAnswers = answers.filter(wasRead);
  return reused > 0 || readAnswers.some((answer) => !saysNothing(answer)) ? readAnswers : [];
}
