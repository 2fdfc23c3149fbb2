import { plainLetters } from '../common/plainLetters';

/** The form in which names are compared: lower case, without accents, with one blank for all that is no letter or digit. */
export const normalizeName = (name: string): string =>
  plainLetters(name)
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim();

export const tokens = (name: string): string[] => normalizeName(name).split(' ').filter(Boolean);

/** The words of a text in lower case, with their accents. */
export const wordsOf = (text: string): string[] =>
  text
    .normalize()
    .toLowerCase()
    .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

/**
 * Two names of equal form are one name, which a text spells now this way, now that: in capitals, with a е for ё, with the
 * other apostrophe, or with accents that stand apart from their letter. René and Rene are two.
 */
export const spellingForm = (name: string): string =>
  name.normalize().trim().toLowerCase().replaceAll('ё', 'е').replaceAll('’', "'").replace(/\s+/g, ' ');

/**
 * A record has the same name without its article, which a model writes now and then. But “Baker” may not be “the baker”, so somebody needs
 * more words for that, as “The narrator's father”.
 */
const ARTICLES: Partial<Record<string, RegExp>> = { character: /^the (?=\S+ )/, location: /^the /, prop: /^the / };
export const recordForm = (kind: string, name: string): string => spellingForm(name).replace(ARTICLES[kind] ?? '', '');

/** "Compass (brass)" is "Compass". */
export const stripParenthetical = (name: string): string => name.replace(/\([^()]*\)\s*$/, '').trim();

export const hasFewerOfSameTokens = (fewer: readonly string[], more: readonly string[]): boolean =>
  fewer.length > 0 && fewer.length < more.length && fewer.every((token) => more.includes(token));

export const isClauseShaped = (name: string): boolean => name.includes(',') || name.length > 30;

/** Names as refusals and reports list them. */
export const quoteNames = (names: readonly string[], separator = ', '): string =>
  names.map((name) => `"${name}"`).join(separator);
