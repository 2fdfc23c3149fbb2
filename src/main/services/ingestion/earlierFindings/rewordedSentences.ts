import { asText } from '../../../../shared/common/unknownValues';
import { wordShare } from '../../../../shared/facts/quotes/claims';
import { alignWords } from '../../../../shared/facts/quotes/wordAlignment';
import { skeletonText, skeletonWords } from '../../../../shared/facts/quotes/wordSkeleton';
import { hasWord, namingWords } from '../../../../shared/identity/namingWords';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { identityKey } from '../findings/itemMerge';
import { fieldsOf, namesIn, type Payload, withoutFields } from '../findings/recordFields';
import { holdsNames } from '../names/currentNames';
import { findNames, findSentences, type ReadPassage, type Sentence } from './passageSentences';

/**
 * A sentence that she has only reworded goes on telling what it told, unless the model finds something else in it: what is put in other
 * words a model keeps to itself.
 */

/** A passage with all that the model has found in it. Of that, `items` has what the new sentences tell. */
export interface NewlyRead extends ReadPassage {
  foundItems: readonly ExtractedItem[];
}

interface Draft {
  oldPassage: ReadPassage;
  newPassage: NewlyRead;
  isNew(sentence: Sentence): boolean;
  /** Whether any passage has a sentence, and what is quoted from it, by now: this one may end before it. */
  isStanding(sentence: Sentence, quotedWords: string): boolean;
}

const textOf = (sentences: readonly Sentence[]): string => sentences.map(({ text }) => text).join('. ');

/**
 * Finds the sentence of a quotation, if that is gone, and the new ones between the same two as before. Where she has only cut it, the rest of
 * the quotation is in its place.
 */
function createReplacementFinder({ oldPassage, newPassage, isNew, isStanding }: Draft) {
  const { sentences } = oldPassage;
  const placesByKey = new Map(newPassage.sentences.flatMap(({ keys }, place) => keys.map((key) => [key, place])));
  const newPlaces = sentences.map(({ keys }) => placesByKey.get(keys.find((key) => placesByKey.has(key)) ?? ''));
  return (quote: string) => {
    const quotedSentences = findSentences(oldPassage, skeletonText(quote));
    const lostSentences = quotedSentences.filter((one) => newPlaces[sentences.indexOf(one)] === undefined);
    const [sentence] = lostSentences.sort((one, other) => other.words.length - one.words.length);
    if (!sentence || isStanding(sentence, skeletonText(quote))) return undefined;
    const at = sentences.indexOf(sentence);
    const placeBefore = newPlaces.slice(0, at).findLast((place) => place !== undefined) ?? -1;
    const placeAfter = newPlaces.slice(at).find((place) => place !== undefined);
    const newSentences = newPassage.sentences.slice(placeBefore + 1, placeAfter).filter(isNew);
    const sentencesLeft = quotedSentences.filter((one) => !lostSentences.includes(one));
    const isOnlyCut = newSentences.length === 0 && sentencesLeft.length > 0;
    const oldWords = isOnlyCut ? skeletonText(textOf(quotedSentences)) : sentence.words;
    const newTexts = isOnlyCut ? [textOf(sentencesLeft)] : newSentences.map(({ text }) => text);
    return { oldWords, replacements: newTexts.map((text) => compare(oldWords, text)) };
  };
}

const PRONOUNS = new Set('he him she her they them'.split(' '));

/** What is left of a sentence. Whoever has become “him” is still named there, but not Ruth Lane once Eve Lane stands in her place. */
function compare(oldWords: string, text: string) {
  // Without another word behind it, the last one would have nothing in its place.
  const { edits, ops } = alignWords(`${oldWords} end`, `${text} end`);
  const replacedBy = (isSuch: (newWord: string) => boolean): string =>
    ops.flatMap((one) => (one.op === 'sub' && isSuch(one.book) ? one.quote : [])).join(' ');
  const isPronoun = (word: string): boolean => PRONOUNS.has(word.toLowerCase());
  const [wordsBefore, wordsNow] = [skeletonWords(oldWords), skeletonWords(text)];
  const oldLength = wordsBefore.length;
  const [lostCount, newCount] = [
    wordsBefore.filter((word) => !wordsNow.includes(word)).length,
    wordsNow.filter((word) => !wordsBefore.includes(word)).length,
  ];
  return {
    text,
    words: skeletonText(`${text} ${replacedBy(isPronoun)}`),
    lostNames: skeletonText(replacedBy((word) => word !== word.toLowerCase() && !isPronoun(word))),
    // A much longer sentence has “he” and “the” of any other, so there the order counts as well.
    wordsKept: wordsNow.length > oldLength * 2 ? 1 - edits / oldLength : wordShare(oldWords, text),
    // Whoever cuts a word, or puts another in its place, means it.
    isInOtherWords: lostCount > 2 && newCount >= lostCount,
  };
}

/** The words of a value that the old text had, and those of them that the new one has. What a model has put in its own words has none. */
function compareValue(value: unknown, oldWords: string, newWords: string) {
  const wordsBefore = namingWords(asText(value)).filter((word) => hasWord(oldWords, word));
  return { wordsBefore, wordsLeft: wordsBefore.filter((word) => hasWord(newWords, word)) };
}

/** Whether the new text has what the old one had of a value: of a name, any word will do, but “sixty years” no longer says “fifty years”. */
function isStillTold(value: unknown, isName: boolean, oldWords: string, newWords: string): boolean {
  const { wordsBefore, wordsLeft } = compareValue(value, oldWords, newWords);
  return wordsLeft.length === wordsBefore.length || (isName && wordsLeft.length > 0);
}

