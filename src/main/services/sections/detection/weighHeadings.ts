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

const WORTH = {
  /** It may be short, or only planned. However many rules of a house count up, they are no reason to begin a new part. */
  shortChapter: 0.01,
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

/** A running head and an entry say what their chapter says. Those of two parts may have one number, but not one title. */
const mayBeSame = (a: Candidate, b: Candidate): boolean =>
  a.number === b.number && (a.ownTitle.startsWith(b.ownTitle) || b.ownTitle.startsWith(a.ownTitle));

/** How much text each has beneath it. A signature or a list within a chapter doesn't end it. */
function sizeHeadings(headings: readonly Candidate[], lettersPerSign: number): Sized[] {
  return headings.map((heading, at) => {
    const lettersTo = (nextHeading?: Candidate): number =>
      ((nextHeading?.charStart ?? Infinity) - heading.charStart) * lettersPerSign;
    const endsIt = (nextHeading: Candidate): boolean =>
      nextHeading.family === heading.family &&
      !mayBeSame(nextHeading, heading) &&
      (heading.isListed || !nextHeading.isListed) &&
      (nextHeading.number === heading.number + 1 || !(nextHeading.isCrowded || nextHeading.isInitial));
    let nextAt = at + 1;
    while (nextAt < headings.length && !endsIt(headings[nextAt] as Candidate)) nextAt += 1;
    return { heading, letters: lettersTo(headings[nextAt]) };
  });
}

const isItem = ({ letters }: Sized): boolean => letters < LONGEST_ITEM;

/** Splits the headings where one doesn't count on from an item of a list. Behind its last one a preface may stand. */
function findRuns(sized: readonly Sized[]): Sized[][] {
  const runs: Sized[][] = [];
  for (const family of groupBy(sized, ({ heading }) => heading.family).values()) {
    for (const [at, row] of family.entries()) {
      const above = family[at - 1];
      if (above && isItem(above) && above.heading.number + 1 === row.heading.number) runs.at(-1)?.push(row);
      else runs.push([row]);
    }
  }
  return runs;
}

/** Those of a table of contents or of notes, most of which have their chapter elsewhere. */
function findEntries(sized: readonly Sized[]): ReadonlySet<Candidate> {
  const chapters = sized.filter((one) => !one.heading.isListed && !isItem(one));
  const byNumber = groupBy(chapters, ({ heading }) => heading.number);
  const hasChapterElsewhere = (row: Sized): boolean =>
    byNumber.get(row.heading.number)?.some((other) => other !== row && mayBeSame(row.heading, other.heading)) ?? false;
  const lists = findRuns(sized).filter((run) => {
    const isList = run.some(({ heading }) => heading.isListed) || run.filter(isItem).length > 1;
    return isList && run.filter(hasChapterElsewhere).length * 2 > run.length;
  });
  return new Set(lists.flat().map(({ heading }) => heading));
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
