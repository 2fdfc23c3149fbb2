import { getDocument } from '../../../db/queries/facts/documents';
import { LEAST_CHARACTERS, SENTENCE_END } from './sharedSentences';

/**
 * The names that a draft has changed wherever they stood. Only sentences that are equal otherwise can tell, and where two
 * names have become one, or one has become two, nobody could say who is meant.
 */

/** What a draft calls somebody by what the other calls them. */
export type ChangedNames = ReadonlyMap<string, string>;

const WORD = /[\p{L}\p{N}]+/gu;
/** Of the sentences that tell of a name, so many have to agree. */
const AGREEING = 0.9;
/** An author may have overlooked the old name in some places. */
const OVERLOOKED = 0.05;

const wordsOf = (text: string): string[] => text.match(WORD) ?? [];

/** A text with its names as another draft has them. */
export const underNames = (names: ChangedNames, text: string): string =>
  names.size === 0 ? text : text.replace(WORD, (word) => names.get(word) ?? word);

/** Capitalised wherever they stand, and next to unknown to the other text. */
function namesOnlyIn(words: ReadonlyMap<string, number>, others: ReadonlyMap<string, number>): Set<string> {
  const isOwn = ([word, times]: [string, number]): boolean => {
    const lower = word.toLowerCase();
    return word !== lower && !words.has(lower) && !others.has(lower) && (others.get(word) ?? 0) <= times * OVERLOOKED;
  };
  return new Set([...words].filter(isOwn).map(([word]) => word));
}

function countWords(text: string): Map<string, number> {
  const times = new Map<string, number>();
  for (const word of wordsOf(text)) times.set(word, (times.get(word) ?? 0) + 1);
  return times;
}

/** The names of each sentence that has some, by all that it says beside them. */
function namesBySentence(text: string, names: ReadonlySet<string>): Map<string, string[]> {
  const sentences = text.split(SENTENCE_END).flatMap((sentence): [string, string[]][] => {
    const words = wordsOf(sentence);
    const named = words.filter((word) => names.has(word));
    const rest = words.map((word) => (names.has(word) ? '' : word.toLowerCase())).join(' ');
    return named.length > 0 && rest.length >= LEAST_CHARACTERS ? [[rest, named]] : [];
  });
  return new Map(sentences);
}

function findChangedNames(before: string, now: string): ChangedNames {
  const [had, has] = [countWords(before), countWords(now)];
  const [gone, come] = [namesOnlyIn(had, has), namesOnlyIn(has, had)];
  if (gone.size === 0 || come.size === 0) return new Map();
  const earlier = namesBySentence(before, gone);
  const told = new Map<string, number>();
  const count = (key: string): unknown => told.set(key, (told.get(key) ?? 0) + 1);
  for (const [rest, names] of namesBySentence(now, come)) {
    earlier.get(rest)?.forEach((name, at) => {
      const next = names[at] ?? '';
      for (const key of [`${name} ${next}`, `${name} `, ` ${next}`]) count(key);
    });
  }
  const changed = new Map<string, string>();
  for (const [pair, times] of told) {
    const [name = '', next = ''] = pair.split(' ');
    const isSure = [`${name} `, ` ${next}`].every((key) => times >= (told.get(key) ?? 0) * AGREEING);
    if (name && next && isSure) changed.set(name, next);
  }
  return changed;
}

/** No text changes, so each two are compared once. */
const compared = new Map<string, ChangedNames>();

/** From the names of one stored text to those of another. */
export function changedNamesBetween(documentId: string, otherId: string): ChangedNames {
  const ids = `${documentId} ${otherId}`;
  const [text = '', other = ''] = compared.has(ids) ? [] : [documentId, otherId].map((id) => getDocument(id)?.content);
  const changed = compared.get(ids) ?? findChangedNames(text, other);
  compared.set(ids, changed);
  return changed;
}
