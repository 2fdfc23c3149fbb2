import { mayBeUnspaced, UNSPACED } from '../../common/unspaced';
import { type RewrittenText, rewriteText } from './rewrittenText';

/** Typography that a model straightens when it quotes. Letters, case and accents are never folded. */
const FOLD: Readonly<Record<string, string>> = {
  '\u2018': "'",
  '\u2019': "'",
  '\u201a': "'",
  '\u201b': "'",
  '\u201c': '"',
  '\u201d': '"',
  '\u201e': '"',
  '\u201f': '"',
  '\u00ab': '"',
  '\u00bb': '"',
  '\u2039': "'",
  '\u203a': "'",
  '\u2010': '-',
  '\u2011': '-',
  '\u2012': '-',
  '\u2013': '-',
  '\u2014': '-',
  '\u2015': '-',
  '\u2212': '-',
  '\u2026': '...',
  '\u2032': "'",
  '\u2033': '"',
  '\u00ad': '',
  '\ufeff': '',
};

const WHITESPACE = ' \\n\\r\\t\\f\\v\\u00a0\\u202f\\u2009\\u2007\\u2008';
const DROPPED = Object.keys(FOLD).filter((character) => FOLD[character] === '');

/** All that folding changes: a lone blank stays as it is, and a dropped character doesn't end a run of whitespace. */
const FOLDED = new RegExp(
  `[${WHITESPACE}][${WHITESPACE}${DROPPED.join('')}]+|(?! )[${WHITESPACE}]|[${Object.keys(FOLD).join('')}]`,
  'g',
);

/** The text with plain typography and one blank for every run of whitespace. */
export const foldTypography = (text: string): RewrittenText => rewriteText(text, FOLDED, (match) => FOLD[match] ?? ' ');

/** A quote as it is searched for: folded, without blanks around it. */
export const normalizeQuote = (quote: string): string => foldTypography(quote).text.replace(/^ | $/g, '');

/** Of Chinese and Japanese marks there are two widths, and two kinds of comma and full stop. */
const inOneWidth = (text: string): string =>
  text
    .replace(/[！-～]/g, (mark) => String.fromCharCode(mark.charCodeAt(0) - 0xfee0))
    .replace(/[。｡]/g, '.')
    .replace(/[、､]/g, ',');

/** A blank beside such a letter, or beside its marks, comes from marks of half the width or from the end of a line. */
const IDLE_BLANK = new RegExp(` (?=[^\\p{L}\\p{N} ]*[${UNSPACED}])|(?<=[${UNSPACED}][^\\p{L}\\p{N} ]*) `, 'gu');

/**
 * The words with their punctuation, however a copy editor sets them: without emphasis, with one kind of quotation mark, dash
 * and ellipsis, and without the blanks beside these. For comparing only, as nothing tells where in the text they stand.
 */
export function withoutTypography(text: string): string {
  const isUnspaced = mayBeUnspaced(text);
  const plain = (isUnspaced ? inOneWidth(text) : text)
    .replace(/[*_\\\u00ad\u200b\u2060\ufeff]+/g, '')
    .replace(/ \s+|[^\S ]\s*/g, ' ')
    .replace(/ ?["'`´′″\p{Quotation_Mark}][ "'`´′″\p{Quotation_Mark}]*/gu, "'")
    .replace(/ ?\p{Dash}[\p{Dash} ]*/gu, '-')
    .replace(/ ?(?:…|\.(?= ?[.…]))[.… ]*/g, '…')
    // French sets one before these.
    .replace(/ (?=[;:!?])/g, '')
    .trim();
  return isUnspaced ? plain.replace(IDLE_BLANK, '') : plain;
}
