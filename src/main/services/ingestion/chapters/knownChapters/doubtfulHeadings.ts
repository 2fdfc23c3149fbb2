import { sumOf } from '../../../../../shared/common/sums';
import type { DetectedChapter } from '../../../../../shared/types/ingestion/chapterSpine';
import { numberingOf, readNumeralAlone } from '../../../sections/chapterHeadings';
import type { Opening } from './findOpenings';
import type { ReadText } from './readLines';

/** What headings seem to open, and the words of the book know better. */

const isNumeralAlone = ({ headingText }: DetectedChapter): boolean => readNumeralAlone(headingText) !== null;

/** A chapter that she has moved to the front has a higher number than the next, and passes for a preface. */
function isMovedToFront([first, second]: readonly DetectedChapter[]): boolean {
  const numberOf = (chapter?: DetectedChapter): number => Number(numberingOf(chapter?.headingText ?? ''));
  return numberOf(second) > 0 && numberOf(first) > numberOf(second);
}

export function withoutDoubtful(
  detected: readonly DetectedChapter[],
  openings: readonly Opening[],
  { text }: ReadText,
): DetectedChapter[] {
  const isKnown = ({ charStart }: DetectedChapter): boolean =>
    openings.some((opening) => opening.charStart === charStart);
  // A numeral alone counts the parts of a chapter where the book knows most of the text, and no chapter beneath a numeral.
  const isMostKnown = sumOf(openings, ({ chapter }) => chapter.length) * 2 > text.length;
  const areParts = isMostKnown && !detected.some((chapter) => isNumeralAlone(chapter) && isKnown(chapter));
  const chapters = detected.filter((chapter) => !(areParts && isNumeralAlone(chapter)));
  return chapters.filter((chapter, at) => at > 0 || !isMovedToFront(chapters) || !isKnown(chapter));
}
