import { asText } from '../../../../shared/common/unknownValues';
import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { identityKey } from '../findings/itemMerge';
import { namesOf, renamed } from '../names/givenNames';
import { findSentences, isShort, type Passage, type ReadPassage, type Sentence } from './passageSentences';
import { createReplacementFinder } from './rewordedSentences';

/** A model makes up what these are called, and another title each time. */
const ENTITLED_TYPES = ['scene', 'secret', 'story_arc'];

/** The sentences of each quotation. A few words, such as “in the great hall”, may stand in several, and then speak for none. */
function listQuoted({ fields = [] }: ExtractedItem, passage: Passage): Sentence[][] {
  const quotes = fields.map(({ quote }) => skeletonText(asText(quote))).filter((words) => words.trim());
  return quotes.map((words) => {
    const sentences = findSentences(passage, words);
    return isShort(words) && sentences.length > 1 ? [] : sentences;
  });
}

/**
 * What was found in a passage, each thing under the title that it had in an earlier draft, or she would be asked about a second one
 * beside that. Most of its quotations then stand in sentences that were quoted for it before, reworded or not: two scenes may share one,
 * such as the one that ends the first and begins the next.
 */
export function underEarlierTitles(
  newPassage: ReadPassage,
  oldPassages: readonly ReadPassage[],
  isNew: (sentence: Sentence) => boolean,
): ExtractedItem[] {
  const earlierThings = oldPassages.flatMap((oldPassage) => {
    const findReplaced = createReplacementFinder({ oldPassage, newPassage, isNew });
    const thingsThere = oldPassage.items.filter(({ candidateType }) => ENTITLED_TYPES.includes(candidateType));
    return thingsThere.map((thing) => {
      const sentences = listQuoted(thing, oldPassage).flat();
      const replacements = sentences.flatMap(({ text }) => findReplaced(text)?.replacements ?? []);
      // With half of its words changed, it may be any other one.
      const rewordings = replacements.filter(({ wordsKept }) => wordsKept > 1 / 2);
      return { ...thing, toldIn: new Set([...sentences, ...rewordings].map(({ text }) => skeletonText(text))) };
    });
  });
  return newPassage.items.map((item) => {
    const thingsOfType = earlierThings.filter(({ candidateType }) => candidateType === item.candidateType);
    if (thingsOfType.some((thing) => identityKey(thing) === identityKey(item))) return item;
    const quotes = listQuoted(item, newPassage);
    const sameThing = thingsOfType.find(
      ({ toldIn }) =>
        quotes.filter((quoted) => quoted.some(({ words }) => toldIn.has(words))).length > quotes.length / 2,
    );
    return sameThing ? renamed(item, (_, part) => namesOf(sameThing)[part]) : item;
  });
}
