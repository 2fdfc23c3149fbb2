/** Plain text files are broken at no more than this many characters. */
const WIDEST_WRAP = 80;

export const LONGER_THAN_A_WRAP = new RegExp(`^.{${WIDEST_WRAP + 1}}`, 'm');

/**
 * Whether the author pressed Enter once between paragraphs. A text that is broken at a fixed width has no such lines, nor
 * has verse, and one with empty lines says by them where its paragraphs end.
 */
export const hasParagraphInEachLine = (text: string): boolean =>
  LONGER_THAN_A_WRAP.test(text) && !/\n\s*\n/.test(text.trim());

const LONG_LINES = new RegExp(`^.{${WIDEST_WRAP + 1},}$`, 'gm');
const endsSentence = (line: string): boolean => /[^\p{L}\p{N}\s,-]\s*$/u.test(line);

/** The same text, with an empty line also between paragraphs that had none. */
export function withEmptyLines(text: string, emptyLine: string): string {
  // A text that is broken at an unusual width has long lines too, but few of them end where a sentence does.
  const long = text.match(LONG_LINES) ?? [];
  if (long.filter(endsSentence).length * 2 <= long.length) return text;
  const parts = text.split(/(\n[^\S\n]*\n)/);
  return parts.map((part) => (hasParagraphInEachLine(part) ? part.replaceAll('\n', emptyLine) : part)).join('');
}
