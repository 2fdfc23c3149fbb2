import { groupBy } from '../../../../shared/common/groupBy';
import type { Candidate } from './findHeadings';

/** Says how much each heading explains, by what stands around it and beneath it. */

export interface Heading extends Candidate {
  /** 1 for one that has the text of a chapter beneath it and nothing against it. */
  worth: number;
  /** Has too little text beneath it, or stands in a list. */
  isShort: boolean;
}

/** In letters. Headings that stand closer together are a table of contents. */
export const MIN_CHAPTER_SPAN = 2000;
/** So little stands beneath the items of a list. */
export const LONGEST_ITEM = 500;
/** Beneath a signature right above a heading stands nothing. */
const NO_TEXT = 200;

const WORTH = {
  /** It has hardly any text, but no other has its number: it may be short, or only planned. */
  shortChapter: 0.1,
  /** In a table of contents. A chapter beside others as short, in a part that counts as another does, looks the same. */
  entry: -0.2,
  /** "2. Salt" behind "1. Bread" in the next line. */
  item: -1,
};
const DOUBT = {
  /** Has text in the line above, as prose does that mentions a chapter. */
  crowded: 0.4,
  /** Nor does it say "chapter": "12" beneath "ROOM". */
  crowdedNumber: 0.7,
  /** Beneath "He opened the book and read:" */
  quoted: 0.8,
  /** "V. Hugo". */
  initial: 0.25,
};

interface Sized {
  heading: Candidate;
  letters: number;
}

/** How much text each has beneath it. A signature or a list within a chapter doesn't end it. */
function sizeHeadings(headings: readonly Candidate[], lettersPerSign: number): Sized[] {
  return headings.map((heading, at) => {
    const lettersTo = (other?: Candidate): number =>
      ((other?.charStart ?? Infinity) - heading.charStart) * lettersPerSign;
    const endsIt = (other: Candidate): boolean =>
      other.family === heading.family &&
      (heading.isListed || !other.isListed) &&
      (other.number === heading.number + 1 ||
        !(other.isCrowded || other.isInitial) ||
        (heading.isInitial && lettersTo(other) < NO_TEXT));
    let nextAt = at + 1;
    while (nextAt < headings.length && !endsIt(headings[nextAt] as Candidate)) nextAt += 1;
    return { heading, letters: lettersTo(headings[nextAt]) };
  });
}

/** Splits the headings where one doesn't count on from an item of a list. */
function findRuns(sized: readonly Sized[]): Sized[][] {
  const runs: Sized[][] = [];
  for (const family of groupBy(sized, ({ heading }) => heading.family).values()) {
    for (const [at, one] of family.entries()) {
      const before = family[at - 1];
      const goesOn = before && before.letters < LONGEST_ITEM && before.heading.number + 1 === one.heading.number;
      if (goesOn) runs.at(-1)?.push(one);
      else runs.push([one]);
    }
  }
  return runs;
}

/** Those of a table of contents, most of which come again further on. */
function findEntries(sized: readonly Sized[]): ReadonlySet<Candidate> {
  const keyOf = ({ heading: { family, number } }: Sized): string => `${family} ${number}`;
  const withText = sized.filter(({ heading, letters }) => !heading.isListed && letters >= LONGEST_ITEM);
  const lastPlaces = new Map(withText.map((one) => [keyOf(one), one.heading.charStart]));
  const comesAgain = (one: Sized): boolean => (lastPlaces.get(keyOf(one)) ?? 0) > one.heading.charStart;
  const entries = findRuns(sized).flatMap((run) => {
    const items = run.filter(({ letters, heading }) => letters < LONGEST_ITEM || heading.isListed);
    if (run.filter(comesAgain).length * 2 < run.length) return [];
    // Behind the last entry a preface may stand.
    return items.length > 1 ? run : items;
  });
  return new Set(entries.map(({ heading }) => heading));
}

/** In plain text out of a word processor, which may have no empty lines at all, a crowded heading is no doubtful one. */
export function weighHeadings(
  headings: readonly Candidate[],
  { isSpaced, lettersPerSign }: { isSpaced: boolean; lettersPerSign: number },
): Heading[] {
  const sized = sizeHeadings(headings, lettersPerSign);
  const entries = findEntries(sized);
  return sized.map(({ heading, letters }) => {
    const { isLabelled, isListed, isCrowded, isQuoted, isInitial } = heading;
    // Planned chapters may stand in a list as well, but say what they are.
    if (isListed && !isLabelled) return { ...heading, worth: WORTH.item, isShort: true };
    const doubts =
      (isCrowded && isSpaced ? (isLabelled ? DOUBT.crowded : DOUBT.crowdedNumber) : 0) +
      (isQuoted ? DOUBT.quoted : 0) +
      (isInitial ? DOUBT.initial : 0);
    const isEntry = entries.has(heading);
    if (!isEntry && letters >= MIN_CHAPTER_SPAN) return { ...heading, worth: 1 - doubts, isShort: false };
    return { ...heading, worth: (isEntry ? WORTH.entry : WORTH.shortChapter) - doubts / 4, isShort: true };
  });
}
