import type { ChapterSpine, DetectedChapter } from '../../../../../shared/types/ingestion/chapterSpine';
import { isPrologue, numberingOf } from '../../../sections/chapterHeadings';
import { MIN_CHAPTER_SPAN } from '../../../sections/detection/chapterDetection';
import type { Opening } from './findOpenings';
import { isPlaced } from './listKnown';

/** An export may begin with a title page, which looks like the beginning of a chapter that has no heading. */
function withoutTitlePage(detected: readonly DetectedChapter[], missed: readonly Opening[]): DetectedChapter[] {
  const [first] = detected;
  const isTitlePage = missed.some(
    ({ charStart }) =>
      first &&
      !isPrologue(first.headingText) &&
      numberingOf(first.headingText) === null &&
      first.charStart < charStart &&
      charStart < first.charStart + MIN_CHAPTER_SPAN,
  );
  return detected.slice(isTitlePage ? 1 : 0);
}

function inOrder(detected: readonly DetectedChapter[], openings: readonly Opening[], bodyEnd: number) {
  const opened = openings.map(({ chapter, ...place }) => ({
    title: chapter.title,
    headingText: '',
    isKept: isPlaced(chapter),
    ...place,
  }));
  const found = [...detected.map((chapter) => ({ ...chapter, isKept: true })), ...opened].sort(
    (a, b) => a.charStart - b.charStart,
  );
  return found
    .map((chapter, at) => ({ ...chapter, charEnd: found[at + 1]?.charStart ?? bodyEnd }))
    .filter(({ isKept }) => isKept)
    .map(({ isKept, ...chapter }, at) => ({ ...chapter, number: at + 1 }));
}

/** The chapters that headings open, with those that were written here and those whose headings were `missed`. */
export function joinChapters(
  { reason, unusuallyLong = [], ...spine }: ChapterSpine,
  written: readonly Opening[],
  missed: readonly Opening[],
): ChapterSpine {
  const holdsMissed = (chapter: DetectedChapter): boolean =>
    missed.some(({ charStart }) => chapter.charStart < charStart && charStart < chapter.charEnd);
  const stillLong = spine.chapters
    .filter((chapter) => unusuallyLong.includes(chapter.title) && !holdsMissed(chapter))
    .map(({ title }) => title);
  const isSure = spine.rejected['non-monotonic'] <= missed.length && stillLong.length === 0;
  const chapters = inOrder(withoutTitlePage(spine.chapters, missed), [...written, ...missed], spine.bodyEnd);
  return isSure
    ? { ...spine, chapters, confidence: 'high' }
    : { ...spine, chapters, confidence: 'low', reason, unusuallyLong: stillLong };
}
