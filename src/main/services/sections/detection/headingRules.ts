import { parseRoman } from '../../../../shared/common/romanNumerals';
import type { Line } from '../../../../shared/common/textLines';
import { CHAPTER_WORDS, withFirstAsNumeral } from '../../../../shared/sections/numberedHeading';
import type { ChapterSpine } from '../../../../shared/types/ingestion/chapterSpine';
import { isInCapitals, readNumeralAlone, readWordedHeading } from '../chapterHeadings';
import type { NumberedHeading } from './countedHeadings';
import { monthOf } from './diaryDates';

/** What a line must hold to be the heading of a chapter. */

/** A title beneath a heading has ended within so many lines, empty ones included. */
const TITLE_REACH = 6;

const ROMAN_HEADING = /^([IVXLCDM]+)\s*[.–—-](.*)$/;
const LABELS = `${CHAPTER_WORDS}|adventure`;
/** "Chapter 3 was the worst." is a sentence. */
const NUMBER_AND_TITLE = /^([IVXLCDM]+|\d{1,4})(?:\s*[.:–—-]|\s+(?=\p{Lu})|$)(.*)$/u;

export const collapseWs = (text: string): string => text.trim().replace(/\s+/g, ' ');

/** A heading as a title: without its Markdown. */
export const asWritten = (heading: string): string => collapseWs(heading.replace(/^#+/, ''));

export interface HeadingRule {
  name: ChapterSpine['ruleFired'];
  /**
   * Null for a line that is no heading. The title is empty for a numeral that opens no chapter, and the number absent where
   * it is written in words.
   */
  read(
    heading: string,
    lines: readonly Line[],
    at: number,
  ): (Partial<NumberedHeading> & { title: string; month?: string }) | null;
}

/** "IV. The Ford". */
export const ROMAN_TITLE: HeadingRule = {
  name: 'roman-title-monotonic',
  read(heading) {
    const [, numeral = '', rest = ''] = ROMAN_HEADING.exec(heading) ?? [];
    const number = numeral && parseRoman(numeral);
    return number ? { number, title: collapseWs(rest), isDoubtful: numeral.length === 1 } : null;
  },
};

/** The short paragraph in capitals that printers set beneath "Chapter IV". */
function titleBeneath(lines: readonly Line[], headingAt: number): string {
  const following = lines.slice(headingAt + 1, headingAt + 1 + TITLE_REACH).map(({ text }) => text.trim());
  const [paragraph = '', after] = following
    .join('\n')
    .trimStart()
    .split(/\n(?:\n|$)/);
  const title = collapseWs(paragraph);
  return after !== undefined && isInCapitals(title) ? title : '';
}

function labelledNumber(labels: string): HeadingRule {
  const label = new RegExp(`^(?:#{1,6}\\s+)?(?:${labels})\\s+`, 'i');
  return {
    name: 'labelled-number-monotonic',
    read(heading, lines, at) {
      if (!label.test(heading)) return ROMAN_TITLE.read(heading, lines, at);
      const [, numeral = '', rest = ''] = NUMBER_AND_TITLE.exec(withFirstAsNumeral(heading).replace(label, '')) ?? [];
      if (!numeral) return null;
      const number = parseRoman(numeral) ?? Number(numeral);
      return { number, label: 'chapter', title: collapseWs(rest) || titleBeneath(lines, at) || asWritten(heading) };
    },
  };
}

/** "Chapter 4", "ADVENTURE IV. THE FORD"; and the headings of the rule above, since some books change over half-way. */
export const LABELLED_NUMBER = labelledNumber(LABELS);

/** "Ch. 4" as well, which a book with other headings may say of its chapters. */
const SHORTENED_LABEL = labelledNumber(`${LABELS}|ch\\.?`);

/** "Глава первая", "Chapter One: The Ford", "1. Kapitel". */
const NUMBER_IN_WORDS: HeadingRule = {
  name: 'labelled-number-monotonic',
  read(heading, lines, at) {
    const title = readWordedHeading(heading);
    return title === null ? null : { title: collapseWs(title) || titleBeneath(lines, at) || asWritten(heading) };
  },
};

/** "IV" and no more, as under "PREMIÈRE PARTIE". */
const numeralAlone = (written: RegExp): HeadingRule => ({
  name: 'bare-numeral-monotonic',
  read(heading, lines, at) {
    const number = written.test(heading) && readNumeralAlone(heading);
    return number ? { number, title: titleBeneath(lines, at) || asWritten(heading) } : null;
  },
});

/** "12. The Ford", and no sentence of a list. */
const FIGURES_AND_TITLE: HeadingRule = {
  name: 'labelled-number-monotonic',
  read(heading) {
    const [, figures, title = ''] = /^(?:#{1,6}\s+)?(\d{1,3})\s*[.:–—-]\s+(\P{Ll}.*[^.,:;])$/u.exec(heading) ?? [];
    return figures ? { number: Number(figures), title: collapseWs(title), month: monthOf(title) } : null;
  },
};

/** Bold and italics, the backslash in "1\. Salt", and the anchors that a converter leaves: "[]{#_Toc7 .anchor}", "{#salt}". */
const MARKUP = /[*_\\]+|(?:\[\])?\{[#.][^{}]*\}/g;

/** A word processor's headings come with their markup, and those of a Mac with accents that stand apart. */
const onPlainText = (rule: HeadingRule): HeadingRule => ({
  ...rule,
  read: (heading, lines, at) => rule.read(heading.replace(MARKUP, '').trim().normalize(), lines, at),
});

/** For a text in which the plain rules find nothing: a novel may have such lines within its chapters. */
export const LAST_RULES = [
  [SHORTENED_LABEL, NUMBER_IN_WORDS],
  [numeralAlone(/[IVXLCDM]/), numeralAlone(/\d/)],
  [FIGURES_AND_TITLE],
].map((rules) => rules.map(onPlainText));
