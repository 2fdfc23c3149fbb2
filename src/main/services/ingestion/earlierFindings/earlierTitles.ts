import { groupBy } from '../../../../shared/common/groupBy';
import { wordShare } from '../../../../shared/facts/quotes/claims';
import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { identityKey } from '../findings/itemMerge';
import { namesOf, renamed } from '../names/givenNames';
import { findSentences, type ReadPassage } from './passageSentences';

/** A model makes up what these are called, and another title each time. Each has a field that says what it is about. */
const FIELD_ABOUT: Record<string, string> = { scene: 'synopsis', secret: 'content', story_arc: 'summary' };

interface Thing {
  /** The first that tells of it. */
  item: ExtractedItem;
  /** For each quotation, the sentences in which it stands. */
  quotes: { field: string; sentences: string[] }[];
}

/** The things that some passages tell of, but for those with a known title. */
function listUntitled(passages: readonly ReadPassage[], knownKeys: ReadonlySet<string>): Thing[] {
  const items = passages
    .flatMap((passage) => passage.items)
    .filter((item) => item.candidateType in FIELD_ABOUT && !knownKeys.has(identityKey(item)));
  const findQuoted = (quote: string): string[] =>
    passages.flatMap((one) => findSentences(one, skeletonText(quote)).map(({ words }) => words));
  return [...groupBy(items, identityKey).values()].flatMap((itemsOfThing) => {
    const entries = itemsOfThing.flatMap(({ fields = [] }) => fields);
    const quotes = entries.flatMap(({ field, quote }) =>
      quote?.trim() ? { field, sentences: findQuoted(quote) } : [],
    );
    return itemsOfThing.slice(0, 1).map((item) => ({ item, quotes }));
  });
}

/**
 * The findings of a passage under the titles that the same things had in earlier ones, or she would be asked about a second one beside each.
 * What a thing is about has to stand in an old sentence: a new scene may well begin in the place and at the hour of the last one.
 * `keysElsewhere` has what the rest of the text tells of.
 */
export function underEarlierTitles(
  passage: ReadPassage,
  earlierPassages: readonly ReadPassage[],
  keysElsewhere: readonly string[] = [],
): ExtractedItem[] {
  const earlierKeys = earlierPassages.flatMap(({ items }) => items.map(identityKey));
  const newThings = listUntitled([passage], new Set([...keysElsewhere, ...earlierKeys]));
  const goneThings = newThings.length > 0 ? listUntitled(earlierPassages, new Set(passage.items.map(identityKey))) : [];
  /** Whether one of these sentences still stands, or says in other words what one did that is gone. */
  const isAmong = (sentences: readonly string[], earlierSentences: readonly string[]): boolean =>
    earlierSentences.some((earlierWords) =>
      passage.words.includes(earlierWords)
        ? sentences.includes(earlierWords)
        : sentences.some((words) => Math.min(wordShare(words, earlierWords), wordShare(earlierWords, words)) >= 0.5),
    );
  const oldSentences = earlierPassages.flatMap(({ sentences }) => sentences.map(({ words }) => words));
  const earlierItems = new Map<string, ExtractedItem>();
  for (const { item, quotes } of newThings) {
    const quotesAbout = quotes.filter(({ field }) => field === FIELD_ABOUT[item.candidateType]);
    if (quotesAbout.length > 0 && !quotesAbout.some(({ sentences }) => isAmong(sentences, oldSentences))) continue;
    const [closest] = goneThings
      .filter((one) => one.item.candidateType === item.candidateType)
      .map((thing) => {
        const earlierSentences = thing.quotes.flatMap(({ sentences }) => sentences);
        // In one sentence, two scenes may begin alike.
        const ownSentences = new Set(quotes.flatMap(({ sentences }) => sentences));
        const sharedSentences = [...ownSentences].filter((sentence) => isAmong([sentence], earlierSentences));
        return { earlierItem: thing.item, sharedCount: sharedSentences.length };
      })
      .sort((one, other) => other.sharedCount - one.sharedCount);
    if (closest && closest.sharedCount > 1) earlierItems.set(identityKey(item), closest.earlierItem);
  }
  return passage.items.map((item) => {
    const earlierItem = earlierItems.get(identityKey(item));
    return earlierItem ? renamed(item, (_, part) => namesOf(earlierItem)[part]) : item;
  });
}
