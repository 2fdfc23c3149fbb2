import { sliceByCodepoint } from '../../../../../shared/common/codePoints';
import { lineForm } from '../../../../../shared/sections/sameTitle';
import { sentencesOf, sharesMuch } from '../sharedSentences';
import type { Opening } from './findOpenings';
import type { ReadText } from './readLines';

/** The text without the lines of some chapters, and where a place of it stands in the whole. */
export function leaveOut(openings: readonly Opening[], { text, allLines }: ReadText) {
  const isOf = ({ chapter, charStart, proseStart }: Opening, line: string, start: number): boolean => {
    if (start === charStart || (start > charStart && start < proseStart)) return true;
    if (start < charStart || start > charStart + 2 * chapter.length) return false;
    return chapter.lines.includes(lineForm(line)) || sharesMuch(chapter.sentences, sentencesOf(line));
  };
  const places: { at: number; start: number }[] = [];
  let content = '';
  let length = 0;
  for (const line of allLines) {
    if (line.text.trim() !== '' && openings.some((opening) => isOf(opening, line.text, line.start))) continue;
    places.push({ at: length, start: line.start });
    content += sliceByCodepoint(text, line.start, line.end);
    length += line.end - line.start;
  }
  const placeOf = (place: number): number => places.find(({ at }) => at >= place)?.start ?? text.length;
  return { content, placeOf };
}
