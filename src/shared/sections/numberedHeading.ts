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

/** A short line above which nothing stands, or a Markdown heading. */
const HEADING_LINE = /(^|\n[^\S\n]*\n|\n(?=#))([^\n]{1,80})(?=\n|$)/g;
/** "IV", "12." or "Chapter Twenty-One". */
const NUMBER_ALONE = new RegExp(
  `^[#*_ ]*(?:(?:${CHAPTER_WORDS}) [\\p{L}\\d]+(?:[- ][\\p{L}\\d]+){0,2}|\\d{1,3}|[IVXLCDM]+)[.:*_ ]*$`,
  'iu',
);
/** The same before a title. Without "chapter", an arabic number may be a day. */
const NUMBER_BEFORE_TITLE = new RegExp(
  `^([#*_ ]*)((?:${CHAPTER_WORDS}) +(?:\\d+|[IVXLCDM]+)(?![\\p{L}\\d])|[IVXLC]+(?=\\. ))`,
  'iu',
);

/** What the text says wherever its chapters stand in the book: they are counted from the first one in it. */
export function withChaptersCounted(text: string): string {
  let first: number | undefined;
  return text.replace(HEADING_LINE, (_, above: string, line: string) => {
    if (NUMBER_ALONE.test(line)) return above;
    return (
      above +
      line.replace(NUMBER_BEFORE_TITLE, (heading: string, mark: string, label: string) => {
        const [numeral = ''] = /\S+$/.exec(label) ?? [];
        const number = parseRoman(numeral) ?? Number(numeral);
        if (!number) return heading;
        first ??= number;
        return `${mark}${label.slice(0, -numeral.length)}${number - first}`;
      })
    );
  });
}
