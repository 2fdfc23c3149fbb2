import { isBlank } from '../../../../shared/common/textLines';
import type { DetectedChapter } from '../../../../shared/types/ingestion/chapterSpine';
import { usualLength } from './doubts';
import { type Body, endsSentence } from './textBody';

/** Tells the page numbers of a converted PDF from chapters. They stand alone and count up as well, if not on every page. */

/** No page of a printed book is as long. */
const LONGER_THAN_PAGES = 4000;

/** In letters. Neither a title nor a signature ends a sentence. */
const LONGEST_TITLE = 30;

const isFigure = ({ headingText }: Pick<DetectedChapter, 'headingText'>): boolean => /^\d+$/.test(headingText);

export const withoutFigures = <Heading extends Pick<DetectedChapter, 'headingText'>>(headings: readonly Heading[]) =>
  headings.filter((heading) => !isFigure(heading));

/** A page ends in the middle of a sentence, if not each of them. No chapter does. */
function breakSentences(chapters: readonly DetectedChapter[], { lines }: Body): boolean {
  const starts = new Set(chapters.slice(1).map(({ charStart }) => charStart));
  const broken = lines.filter(({ start }, at) => {
    const above = starts.has(start) && lines.slice(Math.max(0, at - 4), at).findLast((line) => !isBlank(line));
    return above && above.text.trim().length > LONGEST_TITLE && !endsSentence(above.text);
  });
  return broken.length * 4 >= chapters.length;
}

export function areNumberedPages(chapters: readonly DetectedChapter[], body: Body): boolean {
  const numbers = chapters.filter(isFigure).map(({ headingText }) => Number(headingText));
  if (numbers.length === 0) return false;
  const share = numbers.length / (Math.max(...numbers) - Math.min(...numbers) + 1);
  const isShort = usualLength(chapters) * body.lettersPerSign * Math.min(1, share) < LONGER_THAN_PAGES;
  return isShort && breakSentences(chapters, body);
}
