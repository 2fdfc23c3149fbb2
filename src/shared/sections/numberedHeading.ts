import { parseRoman } from '../common/romanNumerals';

/** What the novels of several languages call a chapter, as part of a pattern. */
export const CHAPTER_WORDS = 'chapter|chapitre|глава|kapitel|cap[ií]tulo';
const PREFIX = new RegExp(`^(?:ch\\.?|${CHAPTER_WORDS})\\s+(?=\\S)`, 'i');

/** French books count "Chapitre premier", "Chapitre II". */
export const withFirstAsNumeral = (heading: string): string =>
  heading.replace(/^([#\s]*chapitre\s+)premier(?!\p{L})/iu, '$1I');

/** A mark with a digit right behind it is part of a time, a fraction or a span of years. */
const NUMBERED = /^([IVXLCDM]+|[0-9]{1,4})(?:(\s*[.:–—-](?!\d)\s*)|\s+|$)/;
/** A letter that may be no numeral: "M. Duval", "V. I. Lenin", "X-Ray", or the stammer "I—I". */
const INITIAL = /^(?:[LCDM]\b|[IVX](?:\.\s*\p{Lu}\.|-\p{L})|I\s*[–—]\s*I\b)/u;

/** A line that opens with a chapter number, in its parts. Without "chapter" the number needs a mark after it. */
export function readNumbered(
  line: string,
): { number: number; rest: string; isBare: boolean; mayBeInitial: boolean } | null {
  const trimmed = withFirstAsNumeral(line.trim());
  const examined = trimmed.replace(PREFIX, '');
  const isBare = examined === trimmed;
  const [opening = '', numeral, mark] = NUMBERED.exec(examined) ?? [];
  if (!numeral || (isBare && !mark)) return null;
  const number = /^\d/.test(numeral) ? Number(numeral) : parseRoman(numeral);
  if (!number) return null;
  return { number, rest: examined.slice(opening.length), isBare, mayBeInitial: INITIAL.test(trimmed) };
}

const CHAPTER_NUMBER = new RegExp(
  `^((?:#{1,6}\\s+|(?<![^\\n]\\n))[*_]*(?:${CHAPTER_WORDS})\\s+)(\\d+|[IVXLCDM]+)(?![\\p{L}\\d])`,
  'gimu',
);

/** What the text says wherever its chapters stand in the book: they are counted from the first one in it. */
export function withChaptersCounted(text: string): string {
  let first: number | undefined;
  return text.replace(CHAPTER_NUMBER, (heading: string, label: string, numeral: string) => {
    const number = parseRoman(numeral) ?? Number(numeral);
    if (!number) return heading;
    first ??= number;
    return `${label}${number - first}`;
  });
}
