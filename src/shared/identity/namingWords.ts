import { skeletonWords } from '../facts/quotes/wordSkeleton';
import { STOPWORDS } from './fieldContest';
import { isDeclined } from './phonetics';

/** Articles, particles and forms of address, in the languages of Europe in which most novels are written. */
const COMMON_IN_NAMES = new Set(
  [
    'mr mrs ms miss mister sir',
    'le la les un une de du des au aux mm mme mlle monsieur madame mademoiselle',
    'der die das den dem ein eine von vom zu zum zur und herr herrn frau fräulein',
    'el los las una del al don doña sr sra señor señora señorita',
    'il gli da dei della signor signore signora signorina',
    'господин госпожа',
  ].flatMap((words) => words.split(' ')),
);

/**
 * The words of a name that tell it from others, in lower case: “hérouville” of “mademoiselle d’Hérouville”, but “madame” of “Madame”, and “k”
 * of “Mr K.”
 */
export function namingWords(name: string): string[] {
  const words = skeletonWords(name).filter((word) => !STOPWORDS.has(word));
  const ownWords = words.filter((word) => !COMMON_IN_NAMES.has(word));
  const longWords = ownWords.filter((word) => !/^[a-z]$/.test(word));
  return [longWords, ownWords].find((some) => some.length > 0) ?? words;
}

/**
 * Whether a text, reduced by `skeletonText`, has a word in any case: a model says “Соня” where the text has only “Соню”. No case is shorter
 * than the first, so “сон” is a dream.
 */
export const hasWord = (text: string, word: string): boolean =>
  text.includes(` ${word} `) ||
  (/\p{Script=Cyrillic}/u.test(word) &&
    text.split(' ').some((other) => other.length >= word.length && isDeclined(word, other)));
