/** Plain text files are broken at no more than this many characters. */
const WIDEST_WRAP = 80;

export const LONGER_THAN_A_WRAP = new RegExp(`^.{${WIDEST_WRAP + 1}}`, 'm');

/**
 * Whether the author pressed Enter once between paragraphs. A text that is broken at a fixed width has no such lines, nor
 * has verse, and one with empty lines says by them where its paragraphs end.
 */
export const hasParagraphInEachLine = (text: string): boolean =>
  LONGER_THAN_A_WRAP.test(text) && !/\n\s*\n/.test(text.trim());
