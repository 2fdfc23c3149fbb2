import { parseRoman } from '../common/romanNumerals';
import { SECTION_NOUN } from '../types/sections/section';

const NUMBERING = new RegExp(`^${SECTION_NOUN} (\\d+|[ivxlcdm]+)\\b[ .:–—-]*`, 'i');

/** Without the marks that Markdown sets a heading with. */
const plain = (text: string): string =>
  text
    .replace(/[#*_\s]+/g, ' ')
    .trim()
    .toLowerCase();

/** How many of the first paragraphs only repeat what stands above a chapter: "Chapter IV", its title, or both. */
export function countHeadingParagraphs([first = '', second = '']: string[], number: number, title: string): number {
  const [heading, sought] = [plain(first), plain(title)];
  if (heading === sought) return 1;
  const [opening = '', numeral = ''] = NUMBERING.exec(heading) ?? [];
  if ((Number(numeral) || parseRoman(numeral.toUpperCase())) !== number) return 0;
  const rest = heading.slice(opening.length);
  if (rest === '') return plain(second) === sought ? 2 : 1;
  return rest === sought ? 1 : 0;
}
