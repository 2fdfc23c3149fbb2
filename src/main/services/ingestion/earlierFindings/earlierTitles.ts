import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { identityKey } from '../findings/itemMerge';
import { namesOf, renamed } from '../names/givenNames';
import { isShort } from './passageSentences';

/** A model makes up what these are called, and another title each time. */
const ENTITLED_TYPES = ['scene', 'secret', 'story_arc'];

const listQuotes = ({ fields = [] }: ExtractedItem) =>
  fields.flatMap(({ field, quote }) => (quote ? { field, words: skeletonText(quote) } : []));

/**
 * Whether most of what a finding quotes speaks for the same fields of an earlier one. Two scenes may share a sentence, such as the one that
 * ends the first and begins the next, and a few words such as “in the great hall”.
 */
function isSameThing(item: ExtractedItem, earlierItem: ExtractedItem): boolean {
  const quotes = listQuotes(item);
  const earlierQuotes = listQuotes(earlierItem);
  const sharedQuotes = quotes.filter(({ field, words }) =>
    earlierQuotes.some((one) => one.field === field && (one.words.includes(words) || words.includes(one.words))),
  );
  return sharedQuotes.length > quotes.length / 2 && !sharedQuotes.every(({ words }) => isShort(words));
}

/** A finding under the title that the same thing had in an earlier draft, or she would be asked about a second one beside that. */
export function underEarlierTitle(item: ExtractedItem, earlierItems: readonly ExtractedItem[]): ExtractedItem {
  const { candidateType } = item;
  if (!ENTITLED_TYPES.includes(candidateType)) return item;
  const itemsOfType = earlierItems.filter((one) => one.candidateType === candidateType);
  if (itemsOfType.some((one) => identityKey(one) === identityKey(item))) return item;
  const sameItem = itemsOfType.find((one) => isSameThing(item, one));
  return sameItem ? renamed(item, (_, part) => namesOf(sameItem)[part]) : item;
}
