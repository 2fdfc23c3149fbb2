import { readNumbered } from './numberedHeading';

/** Without the marks that Markdown sets a heading with. */
const plain = (text: string): string => text.replace(/[#*_\s]+/g, ' ').trim();

const isSame = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase();

/** How many of the first paragraphs only repeat what stands above a chapter: "Chapter IV", its title, or both. */
export function countHeadingParagraphs([first = '', second = '']: string[], number: number, title: string): number {
  const [heading, sought] = [plain(first), plain(title)];
  if (isSame(heading, sought)) return 1;
  const numbered = readNumbered(heading);
  if (!numbered || numbered.isBare || numbered.number !== number) return 0;
  if (numbered.rest === '') return isSame(plain(second), sought) ? 2 : 1;
  return isSame(numbered.rest, sought) ? 1 : 0;
}
