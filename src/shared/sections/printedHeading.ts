import { readHeading } from './readHeading';
import { isSameTitle } from './sameTitle';

/** Without the marks that Markdown sets a heading with. */
const plain = (text: string): string => text.replace(/[#*_\s]+/g, ' ').trim();

/** How many of the first paragraphs only repeat what stands above a chapter: "Chapter IV", its title, or both. */
export function countHeadingParagraphs([first = '', second = '']: string[], number: number, title: string): number {
  const [heading, sought] = [plain(first), plain(title)];
  if (isSameTitle(heading, sought)) return 1;
  const numbered = readHeading(heading);
  if (!numbered?.isLabelled || numbered.number !== number) return 0;
  if (numbered.title === '') return isSameTitle(plain(second), sought) ? 2 : 1;
  return isSameTitle(numbered.title, sought) ? 1 : 0;
}
