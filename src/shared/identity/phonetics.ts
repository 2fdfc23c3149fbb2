import type { PhoneticSettings, PhoneticTokenDiff } from '../types/identity/identity';
import { tokens, wordsOf } from './names';

export const PHONETIC_STANDARD: PhoneticSettings = { maxEdits: 2, minPrefix: 2, minTokenLen: 4 };
export const PHONETIC_WIDE: PhoneticSettings = { maxEdits: 2, minPrefix: 0, minTokenLen: 4 };

export const phoneticSettings = (reach?: string | null): PhoneticSettings =>
  reach === 'wide' ? PHONETIC_WIDE : PHONETIC_STANDARD;

function sharedPrefix(a: string, b: string): number {
  let length = 0;
  while (length < a.length && a[length] === b[length]) length += 1;
  return length;
}

/** Whether so many insertions, deletions and substitutions turn `a` from `i` on into `b` from `j` on. */
function isWithinEdits(a: string, b: string, edits: number, i = 0, j = 0): boolean {
  if (Math.abs(a.length - i - (b.length - j)) > edits) return false;
  while (i < a.length && j < b.length && a.charCodeAt(i) === b.charCodeAt(j)) {
    i += 1;
    j += 1;
  }
  if (i === a.length || j === b.length) return true;
  return (
    edits > 0 &&
    (isWithinEdits(a, b, edits - 1, i + 1, j + 1) ||
      isWithinEdits(a, b, edits - 1, i + 1, j) ||
      isWithinEdits(a, b, edits - 1, i, j + 1))
  );
}

/** How a text shortens what it calls people by. */
const SHORT_TITLES = new Map([
  ['monsieur', 'm'],
  ['madame', 'mme'],
  ['mademoiselle', 'mlle'],
  ['mister', 'mr'],
  ['doctor', 'dr'],
  ['docteur', 'dr'],
]);
/** What a Russian or Ukrainian name ends with in one case or another. */
const CASE_ENDING = /^[аеиіїєоуыэюяйьмгх]{0,3}$/;
export const LEAST_STEM = 3;

export const shortTitle = (word: string): string => SHORT_TITLES.get(word) ?? word;

/** Whether these are one word in two cases: "Ивановна" and "Ивановне". */
export function isDeclined(a: string, b: string): boolean {
  const stem = sharedPrefix(a, b);
  return stem >= LEAST_STEM && CASE_ENDING.test(a.slice(stem)) && CASE_ENDING.test(b.slice(stem));
}

/** Whether these are one word: "madame" and "mme", "Ивановна" and "Ивановне". */
const isSameWord = (a: string, b = ''): boolean => shortTitle(a) === shortTitle(b) || isDeclined(a, b);

export function phoneticTokenDiff(
  a: readonly string[],
  b: readonly string[],
  { maxEdits, minPrefix, minTokenLen }: PhoneticSettings,
): PhoneticTokenDiff | null {
  if (a.length !== b.length) return null;
  const at = a.findIndex((token, place) => token !== b[place]);
  const [from, to] = [a[at], b[at]];
  if (from === undefined || to === undefined) return null;
  if (a.every((token, place) => isSameWord(token, b[place]))) return { from, to };
  if (a.some((token, place) => place > at && token !== b[place])) return null;
  const isClose =
    Math.max(from.length, to.length) >= minTokenLen &&
    sharedPrefix(from, to) >= minPrefix &&
    isWithinEdits(from, to, maxEdits);
  return isClose ? { from, to } : null;
}

/** The first words in which two names differ, when they are one name in another case, or one of them is misspelt. */
export const phoneticDiff = (a: string, b: string, settings = PHONETIC_STANDARD): PhoneticTokenDiff | null =>
  phoneticTokenDiff(tokens(a), tokens(b), settings);

/** The first words in which two names differ that read alike: "rené" and "rene". */
function accentDiff(a: string, b: string): PhoneticTokenDiff | null {
  const [words, otherWords] = [wordsOf(a), wordsOf(b)];
  const at = words.findIndex((word, place) => word !== otherWords[place]);
  const [from, to] = [words[at], otherWords[at]];
  return from && to && tokens(a).join() === tokens(b).join() ? { from, to } : null;
}

/** A word as the name has it, with its accents. */
const wordIn = (name: string, token: string): string => wordsOf(name)[tokens(name).indexOf(token)] ?? token;

/** The spellings that hold a group together, each pair of them once. */
export function phoneticPairsIn(members: readonly string[], settings = PHONETIC_STANDARD): PhoneticTokenDiff[] {
  const names = members.map((name) => ({ name, tokens: tokens(name) }));
  const pairs = new Map<string, PhoneticTokenDiff>();
  for (const [at, member] of names.entries()) {
    for (const otherMember of names.slice(at + 1)) {
      const tokenDiff = phoneticTokenDiff(member.tokens, otherMember.tokens, settings);
      const diff = tokenDiff
        ? { from: wordIn(member.name, tokenDiff.from), to: wordIn(otherMember.name, tokenDiff.to) }
        : accentDiff(member.name, otherMember.name);
      if (!diff) continue;
      const key = [diff.from, diff.to].sort().join(' ');
      if (!pairs.has(key)) pairs.set(key, diff);
    }
  }
  return [...pairs.values()];
}
