import { countEach } from '../../../../shared/common/countEach';
import { HEADING_REJECTIONS } from '../../../../shared/types/ingestion/chapterSpine';
import type { NumberedHeading } from './countedHeadings';
import { withoutDates } from './diaryDates';
import type { HeadingRule, ReadHeading } from './headingRules';
import { areApart, type Body, collapseWs, endsSentence } from './textBody';
import { findTitles, isShortLine } from './titlesBeneath';

/** The headings of a text by one rule, with their titles. */

/** Bold and italics, the backslash in "1\. Salt", and the anchors that a converter leaves: "[]{#_Toc7 .anchor}", "{#salt}". */
const MARKUP = /[*_\\]+|(?:\[\])?\{[#.][^{}]*\}/g;

/** And those of a Mac have accents that stand apart. */
const withoutMarkup = (line: string): string => line.replace(MARKUP, '').trim().normalize();

/** A heading as a title: without its Markdown. */
export const asWritten = (heading: string): string => collapseWs(heading.replace(/^#+/, ''));

export interface Heading extends Omit<ReadHeading, 'number'>, NumberedHeading {
  headingText: string;
  charStart: number;
}

export function findHeadings({ lines, candidates }: Body, rule: HeadingRule, isSpaced: boolean) {
  const plain = rule.ignoresMarkup ? withoutMarkup : (line: string) => line.trim();
  const read = candidates.flatMap(([at, { text, start }]) => {
    const heading = rule.read(plain(text));
    return heading ? { heading, at, headingText: text.trim(), charStart: start } : [];
  });
  const { restOfTitle, titleApart } = findTitles(lines, read, rule, plain);

  /** An empty line may have been forgotten on one side of it. */
  function mayStandAlone({ label, number }: ReadHeading, at: number): boolean {
    const [above, line, beneath] = [lines[at - 1], lines[at], lines[at + 1]];
    const isOwnLine = label !== undefined && number !== undefined && isShortLine(line?.text ?? '');
    return isOwnLine && (areApart(above, line) || (areApart(line, beneath) && endsSentence(above?.text ?? '')));
  }

  const rejected = countEach(HEADING_REJECTIONS, []);
  const headings: Heading[] = [];
  const inWords = new Map<string, number>();
  /** Words count on from the chapter before. In a table of contents or another part they come again. */
  function numberOf(words = ''): number {
    const number = inWords.get(words) ?? (headings.findLast(({ label }) => label)?.number ?? 0) + 1;
    inWords.set(words, number);
    return number;
  }

  const doubtful: Heading[] = [];
  for (const { heading, at, headingText, charStart } of read) {
    const rest = restOfTitle(heading, at);
    const standsAlone = areApart(lines[at - 1], lines[at]) && (rest !== '' || areApart(lines[at], lines[at + 1]));
    const isDoubtful = isSpaced && !standsAlone;
    if (isDoubtful && !mayStandAlone(heading, at)) rejected['not-standalone'] += 1;
    else if (heading.isBare) rejected['bare-numeral'] += 1;
    else {
      const written = collapseWs(`${heading.title} ${rest}`) || collapseWs(titleApart(at));
      const [number, title] = [heading.number ?? numberOf(heading.inWords), written || asWritten(plain(headingText))];
      (isDoubtful ? doubtful : headings).push({ ...heading, number, title, headingText, charStart });
    }
  }
  // Prose and lists mention chapters too. Only the one that is missing between its neighbours is surely one.
  const missing = doubtful.filter(({ number, charStart }) => {
    const before = headings.findLast((heading) => heading.charStart < charStart);
    const after = headings.find((heading) => heading.charStart > charStart);
    return (before?.number ?? 0) + 1 === number && after?.number === number + 1;
  });
  rejected['not-standalone'] += doubtful.length - missing.length;
  headings.push(...missing);
  headings.sort((one, other) => one.charStart - other.charStart);
  return { headings: withoutDates(headings), rejected };
}
