import { parseJson } from '../common/unknownValues';
import { CONTEST_CLASSES, type ContestClass, type ContestVerdict } from '../types/identity/identity';
import { wordsOf } from './names';

/** Sorts a disagreement between the values of one field before anybody is asked to choose. */

export const HEDGE_MARKERS =
  'likely probably possibly perhaps apparently seems appears roughly approximately maybe unclear unknown or either early late mid ish'.split(
    ' ',
  );

const AFTER_NONE = ['indicated', 'specified', 'mentioned', 'given', 'stated', 'known', 'apparent'];
const AFTER_NOT = 'stated specified mentioned described provided given known indicated applicable available'.split(' ');
const AFTER_NO = ['information', 'details', 'detail', 'specific'];
const ALONE = ['n/a', 'na', 'unknown', 'unspecified', 'undisclosed'];

export const NULL_PROSE_MARKERS = [
  'none',
  ...AFTER_NONE.map((word) => `none ${word}`),
  ...ALONE,
  ...AFTER_NOT.map((word) => `not ${word}`),
  'not explicitly stated',
  ...AFTER_NO.map((word) => `no ${word}`),
];

export const STOPWORDS = new Set('and or of the a an to in is was with as for his her their by at on'.split(' '));

const anyOf = (words: string[]): string => `(?:${words.join('|')})`;
const HEDGE = new RegExp(`\\b${anyOf(HEDGE_MARKERS)}\\b`, 'i');
// A plain word boundary would find "na" in "naïve", and the value would be set aside.
const NULL_PROSE = new RegExp(
  `^\\s*${anyOf([
    `none(?:\\s+${anyOf(AFTER_NONE)})?`,
    ...ALONE,
    `not\\s+(?:explicitly\\s+)?${anyOf(AFTER_NOT)}`,
    `no\\s+${anyOf(AFTER_NO)}`,
  ])}(?![\\p{L}\\p{M}\\d_]|['’]\\p{L})`,
  'iu',
);

export const isHedge = (value: string): boolean => HEDGE.test(value);

/** The phrase with which a value begins to say that it has nothing to say. */
export const nullProseMarker = (value: unknown): string | null =>
  typeof value === 'string' ? (NULL_PROSE.exec(value)?.[0] ?? null) : null;

/** Only where it is the whole value: "Unknown to most, she spies" and "Na aldeia todos a temem" say a lot. */
function isNullProse(value: string): boolean {
  const marker = nullProseMarker(value);
  return marker !== null && !/[\p{L}\p{N}]/u.test(value.slice(marker.length));
}

/** The list that a value holds, if it is one of texts only. */
export function parseJsonArray(value: unknown): string[] | null {
  const list = typeof value === 'string' && value.trimStart().startsWith('[') ? parseJson(value) : null;
  return Array.isArray(list) && list.every((element) => typeof element === 'string') ? list : null;
}

/** The elements of any list, each as its JSON text: the sub-locations of a place are records. */
export function listElements(value: string): string[] | null {
  const list = value.trimStart().startsWith('[') ? parseJson(value) : null;
  return Array.isArray(list) ? list.map((element) => JSON.stringify(element)) : null;
}

export const listOfElements = (elements: Iterable<string>): string => `[${[...elements].join(',')}]`;

const isJsonObject = (value: unknown): boolean =>
  typeof value === 'string' && value.trim().startsWith('{') && parseJson(value.trim()) !== undefined;

export const emptyClassCounts = () =>
  Object.fromEntries(CONTEST_CLASSES.map((klass) => [klass, 0])) as Record<ContestClass, number>;

const wordSet = (value: string): Set<string> => new Set(wordsOf(value).filter((word) => !STOPWORDS.has(word)));

function quote(value: string): string {
  const line = value.trim().replace(/\s+/g, ' ');
  return `“${line.length > 60 ? `${line.slice(0, 57)}…` : line}”`;
}

const open = (klass: ContestClass, why: string): ContestVerdict => ({ klass, resolvedIndex: null, dropped: [], why });

function withoutNullProse(values: string[]): ContestVerdict {
  const dropped = values.filter(isNullProse);
  const live = values.filter((value) => !isNullProse(value));
  const setAside = dropped.map(quote).join(', ');
  const [only] = live;
  if (only === undefined) return open('null-in-prose', 'Neither record says anything here. There is nothing to keep.');
  if (live.length === 1) {
    const why = `Only one record says anything here. Keeping ${quote(only)} and setting aside ${setAside}, which assert nothing.`;
    return { klass: 'null-in-prose', resolvedIndex: values.indexOf(only), dropped, why };
  }
  const verdict = classifyContest(live);
  const keptValue = live[verdict.resolvedIndex ?? -1];
  const tail = dropped.length === 1 ? 'asserts nothing and is set aside.)' : 'assert nothing and are set aside.)';
  return {
    klass: verdict.klass,
    resolvedIndex: keptValue === undefined ? null : values.indexOf(keptValue),
    dropped: [...verdict.dropped, ...dropped],
    why: `${verdict.why} (${setAside} ${tail}`,
  };
}

function subsumption(values: string[]): ContestVerdict | null {
  // The hedges and stopwords are English, so a value wholly in another script is left to the author.
  if (values.some((value) => /\p{L}/u.test(value) && !/[a-z]/i.test(value))) return null;
  const sets = values.map(wordSet);
  const largestSet = sets.reduce((largest, set) => (set.size > largest.size ? set : largest));
  if (!sets.every((set) => [...set].every((word) => largestSet.has(word)))) return null;
  const resolvedIndex = sets.indexOf(largestSet);
  const dropped = values.filter((_, at) => at !== resolvedIndex);
  const why = `Both records say the same thing; one says more of it. Keeping ${quote(values[resolvedIndex] ?? '')}, which contains ${dropped.map(quote).join(' and ')}.`;
  return { klass: 'subsumption', resolvedIndex, dropped, why };
}

export function classifyContest(columnValues: readonly (string | null | undefined)[]): ContestVerdict {
  const values = columnValues.map((value) => value ?? '');
  if (values.length < 2) return open('genuine', 'Only one record says anything here — there is nothing to settle.');
  if (values.every(parseJsonArray)) {
    return open(
      'array',
      'Both records hold a list. Lists are combined, so nothing is lost and there is nothing to choose.',
    );
  }
  if (values.some(isJsonObject)) {
    return open(
      'json-in-text',
      'One of these values is stored in the wrong shape — structured data in a prose field. Worth reporting; it is not a disagreement about the character.',
    );
  }
  if (values.some(isNullProse)) return withoutNullProse(values);
  // Before subsumption: a guess must not win for being the longer text.
  const hedged = values.find(isHedge);
  if (hedged !== undefined) {
    return open(
      'hedged',
      `One record is unsure — it says ${quote(hedged)}. That is the extractor hedging, not the story changing, so the choice is yours.`,
    );
  }
  return (
    subsumption(values) ??
    open('genuine', 'These are two different claims, not two spellings of one. Only you can settle it.')
  );
}