/**
 * Whether a value that takes many words is told in other words by now. Of a short one, “army” would be left of an army surgeon, and whoever
 * fears the old lighthouse is no longer “a keeper of the old lighthouse”.
 */
function isRephrased(value: unknown, oldWords: string, newWords: string): boolean {
  const { wordsBefore, wordsLeft } = compareValue(value, oldWords, newWords);
  return wordsBefore.length > 2 && wordsLeft[0] === wordsBefore[0];
}

/**
 * Of the words of a sentence, in whatever order they stand now. A value stays in the bible whatever becomes of its sentence, but a list has
 * only what is told.
 */
const LEAST_KEPT = { value: 1 / 2, list: 1 / 3 };
/** Two sentences that keep so much may both have been the old one. */
const MUCH_KEPT = 2 / 3;
/** Where one word is corrected, the sentence tells what it told. */
const ALL_BUT_KEPT = 0.9;

export function listItemsOfRewordedSentences(draft: Draft): ExtractedItem[] {
  const { oldPassage, newPassage } = draft;
  const findReplaced = createReplacementFinder(draft);
  const oldKeys = new Set(oldPassage.items.map(identityKey));
  return oldPassage.items.flatMap((item) => {
    const { candidateType, payload } = item;
    const isSame = (one: ExtractedItem): boolean => identityKey(one) === identityKey(item);
    // Whom the old passage didn't tell of may be the same under another name, but not if only the new one has that name.
    const maybeSame = (newItem: ExtractedItem): boolean =>
      isSame(newItem) ||
      (newItem.candidateType === candidateType &&
        !oldKeys.has(identityKey(newItem)) &&
        namesIn(newItem).every((name) => isStillTold(name, true, newPassage.words, oldPassage.words)));
    const subjectNames = namesIn(item);
    const toldValues: Payload = {};
    let isToldOf = false;
    const fields = (item.fields ?? []).flatMap((entry) => {
      const { field } = entry;
      const isList = Array.isArray(payload[field]);
      const rewording = entry.quote && findReplaced(entry.quote);
      if (!rewording) return [];
      const { oldWords, replacements } = rewording;
      const leastKept = LEAST_KEPT[isList ? 'list' : 'value'];
      const closeSentences = replacements
        .filter(({ wordsKept }) => wordsKept >= leastKept)
        .sort((one, other) => other.wordsKept - one.wordsKept);
      const holdsName = holdsNames(candidateType, field);
      const findTelling = (value: unknown, isName = holdsName) =>
        closeSentences.find(
          ({ words, lostNames, isInOtherWords }) =>
            !(isName && findNames(value)({ words: lostNames })) &&
            (isStillTold(value, isName, oldWords, words) ||
              (isInOtherWords && !isName && !isList && isRephrased(value, oldWords, words))),
        );
      const isDoubtful = !isList && closeSentences.filter(({ wordsKept }) => wordsKept >= MUCH_KEPT).length > 1;
      const words = (isList ? closeSentences : replacements).map((one) => one.words).join('');
      // A list would lose its entry without a question.
      const isToldAnew = newPassage.items
        .filter(isList ? isSame : maybeSame)
        .some(({ fields: newEntries = [] }) =>
          newEntries.some((one) => one.field === field && words.includes(skeletonText(asText(one.quote)))),
        );
      // The sentence may say the contrary now, and the model quotes another one for what is so instead.
      const isToldElsewhere =
        !isList &&
        closeSentences.every(({ wordsKept }) => wordsKept < ALL_BUT_KEPT) &&
        newPassage.foundItems.filter(isSame).some((one) => fieldsOf(one).includes(field));
      const isAboutSame = subjectNames.every((name) => findTelling(name, true));
      isToldOf ||= isAboutSame && isToldAnew;
      if (!isAboutSame || isDoubtful || isToldElsewhere || (!isList && isToldAnew)) return [];

      // A sentence may tell of people without their names, and of anything in other words, unless the model lists something else.
      const goesOn = (value: unknown) =>
        holdsName
          ? findTelling(value) && (!isToldAnew || isStillTold(value, true, oldPassage.words, newPassage.words))
          : findTelling(value) || (isList && !isToldAnew);
      const valuesLeft = [payload[field]].flat().filter(goesOn);
      if (valuesLeft.length === 0) return [];
      toldValues[field] = isList ? valuesLeft : valuesLeft[0];
      const tellingSentences = new Set(valuesLeft.map((value) => findTelling(value) ?? closeSentences[0]));
      const earlierQuotes = [...(entry.earlierQuotes ?? []), asText(entry.quote)];
      return [...tellingSentences].map((one) => ({ ...entry, quote: one?.text, earlierQuotes }));
    });
    // What it only concludes goes with what it quotes, also where the model has that anew.
    const concludedEntries = (item.fields ?? []).filter(({ quote }) => !quote);
    if (fields.length === 0 && !(isToldOf && concludedEntries.length > 0)) return [];
    const toldFields = [...Object.keys(toldValues), ...concludedEntries.map(({ field }) => field)];
    const lostFields = fieldsOf(item).filter((field) => !toldFields.includes(field));
    const toldItem = { ...item, payload: { ...payload, ...toldValues }, fields: [...fields, ...concludedEntries] };
    return [withoutFields(toldItem, lostFields)];
  });
}
