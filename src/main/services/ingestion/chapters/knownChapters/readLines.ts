import { indexCodePoints } from '../../../../../shared/common/codePoints';
import { groupBy } from '../../../../../shared/common/groupBy';
import { toLines } from '../../../../../shared/common/textLines';
import { printedTitles } from '../../../sections/chapterHeadings';

export const linesOf = (body: string): string[] => body.split('\n').flatMap((line) => line.trim() || []);

/** A text with those of its lines that hold something, which are found by their words and as titles. */
export function readLines(content: string) {
  const text = indexCodePoints(content);
  const lines = toLines(text).flatMap((line) => {
    const written = line.text.trim();
    return written === '' ? [] : { ...line, text: written, titles: printedTitles(written) };
  });
  const places = lines.map((line, at) => ({ ...line, at }));
  const placesOfText = groupBy(places, ({ text: line }) => line);
  const placesOfTitle = groupBy(
    places.flatMap(({ at, titles }) => [...new Set(titles)].map((title) => ({ at, title }))),
    ({ title }) => title,
  );
  return {
    text,
    lines,
    findLines: (line: string): number[] => (placesOfText.get(line) ?? []).map(({ at }) => at),
    findTitles: (title: string): number[] => (placesOfTitle.get(title) ?? []).map(({ at }) => at),
  };
}
export type ReadText = ReturnType<typeof readLines>;
export type WrittenLine = ReadText['lines'][number];
