import { skeletonWords } from '../../../../shared/facts/quotes/wordSkeleton';

/** How much one text has of another, told by the sentences that stand in both. */

/** Shorter ones stand in every novel: "She said nothing more." */
export const LEAST_CHARACTERS = 30;
export const SENTENCE_END = /[.!?…。！？]+/u;

/** Only their words count: a word processor changes quotation marks and line breaks, and a heading its number. */
export const sentencesOf = (text: string): Set<string> =>
  new Set(
    text
      .split(SENTENCE_END)
      .map((sentence) => skeletonWords(sentence).join(' '))
      .filter(({ length }) => length >= LEAST_CHARACTERS),
  );

export function countShared(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  const [shorter, longer] = one.size < other.size ? [one, other] : [other, one];
  let shared = 0;
  for (const sentence of shorter) if (longer.has(sentence)) shared += 1;
  return shared;
}
