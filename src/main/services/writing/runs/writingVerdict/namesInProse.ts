/*
 * Finds names in prose by whole-word search and by capital letters. One part counts replaced names
 * that were used against the naming rules, marking each stretch of text once it is counted; the
 * other tallies capitalised words that belong to no known name.
 */
import { inNameOrder } from '../../../../../shared/common/collator';
import { escapeRegExp } from '../../../../../shared/common/escapeRegExp';
import { groupBy } from '../../../../../shared/common/groupBy';
import type { NamingRule } from '../../../../../shared/types/writing/brief';
import type { AliasViolation, UnknownNameCandidates } from '../../../../../shared/types/writing/writingRun';

/**
 * Before the start and after the end of a text there is no character, and the default lets that
 * pass as a boundary. The apostrophe belongs to the word, so "Ann" isn't found in "Ann's".
 */
const isWordChar = (character = ''): boolean => /[\p{L}\p{M}\p{N}_']/u.test(character);

/** Whatever the letters' case. The ends are exclusive. */
function wholeWordSpans(hay: string, needle: string): [start: number, end: number][] {
  // Names are matched literally, even with a full stop or brackets in them. An empty pattern would
  // match at every position, so a blank name finds nothing.
  const literal = escapeRegExp(needle.trim());
  if (!literal) return [];
  return [...hay.matchAll(new RegExp(literal, 'gi'))]
    .map(({ 0: found, index }): [number, number] => [index, index + found.length])
    .filter(([start, end]) => !isWordChar(hay[start - 1]) && !isWordChar(hay[end]));
}

export const countWholeWord = (hay: string, needle: string): number => wholeWordSpans(hay, needle).length;

/** A replaced name that stands inside the right one doesn't count, and inside a longer replaced one only for that. */
export function aliasViolations(prose: string, rules: readonly NamingRule[]): AliasViolation[] {
  // One mark for each position in the prose, 1 where a name has been counted; strike reads and
  // sets it, so the order of its calls decides the result.
  const takenPlaces = new Uint8Array(prose.length);
  function strike(name: string): number {
    const spans = wholeWordSpans(prose, name).filter((span) => !takenPlaces.subarray(...span).includes(1));
    for (const span of spans) takenPlaces.fill(1, ...span);
    return spans.length;
  }
  // Right names go first and their hits are dropped. With "Anna Bell" right and "Anna" replaced,
  // "Anna Bell met Anna" gives one hit: the first "Anna" is already taken.
  for (const { canonical } of rules) strike(canonical);
  // Longest first, before anything is struck, so that a short name can't take a place inside a
  // longer one. The last sort only orders the result.
  return rules
    .flatMap(({ canonical, alsoCalled }) => alsoCalled.map((alias) => ({ canonical, alias })))
    .sort((one, other) => other.alias.length - one.alias.length)
    .map((pair) => ({ ...pair, hits: strike(pair.alias) }))
    .filter(({ hits }) => hits > 0)
    .sort((one, other) => other.hits - one.hits || inNameOrder(one.alias, other.alias));
}

const NEVER_A_NAME = new Set(
  [
    'I Mr Mrs Ms Miss Dr Sir Madam Madame Monsieur Lord Lady',
    'Monday Tuesday Wednesday Thursday Friday Saturday Sunday',
    'January February March April May June July August September October November December',
  ].flatMap((words) => words.split(' ')),
);
const BETWEEN_NAMES = /[^\p{L}\p{M}'-]+/gu;
const CAPITALISED = /\p{Lu}[\p{L}\p{M}'-]+/gu;
/**
 * The lookbehind leaves the closing mark with its sentence. A line break ends one even without a
 * mark.
 */
const BETWEEN_SENTENCES = /(?<=[.!?…])\s+|\n+/;

/** The first word of a sentence has its capital anyway. */
function capitalisedIn(sentence: string): string[] {
  // Stripped of quotation marks and the like, or an opening “Mara would differ from the Mara that
  // the pattern finds.
  const first = /\S+/.exec(sentence)?.[0].replace(BETWEEN_NAMES, '');
  return (sentence.match(CAPITALISED) ?? []).filter((word) => word !== first);
}

/** Words that look like names and are no part of a known one: a list to look at, never a count of faults. */
export function unknownProperNouns(prose: string, names: readonly string[], cap = 20): UnknownNameCandidates {
  // Names are known word by word and in any case: "Anna Bell" clears both "Anna" and "Bell"
  // standing alone.
  const knownWords = new Set(names.flatMap((name) => name.split(BETWEEN_NAMES)).map((word) => word.toLowerCase()));
  const words = prose
    .split(BETWEEN_SENTENCES)
    .flatMap(capitalisedIn)
    .filter((word) => !NEVER_A_NAME.has(word) && !knownWords.has(word.toLowerCase()));
  const tallies = [...groupBy(words, (word) => word)]
    .map(([word, { length: hits }]) => ({ word, hits }))
    .sort((one, other) => other.hits - one.hits || inNameOrder(one.word, other.word));
  // The cap shortens only the list: 25 different words under a cap of 20 give 20 candidates and
  // distinct 25.
  return { candidates: tallies.slice(0, cap), distinct: tallies.length, cap };
}
