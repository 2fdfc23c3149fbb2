import { plainLetters } from '../../../../shared/common/plainLetters';
import { mayBeUnspaced } from '../../../../shared/common/unspaced';
import { forEachInSlices } from '../../tasks/inSlices';
import { STOPWORDS } from './titleLikeness';

/**
 * How close findings are in all that they tell. Of one secret or one stranger each passage knows another part, under another name,
 * and yet no other two have as many rare words in common.
 */

/** What so many say tells nobody apart, and would have each held against all others. */
const MAX_SHARING = 100;
const MOST_CLOSE = 10;
const WEIGHT_IN_TITLE = 2;
/** Two new findings that have only a word like "who" in common aren't worth a question. */
const MIN_CLOSENESS = 0.03;
/** In many languages, a word has another end in each sentence. */
const STEM_LENGTH = 4;

export interface Told {
  title: string;
  /** All that it tells. */
  told?: string | null;
}

/** By their places in the list. */
export interface ClosePair {
  index: number;
  otherIndex: number;
  /** From 0 to 1. */
  closeness: number;
}

/** In a long row, each word that is found takes as much memory as the whole row. */
const ROWS_OF_LETTERS = /[\p{L}\p{M}\p{N}]{1,1000}/gu;
const segmenter = new Intl.Segmenter('und', { granularity: 'word' });
const splitUnspaced = (row: string): string | string[] =>
  mayBeUnspaced(row) ? Array.from(segmenter.segment(row), ({ segment }) => segment) : row;

const wordsIn = (text: string): string[] =>
  (plainLetters(text).match(ROWS_OF_LETTERS) ?? [])
    .flatMap(splitUnspaced)
    .flatMap((word) => (STOPWORDS.has(word) ? [] : word.slice(0, STEM_LENGTH)));

/** Pairs each finding with the few that are closest to it, by the words that both have: the rarer a word, the more it tells. */
export async function listClosest(items: readonly Told[]): Promise<ClosePair[]> {
  // For each word, the findings that have it, and how much it weighs there.
  const words = new Map<string, Map<number, number>>();
  await forEachInSlices(items.entries(), ([index, { title, told: text }]) => {
    const weights = new Map(wordsIn(text ?? '').map((word) => [word, 1]));
    for (const word of wordsIn(title)) weights.set(word, WEIGHT_IN_TITLE);
    for (const [word, weight] of weights) words.set(word, (words.get(word) ?? new Map()).set(index, weight));
  });

  const lengths = items.map(() => 0);
  const sharedBy = items.map((): Map<number, number>[] => []);
  await forEachInSlices(words.values(), (weights) => {
    if (weights.size > MAX_SHARING) return;
    // One more, or two findings could have nothing telling in common.
    const rarity = Math.log((items.length + 1) / weights.size);
    for (const [index, weight] of weights) {
      weights.set(index, weight * rarity);
      lengths[index] = Math.hypot(lengths[index] ?? 0, weight * rarity);
      if (weights.size > 1) sharedBy[index]?.push(weights);
    }
  });

  const pairs: ClosePair[] = [];
  await forEachInSlices(sharedBy.entries(), ([index, sharedWeights]) => {
    const sums = new Map<number, number>();
    for (const weights of sharedWeights) {
      const ownWeight = weights.get(index) ?? 0;
      for (const [otherIndex, otherWeight] of weights)
        sums.set(otherIndex, (sums.get(otherIndex) ?? 0) + ownWeight * otherWeight);
    }
    sums.delete(index);
    // Divided by both lengths, or whoever is told of most would be the closest to everybody.
    const closePairs = [...sums].flatMap(([otherIndex, sum]) => {
      const closeness = sum / ((lengths[index] ?? 1) * (lengths[otherIndex] ?? 1));
      return closeness < MIN_CLOSENESS ? [] : { index, otherIndex, closeness };
    });
    pairs.push(...closePairs.sort(closestFirst).slice(0, MOST_CLOSE));
  });
  return pairs.sort(closestFirst);
}

const closestFirst = (one: ClosePair, other: ClosePair): number => other.closeness - one.closeness;
