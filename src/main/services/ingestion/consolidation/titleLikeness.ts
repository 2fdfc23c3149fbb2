import { withoutBrackets } from '../../../../shared/common/withoutBrackets';

/** Whether two titles may name one thing. It is generous, for dictated notes spell by ear: a model tells them apart. */

const STOPWORDS: ReadonlySet<string> = new Set(
  'the a an and or of in on at to for with his her its their as is was vs'.split(' '),
);

/** Two words of three are too few, three of four are enough. */
const MIN_SHARE_OF_WORDS = 0.67;
const MIN_SHARED_WORDS = 2;
const MIN_PREFIX_LENGTH = 2;

export const normalizeTitle = (title: string): string =>
  withoutBrackets(
    title
      .toLowerCase()
      .normalize('NFD')
      .replace(/\p{M}+/gu, ''),
  )
    .replace(/['’]s\b/g, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .replace(/^(?:the|an?) /, '');

/** "Concept — Part A" and "Concept — Part B" have one head. */
export const headOf = (title: string): string => normalizeTitle(title.split(/\s[—–:-]\s/, 1)[0] ?? '');

/** How a word sounds, roughly: "tobias" gives "tbs". */
const skeleton = (token: string): string =>
  (token.slice(0, 1) + token.slice(1).replace(/[aeiouy]/g, '')).replace(/(.)\1+/g, '$1');

const shorterFirst = <Item extends { length: number }>(one: Item, other: Item): [Item, Item] =>
  one.length <= other.length ? [one, other] : [other, one];

function skeletonsMatch(one: string, other: string): boolean {
  const [shorter, longer] = shorterFirst(one, other);
  return one === other || (shorter.length >= MIN_PREFIX_LENGTH && longer.startsWith(shorter));
}

export const significantTokens = (normalized: string): string[] =>
  normalized.split(' ').filter((token) => token !== '' && !STOPWORDS.has(token));

/** How closely the words of two titles are compared: by their letters, or by their sound. */
export interface Likeness {
  wordsOf(normalized: string): string[];
  match(one: string, other: string): boolean;
}

export const SPELLED_ALIKE: Likeness = { wordsOf: significantTokens, match: (one, other) => one === other };
export const SOUND_ALIKE: Likeness = {
  wordsOf: (normalized) => significantTokens(normalized).map(skeleton),
  match: skeletonsMatch,
};

/** In whatever order their words stand. */
export function titlesAlike(one: readonly string[], other: readonly string[], { match }: Likeness): boolean {
  const [shorter, longer] = shorterFirst(one, other);
  const shared = shorter.filter((word) => longer.some((each) => match(word, each))).length;
  if (shared === shorter.length) return shared > 0;
  return shared >= MIN_SHARED_WORDS && shared >= MIN_SHARE_OF_WORDS * shorter.length;
}

/** Words that match begin with the same letters, so a title need only be held against those with which it shares these. */
export const beginningsOf = (words: readonly string[]): string[] => [
  ...new Set(words.map((word) => word.slice(0, MIN_PREFIX_LENGTH))),
];
