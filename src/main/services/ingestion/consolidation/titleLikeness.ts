import { withoutBrackets } from '../../../../shared/common/withoutBrackets';

/** Whether two titles may name one thing. It is generous, for dictated notes spell by ear: a model tells them apart. */

export const STOPWORDS: ReadonlySet<string> = new Set(
  'the a an and or of in on at to for with his her its their as is was vs'.split(' '),
);

/** Two words of three are too few, three of four are enough. */
const MIN_SHARE_OF_WORDS = 0.67;
const MIN_SHARED_WORDS = 2;
const MIN_PREFIX_LENGTH = 2;

/** "The Miller’s Café (old)" gives "miller cafe". */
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

const shorterFirst = <Item extends { length: number }>(item: Item, otherItem: Item): [Item, Item] =>
  item.length <= otherItem.length ? [item, otherItem] : [otherItem, item];

function skeletonsMatch(sound: string, otherSound: string): boolean {
  const [shorter, longer] = shorterFirst(sound, otherSound);
  return sound === otherSound || (shorter.length >= MIN_PREFIX_LENGTH && longer.startsWith(shorter));
}

export const soundsOf = (normalized: string): string[] =>
  normalized.split(' ').flatMap((token) => (token === '' || STOPWORDS.has(token) ? [] : skeleton(token)));

/** Whether most words of two titles sound alike, in whatever order these stand. */
export function titlesAlike(words: readonly string[], otherWords: readonly string[]): boolean {
  const [shorter, longer] = shorterFirst(words, otherWords);
  const sharedCount = shorter.filter((word) => longer.some((each) => skeletonsMatch(word, each))).length;
  if (sharedCount === shorter.length) return sharedCount > 0;
  return sharedCount >= MIN_SHARED_WORDS && sharedCount >= MIN_SHARE_OF_WORDS * shorter.length;
}

/** Words that match begin with the same letters, so a title need only be held against those with which it shares these. */
export const beginningsOf = (words: readonly string[]): string[] => [
  ...new Set(words.map((word) => word.slice(0, MIN_PREFIX_LENGTH))),
];
