import { countedIn } from '../../../../shared/sections/readHeading';
import type { FormedLine } from './headingForms';
import type { Surroundings } from './surroundings';

/** Gives each heading its number, also where that is in words which no table knows: of other languages, or misspelt. */

/** "Chapter Twelth", but also "Chapter House" and "Chapter closed." */
const ENGLISH_WORDS = /^\P{L}*chapter (?!the )/iu;

/** "Chapter One Salt". Where none is counted, that is no misspelt number: "Chapter Two What Anna Saw" reads like a sentence. */
const hasTitleBehind = (numeral: string): boolean => countedIn(numeral.replace(/\s\S+$/, '')) > 0;

/** Numbers the words of other languages. They count on from the chapter before, and come again in the next part. */
function createWordCounter() {
  const numbers = new Map<string, number>();
  let lastNumber = 0;
  return {
    hasBegun: () => numbers.size > 0,
    next: () => lastNumber + 1,
    numberOf: (words: string): number => numbers.get(words) ?? Number.NaN,
    count(words: string): number {
      const number = numbers.get(words) ?? lastNumber + 1;
      // The first part may lack the second chapter: only now the third is known to be no second.
      if (!numbers.has(words) && [...numbers.values()].includes(number)) {
        for (const [numeral, value] of numbers) if (value >= number) numbers.set(numeral, value + 1);
      }
      numbers.set(words, number);
      return number;
    },
    goOnFrom(number: number): void {
      lastNumber = number;
    },
  };
}

/** Leaves out what says "chapter" and counts none. `formedLines` has all lines that may be headings, in their order. */
export function numberHeadings<Heading extends FormedLine & Surroundings>(
  headings: readonly Heading[],
  formedLines: readonly FormedLine[],
): Heading[] {
  const words = createWordCounter();
  const uncounted = new Set<string>();

  /** "Chapter House", where the next chapter has the number that it would have. Further on, it stays uncounted. */
  function countsNone({ heading: { numeral }, headingText, at }: Heading): boolean {
    if (!ENGLISH_WORDS.test(headingText)) return false;
    const next = formedLines.find((one) => one.at > at && one.heading.isLabelled && one.counted >= 0);
    const isMisspelt = next ? next.counted !== words.next() : words.next() > 1 || !hasTitleBehind(numeral);
    if (/^\S+ \p{Ll}/u.test(numeral) || !isMisspelt) uncounted.add(numeral);
    return uncounted.has(numeral);
  }

  const numbered = headings.flatMap((line) => {
    const { heading, counted, isListed, isQuoted } = line;
    const isInWords = Number.isNaN(counted);
    // In a table of contents, a title behind the words would read like another number.
    if (isInWords && (countsNone(line) || (isListed && !words.hasBegun()))) return [];
    const number = isInWords ? words.count(heading.numeral.toLowerCase()) : counted;
    if (heading.isLabelled && !isQuoted) words.goOnFrom(number);
    return { ...line, counted: number };
  });
  return numbered.map((line) => ({
    ...line,
    counted: words.numberOf(line.heading.numeral.toLowerCase()) || line.counted,
  }));
}
