import { countEach } from '../../../../shared/common/countEach';
import { HEADING_REJECTIONS } from '../../../../shared/types/ingestion/chapterSpine';
import { endsAsTitle, isInCapitals, LONGEST_HEADING } from '../chapterHeadings';
import type { NumberedHeading } from './countedHeadings';
import { withoutDates } from './diaryDates';
import type { HeadingRule, ReadHeading } from './headingRules';
import { areApart, type Body, collapseWs, endsSentence } from './textBody';

/** The headings of a text by one rule, with their titles. */

/** A line as long as this has ended because it was full. */
const FULL_LINE = 55;
const isShortLine = (text: string): boolean => text !== '' && !text.includes('\n') && text.length < FULL_LINE;
/** A title beneath a heading has ended within so many lines, empty ones included. */
const TITLE_REACH = 6;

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
  const isTitle = (line: string): boolean => rule.read(plain(line)) === null;

  /** What begins beneath a heading, if it ends soon. */
  function paragraphBeneath(headingAt: number): string {
    const following = lines.slice(headingAt + 1, headingAt + 1 + TITLE_REACH).map(({ text }) => plain(text));
    const [paragraph = '', after] = following
      .join('\n')
      .trimStart()
      .split(/\n(?:\n|$)/);
    return after === undefined ? '' : paragraph;
  }

  /** The title that printers set beneath "Chapter IV". Only where it follows at once, it needs no capitals. */
  function titleBeneath(headingAt: number, followsAtOnce = false): string {
    const paragraph = paragraphBeneath(headingAt);
    const isSetAsTitle = isInCapitals(paragraph) || (followsAtOnce && /^\P{L}*\p{Lu}/u.test(paragraph));
    return isSetAsTitle && endsAsTitle(paragraph) ? paragraph : '';
  }

  const read = candidates.flatMap(([at, { text, start }]) => {
    const heading = rule.read(plain(text));
    return heading ? { heading, at, headingText: text.trim(), charStart: start } : [];
  });
  const isNumberAlone = ({ title, label }: ReadHeading): boolean => title === '' && label !== undefined;
  const places = new Set(read.map(({ at }) => at));
  const followedAtOnce = read.flatMap(({ heading, at }) =>
    isNumberAlone(heading) && !areApart(lines[at], lines[at + 1]) && !places.has(at + 1) ? at : [],
  );
  const titledAtOnce = followedAtOnce.filter((at) => titleBeneath(at, true) !== '');
  /** Among chapters with a title in the next line, "1916" or "Who Rang?" is one as well, if none has prose there. */
  const areTitlesAtOnce =
    titledAtOnce.length * 2 > followedAtOnce.length &&
    followedAtOnce.every((at) => titledAtOnce.includes(at) || isShortLine(paragraphBeneath(at)));

  /** It ends no sentence, or only asks. */
  const mayBeTitle = (paragraph: string): boolean =>
    /^[\p{Lu}\d].*[^.,;:…–—-]$/u.test(paragraph) && paragraph.length <= LONGEST_HEADING && isTitle(paragraph);
  /** Each number with what stands apart beneath it, which is the chapter's and not that of the contents. */
  const beneathNumbers = new Map(
    read.flatMap(({ heading, headingText, at }) =>
      heading.title === '' && !heading.isBare && areApart(lines[at], lines[at + 1])
        ? [[headingText, paragraphBeneath(at)]]
        : [],
    ),
  );
  const differentTitles = new Set([...beneathNumbers.values()].filter((each) => mayBeTitle(each) && !/\d/.test(each)));
  /** Such a line is prose, a place or whoever is speaking, unless nearly every chapter has one, and each another. */
  const areTitlesApart = differentTitles.size > 1 && differentTitles.size >= beneathNumbers.size * 0.8;

  function titleApart(headingAt: number): string {
    const paragraph = areTitlesApart ? paragraphBeneath(headingAt) : '';
    return mayBeTitle(paragraph) ? paragraph : '';
  }

  /** What the next lines hold of a title that was too long for its own. In capitals, all of it may stand there. */
  function restOfTitle(heading: ReadHeading, at: number): string {
    const { title, label } = heading;
    const [line, next, after] = lines.slice(at, at + 3);
    if (areApart(line, next)) return '';
    const isAlone = title === '';
    const isNumber = isNumberAlone(heading);
    if (isNumber && areTitlesAtOnce && !places.has(at + 1)) return paragraphBeneath(at);
    const beneath = isAlone || isInCapitals(title) ? titleBeneath(at, isNumber) : '';
    if (beneath !== '') return beneath.split('\n').every(isTitle) ? beneath : '';
    const isFull = !isAlone && (line?.text.length ?? 0) >= FULL_LINE;
    return label && isFull && areApart(next, after) ? plain(next?.text ?? '') : '';
  }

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
      const written = collapseWs(`${heading.title} ${rest}`) || collapseWs(titleBeneath(at) || titleApart(at));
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
