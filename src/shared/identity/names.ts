/** Latin and Greek letters have accents, and many write ё as е. But й and the vowel signs of Hindi are letters. */
const withoutAccents = (text: string): string =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/(?<=[\p{Script=Latin}\p{Script=Greek}])\p{M}+/gu, '')
    .normalize()
    .replaceAll('ё', 'е')
    .replaceAll('œ', 'oe');

/** The form in which names are compared: lower case, without accents, with one blank for all that is no letter or digit. */
export const normalizeName = (name: string): string =>
  withoutAccents(name)
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim();

export const tokens = (name: string): string[] => normalizeName(name).split(' ').filter(Boolean);

/** The words of a text in lower case, with their accents. */
export const wordsOf = (text: string): string[] =>
  text
    .normalize()
    .toLowerCase()
    .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

/** "Compass (brass)" is "Compass". */
export const stripParenthetical = (name: string): string => name.replace(/\([^()]*\)\s*$/, '').trim();

export const hasFewerOfSameTokens = (fewer: readonly string[], more: readonly string[]): boolean =>
  fewer.length > 0 && fewer.length < more.length && fewer.every((token) => more.includes(token));

export const isClauseShaped = (name: string): boolean => name.includes(',') || name.length > 30;

/** Names as refusals and reports list them. */
export const quoteNames = (names: readonly string[], separator = ', '): string =>
  names.map((name) => `"${name}"`).join(separator);
