/** A comment alone between braces, as markup carries it. It ends at its first closer, never at a later one. */
const BRACED_COMMENT = /\{\s*\/\*(?:(?!\*\/)[\s\S])*\*\/\s*\}/g;
const BLOCK_COMMENT = /\/\*[\s\S]*?\*\//g;
/** Not after a colon or a backslash: that is an address, or the end of a pattern. */
const LINE_COMMENT = /(?<![:\\])\/\/[^\n]*/g;

const blank = (comment: string): string => comment.replace(/[^\n]/g, ' ');

/**
 * The code with its comments blanked, so that a comment neither satisfies nor breaks a search. Length and lines stay
 * as they are. Quoted texts are not told from code.
 */
export const stripComments = (code: string): string =>
  code.replace(BRACED_COMMENT, blank).replace(BLOCK_COMMENT, blank).replace(LINE_COMMENT, blank);
