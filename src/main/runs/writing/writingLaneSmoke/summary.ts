/*
 * Turns the collected measurements into the closing summary: totals, the spread of section
 * lengths, then the figures of each book and of each series without books. It answers lines and
 * prints nothing itself. The book named in the environment gets its earlier figures alongside, for
 * comparison by eye; no check uses them.
 */
import { clamp } from '../../../../shared/common/clamp';
import type { BriefCastDepth } from '../../../../shared/types/writing/brief';
import { when } from '../../kit/realSeries';
import type { Measured } from './books';
import { type MeasuredBrief, verdictOf } from './floors';

/** Two earlier measures of the book that `KELMO_WRITING_LANE_BASELINE_BOOK` names. The first knew no depths. */
const FIRST_BASELINE = '232297c cast=275/167617c (from the roster) prior=0 arrangements=0 floors 73190–77743';
/**
 * Keyed by depth, so a depth added to the type won't compile until it has a line here.
 */
const SECOND_BASELINE: Record<BriefCastDepth, string> = {
  last: '89979c cast=24/22474c prior=1 floors 28719–33269',
  recent3: '159402c cast=78/69499c prior=3 floors 50414–54964',
  book: '260784c cast=144/124934c prior=8 floors 82095–86645',
};

/**
 * Takes a value that occurs in the list, without averaging. Of five values, 0.5 gives index
 * ceil(2.5) - 1 = 2 and 0.9 gives ceil(4.5) - 1 = 4, the last. The list must be ascending; an
 * empty one gives 0.
 */
const quantile = (ascending: number[], q: number): number =>
  ascending[clamp(Math.ceil(q * ascending.length) - 1, 0, ascending.length - 1)] ?? 0;

/**
 * The figure without cast shows whether the cast alone keeps a brief from fitting.
 */
function figuresOf({ characters, castCount, castChars, priorChapterCount, floors }: MeasuredBrief): string {
  const needs = floors.map(
    (one) => `${one.unit}=${one.floor} ${verdictOf(one.floor)} (${one.withoutCast} without cast)`,
  );
  return `${characters}c cast=${castCount}/${castChars}c prior=${priorChapterCount} ${needs.join(' · ')}`;
}

function bookLines({ series, title, briefs }: Measured['books'][number]): string[] {
  // With the variable unset this compares a title with `undefined`, so no book gets the earlier
  // figures.
  const isBaseline = title === process.env.KELMO_WRITING_LANE_BASELINE_BOOK;
  return [
    `  ${series} / ${title}`,
    ...when(isBaseline, `      at 31-01: ${FIRST_BASELINE}; 0 of 9 pairs fitted, and 2 of 9 at 31-02`),
    ...briefs.flatMap((brief) => [
      `      ${brief.castDepth.padEnd(7)} ${figuresOf(brief)}`,
      ...when(isBaseline, `              at 31-02: ${SECOND_BASELINE[brief.castDepth]}`),
    ]),
  ];
}

export function summaryLines({ booksSeen, sectionWords, books, withoutBooks }: Measured): string[] {
  const words = sectionWords.toSorted((one, other) => one - other);
  return [
    `\n── ${books.length} of ${booksSeen} books measured · ${withoutBooks.length} series without books`,
    `  words in a section (${words.length}): median ${quantile(words, 0.5)} · p90 ${quantile(words, 0.9)} · most ${quantile(words, 1)}`,
    ...books.flatMap(bookLines),
    ...withoutBooks.map(({ series, brief }) => `  ${series} (no book): ${figuresOf(brief)}`),
    '',
  ];
}
