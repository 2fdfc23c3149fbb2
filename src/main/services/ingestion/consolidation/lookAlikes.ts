import { withoutBrackets } from '../../../../shared/common/withoutBrackets';
import { forEachInSlices } from '../../tasks/inSlices';

/** Finds titles that may name one thing. It is generous, for dictated notes spell by ear: a model tells them apart. */

const STOPWORDS: ReadonlySet<string> = new Set(
  'the a an and or of in on at to for with his her its their as is was vs'.split(' '),
);

/** Two words of three are too few, three of four are enough. */
const MIN_SHARE_OF_WORDS = 0.67;
const MIN_SHARED_WORDS = 2;
const MIN_PREFIX_LENGTH = 2;

const normalizeTitle = (title: string): string =>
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
const headOf = (title: string): string => normalizeTitle(title.split(/\s[—–:-]\s/, 1)[0] ?? '');

/** How a word sounds, roughly: "tobias" gives "tbs". */
const skeleton = (token: string): string =>
  (token.slice(0, 1) + token.slice(1).replace(/[aeiouy]/g, '')).replace(/(.)\1+/g, '$1');

const shorterFirst = <Item extends { length: number }>(one: Item, other: Item): [Item, Item] =>
  one.length <= other.length ? [one, other] : [other, one];

function skeletonsMatch(one: string, other: string): boolean {
  const [shorter, longer] = shorterFirst(one, other);
  return one === other || (shorter.length >= MIN_PREFIX_LENGTH && longer.startsWith(shorter));
}

const significantTokens = (normalized: string): string[] =>
  normalized.split(' ').filter((token) => token !== '' && !STOPWORDS.has(token));

const skeletonsOf = (normalized: string): string[] => significantTokens(normalized).map(skeleton);

/** Takes the skeletons of two titles, in whatever order their words stand. */
function titlesAlike(one: readonly string[], other: readonly string[]): boolean {
  const [shorter, longer] = shorterFirst(one, other);
  const shared = shorter.filter((word) => longer.some((each) => skeletonsMatch(word, each))).length;
  if (shared === shorter.length) return shared > 0;
  return shared >= MIN_SHARED_WORDS && shared >= MIN_SHARE_OF_WORDS * shorter.length;
}

function createSets(size: number) {
  const parents = Array.from({ length: size }, (_, index) => index);
  function rootOf(index: number): number {
    let at = index;
    while (parents[at] !== at) {
      parents[at] = parents[parents[at] as number] as number;
      at = parents[at] as number;
    }
    return at;
  }
  const join = (one: number, other: number): void => {
    parents[rootOf(one)] = rootOf(other);
  };
  return { rootOf, join };
}

/**
 * Joins each title that it is given with the earlier ones that are alike. Skeletons that match begin with the same
 * letters, so a title is only held against those with which it shares such a beginning, and each spelling only once.
 */
function createJoiner({ rootOf, join }: ReturnType<typeof createSets>): (normalized: string, index: number) => void {
  const firstWith = new Map<string, number>();
  const byBeginning = new Map<string, { index: number; words: string[] }[]>();
  return (normalized, index) => {
    if (normalized === '') return;
    const twin = firstWith.get(normalized);
    if (twin !== undefined) return join(index, twin);
    firstWith.set(normalized, index);
    const words = skeletonsOf(normalized);
    for (const beginning of new Set(words.map((word) => word.slice(0, MIN_PREFIX_LENGTH)))) {
      const earlier = byBeginning.get(beginning) ?? [];
      for (const other of earlier) {
        if (rootOf(other.index) !== rootOf(index) && titlesAlike(other.words, words)) join(index, other.index);
      }
      earlier.push({ index, words });
      byBeginning.set(beginning, earlier);
    }
  };
}

/** The groups of two or more, in the order given. When A is like B and B like C, all three are one group. */
export async function groupLookAlikes<Item extends { title: string }>(items: readonly Item[]): Promise<Item[][]> {
  const sets = createSets(items.length);
  const [joinTitle, joinHead] = [createJoiner(sets), createJoiner(sets)];
  await forEachInSlices(items.entries(), ([index, { title }]) => {
    joinTitle(normalizeTitle(title), index);
    joinHead(headOf(title), index);
  });
  const groups = new Map<number, Item[]>();
  await forEachInSlices(items.entries(), ([index, item]) => {
    const root = sets.rootOf(index);
    if (!groups.has(root)) groups.set(root, []);
    groups.get(root)?.push(item);
  });
  return [...groups.values()].filter((group) => group.length > 1);
}
