/** Lower case, with one blank for every run of anything but a to z and digits. */
export const normalizeName = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();

export const tokens = (name: string): string[] => normalizeName(name).split(' ').filter(Boolean);

/** The words of a text in lower case, with the letters of every script. */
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
