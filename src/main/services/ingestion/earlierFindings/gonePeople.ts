import { asText } from '../../../../shared/common/unknownValues';
import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { currentName } from '../names/currentNames';
import { findNames, type Passage } from './passageSentences';

/** She has cut somebody altogether, or made one of two. What is left of a sentence about them tells of somebody else. */

interface AnsweredPassage extends Passage {
  items: ExtractedItem[];
}

export interface WithoutGone extends AnsweredPassage {
  /** All but what told only of somebody who is gone. */
  wordsLeft: string;
}

const peopleIn = ({ candidateType, title, payload }: ExtractedItem): string[] =>
  candidateType === 'relationship'
    ? [payload.from, payload.to].map(asText)
    : candidateType === 'character'
      ? [title]
      : [];

const quotesOf = (items: readonly ExtractedItem[]): string[] =>
  items
    .flatMap(({ fields = [] }) => fields.map(({ quote }) => skeletonText(asText(quote))))
    .filter((one) => one.trim());

/** Gives a function that leaves out of an old passage what was found of those whom the text names no longer, nor a model tells of. */
export function createGoneFilter(wordsNow: readonly string[], itemsNow: readonly ExtractedItem[]) {
  const namesNow = itemsNow.flatMap(peopleIn).map(skeletonText);
  // Each word once, as a novel is long, and names many.
  const vocabulary = ` ${[...new Set([...wordsNow, ...namesNow].flatMap((words) => words.split(' ')))].join(' ')} `;
  const isNamedNow = (name: string): boolean => findNames(name)({ words: vocabulary });
  return (passage: AnsweredPassage): WithoutGone => {
    // Whom she has merged into somebody lives on in them.
    const isGone = (name: string): boolean =>
      findNames(name)(passage) && !isNamedNow(name) && !isNamedNow(currentName(['character'], name));
    const goneNames = [...new Set(passage.items.flatMap(peopleIn))].filter(isGone);
    if (goneNames.length === 0) return { ...passage, wordsLeft: passage.words };
    const items = passage.items.filter((item) => !peopleIn(item).some((name) => goneNames.includes(name)));
    const otherQuotes = quotesOf(items);
    // What the same words told of others is no news of them.
    const quotesOfGone = quotesOf(passage.items.filter((item) => !items.includes(item))).filter(
      (quote) => !otherQuotes.some((other) => other.includes(quote) || quote.includes(other)),
    );
    const wordsLeft = quotesOfGone.reduce((words, quote) => words.replaceAll(quote, ' | '), passage.words);
    return { ...passage, items, wordsLeft };
  };
}
