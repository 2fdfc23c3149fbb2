import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { ExtractedItem, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { identityKey } from '../findings/itemMerge';
import { type AnsweredPassage, isNewTo, type OldPassages } from './oldPassages';
import { withoutQuoted } from './partFinding';
import { partThatCounts, type QuoteTest } from './partThatCounts';
import { findNames, findSentences, isShort, type Naming, type Sentence } from './passageSentences';
import { listItemsOfRewordedSentences, type NewlyRead } from './rewordedSentences';

/** What the old sentences of a changed passage go on telling. */

export type ItemsById = ReadonlyMap<string, ExtractedItem[]>;
export type NewPassage = AnsweredPassage & NewlyRead;

/**
 * Where in its passage a finding is quoted first, as one of two values may stand. What is only concluded stands with the last new sentence that
 * names its subject, or else behind what the same answer told of them before.
 */
function sortByPlace(
  items: readonly ExtractedItem[],
  { words, sentences, documentId }: NewPassage,
  isNew: (sentence: Sentence) => boolean,
): ExtractedItem[] {
  const places = new Map<string, number>();
  const placed = items.map((item) => {
    const { title, fields = [], newIn } = item;
    const key = identityKey(item);
    const quotedAt = fields.map(({ quote = '' }) => words.indexOf(skeletonText(quote))).filter((at) => at >= 0);
    const isNaming = findNames(title);
    const sentence = newIn === documentId && sentences.findLast((one) => isNaming(one) && isNew(one));
    const concludedAt = sentence ? words.indexOf(sentence.words) : (places.get(key) ?? -1);
    const place = quotedAt.length > 0 ? Math.min(...quotedAt) : concludedAt;
    places.set(key, place);
    return { item, place };
  });
  return placed.sort((one, other) => one.place - other.place).map(({ item }) => item);
}

/**
 * Gives a function that finds some words of an old passage in a new one, where she has added a sentence in their midst, and answers them
 * with that. Undefined for what stands there as it was, or not at all.
 */
function createGrownFinder(oldPassage: AnsweredPassage, { words, text, sentences }: AnsweredPassage) {
  const oldKeys = new Set(oldPassage.keys);
  const oldSentences = sentences.filter(({ keys }) => keys.some((key) => oldKeys.has(key)));
  const oldWords = ` ${oldSentences.map((sentence) => sentence.words.trim()).join(' ')} `;
  return (quotedWords: string): string | undefined => {
    if (words.includes(quotedWords) || !oldWords.includes(quotedWords)) return undefined;
    const quotedSentences = findSentences({ words: oldWords, sentences: oldSentences }, quotedWords);
    const [first = '', last = ''] = [quotedSentences[0]?.text, quotedSentences.at(-1)?.text];
    const start = text.indexOf(first);
    return text.slice(start, text.indexOf(last, start + first.length) + last.length);
  };
}

/** What was found in an old passage, as far as it stands in this new one. `newPassageOf` tells in which new passage a sentence stands. */
function itemsStillTold(
  oldPassage: AnsweredPassage,
  newPassage: AnsweredPassage,
  newPassageOf: (sentence: Sentence) => AnsweredPassage | undefined,
): ExtractedItem[] {
  const findGrown = createGrownFinder(oldPassage, newPassage);
  // Where passages are cut otherwise now, somebody may be named in the next one.
  const keptSentences = [newPassage, ...oldPassage.sentences.filter(newPassageOf)];
  /** Whether the sentence before, which she may have reworded, still names the first of these. */
  function isStillNamedBefore(sentence: Sentence | undefined, [isNamed]: readonly Naming[]): boolean {
    const place = newPassage.sentences.findIndex(({ keys }) => keys.some((key) => sentence?.keys.includes(key)));
    const sentenceBefore = newPassage.sentences[place - 1];
    return !!sentenceBefore && !!isNamed?.(sentenceBefore);
  }
  const standsThere: QuoteTest = (quotedWords, sentences, subjects = [], isNamedBefore = false) =>
    subjects.every((isNamed) => keptSentences.some(isNamed) || !isNamed(oldPassage)) &&
    sentences.every(
      (sentence, at) =>
        newPassageOf(sentence) || (isNamedBefore && at === 0 && isStillNamedBefore(sentences[1], subjects)),
    ) &&
    // A few words may stand anywhere, so they go where their sentence is.
    (isShort(quotedWords)
      ? sentences.map(newPassageOf).at(-1) === newPassage
      : newPassage.words.includes(quotedWords) || findGrown(quotedWords) !== undefined);
  function asItStands(entry: FieldProvenanceEntry): FieldProvenanceEntry {
    const { quote = '', earlierQuotes = [] } = entry;
    const grownQuote = findGrown(skeletonText(quote));
    return grownQuote ? { ...entry, quote: grownQuote, earlierQuotes: [...earlierQuotes, quote] } : entry;
  }
  const sentencesOf = ({ quote }: FieldProvenanceEntry): Sentence[] =>
    quote ? findSentences(newPassage, skeletonText(quote)) : [];
  const newItemsByKey = groupBy(newPassage.items, identityKey);
  return oldPassage.items.flatMap((item) => {
    const newEntries = (newItemsByKey.get(identityKey(item)) ?? []).flatMap(({ fields = [] }) => fields);
    // Another part of a reworded sentence may say otherwise by now.
    function isToldOtherwise(entry: FieldProvenanceEntry): boolean {
      const rivals = newEntries.filter(({ field }) => field === entry.field);
      if (rivals.length === 0 || Array.isArray(item.payload[entry.field])) return false;
      const ownSentences = sentencesOf(entry);
      return rivals.flatMap(sentencesOf).some((sentence) => ownSentences.includes(sentence));
    }
    return partThatCounts(item, oldPassage, standsThere)
      .map((part) => ({ ...part, fields: part.fields?.map(asItStands) }))
      .map((part) => withoutQuoted(part, isToldOtherwise));
  });
}

/** What the new passages tell, together with what their old sentences go on telling. */
export function* addItemsOfOldSentences(
  newPassages: readonly NewPassage[],
  oldPassages: OldPassages,
): Steps<ItemsById> {
  const itemsById = new Map(newPassages.map(({ id, items }) => [id, items]));
  // Where two overlap, a sentence is told in the first.
  const newPassagesByKey = new Map(
    newPassages.toReversed().flatMap((passage) => passage.keys.map((key) => [key, passage])),
  );
  const isNew = isNewTo(oldPassages);
  const sentencesNow = new Set(newPassages.flatMap(({ sentences }) => sentences.map(({ words }) => words)));
  const isStanding = (sentence: Sentence, quotedWords: string): boolean =>
    sentencesNow.has(sentence.words) && newPassages.some(({ words }) => words.includes(quotedWords));
  for (const oldPassage of new Set([...oldPassages.values()].flat())) {
    const speaksFor = (key: string): boolean => !!oldPassages.get(key)?.includes(oldPassage);
    const newPassageOf = ({ keys }: Sentence) =>
      newPassagesByKey.get(keys.find((key) => speaksFor(key) && newPassagesByKey.has(key)) ?? '');
    for (const newPassage of new Set(oldPassage.sentences.flatMap((sentence) => newPassageOf(sentence) ?? []))) {
      const { id } = newPassage;
      const oldItems = itemsStillTold(oldPassage, newPassage, newPassageOf);
      const rewordedItems = listItemsOfRewordedSentences({ oldPassage, newPassage, isNew, isStanding });
      const items = [...rewordedItems, ...oldItems, ...(itemsById.get(id) ?? [])];
      itemsById.set(id, sortByPlace(items, newPassage, isNew));
      yield;
    }
  }
  return itemsById;
}
