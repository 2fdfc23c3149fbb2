import type { Steps } from '../../../../shared/common/steps';
import { getDocument } from '../../../db/queries/facts/documents';
import { LEAST_CHARACTERS, SENTENCE_END } from './sharedSentences';

/**
 * The names that a draft has changed wherever they stood. Only sentences that are equal otherwise can tell, and where two
 * names have become one, or one has become two, nobody could say who is meant.
 */

/** What a draft calls somebody by what the other calls them. */
export type ChangedNames = ReadonlyMap<string, string>;

const WORD = /[\p{L}\p{N}]+/gu;
/** A capitalised word behind another one, where no sentence begins. Behind a quotation mark one may. */
const NAME_WITHIN = /(?<=[\p{L}\p{N}],?\s)\p{Lu}[\p{L}\p{N}]*/gu;
/** Of the sentences that tell of a name, so many have to agree. */
const AGREEING = 0.9;
/** An author may have overlooked the old name in some places. */
const OVERLOOKED = 0.05;

const wordsOf = (text: string): string[] => text.match(WORD) ?? [];

/** A text with its names as another draft has them. */
export const underNames = (names: ChangedNames, text: string): string =>
  names.size === 0 ? text : text.replace(WORD, (word) => names.get(word) ?? word);

/** How often a text has each word, and how often as a name within a sentence: "Will" may also begin a question. */
interface WordCounts {
  all: ReadonlyMap<string, number>;
  asName: ReadonlyMap<string, number>;
}

/** The names that are next to unknown to the other text. */
function namesOnlyIn(text: WordCounts, other: WordCounts): Set<string> {
  const isGone = (kind: keyof WordCounts, word: string): boolean =>
    (other[kind].get(word) ?? 0) <= (text[kind].get(word) ?? 0) * OVERLOOKED;
  function isName(word: string): boolean {
    const lower = word.toLowerCase();
    if (word === lower) return false;
    const isAlsoWord = text.all.has(lower) || other.all.has(lower);
    return isAlsoWord ? (text.asName.get(word) ?? 0) > 1 && isGone('asName', word) : isGone('all', word);
  }
  return new Set([...text.all.keys()].filter(isName));
}

function* countWords(sentences: readonly string[]): Steps<WordCounts> {
  const [all, asName] = [new Map<string, number>(), new Map<string, number>()];
  const count = (counts: Map<string, number>, word: string) => counts.set(word, (counts.get(word) ?? 0) + 1);
  for (const sentence of sentences) {
    for (const word of wordsOf(sentence)) count(all, word);
    for (const [name] of sentence.matchAll(NAME_WITHIN)) count(asName, name);
    yield;
  }
  return { all, asName };
}

/** The names of each sentence that has some, by all that it says beside them. */
function* namesBySentence(sentences: readonly string[], names: ReadonlySet<string>): Steps<Map<string, string[]>> {
  const found = new Map<string, string[]>();
  for (const sentence of sentences) {
    const words = wordsOf(sentence);
    const named = words.filter((word) => names.has(word));
    const rest = words.map((word) => (names.has(word) ? '' : word.toLowerCase())).join(' ');
    if (named.length > 0 && rest.length >= LEAST_CHARACTERS) found.set(rest, named);
    yield;
  }
  return found;
}

function* findChangedNames(textBefore: string, textNow: string): Steps<ChangedNames> {
  const [before, now] = [textBefore.split(SENTENCE_END), textNow.split(SENTENCE_END)];
  yield;
  const [had, has] = [yield* countWords(before), yield* countWords(now)];
  const [gone, come] = [namesOnlyIn(had, has), namesOnlyIn(has, had)];
  if (gone.size === 0 || come.size === 0) return new Map();
  const earlier = yield* namesBySentence(before, gone);
  const told = new Map<string, number>();
  const count = (key: string): unknown => told.set(key, (told.get(key) ?? 0) + 1);
  for (const [rest, names] of yield* namesBySentence(now, come)) {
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
export function* compareNames(documentId: string, otherId: string): Steps<ChangedNames> {
  const ids = `${documentId} ${otherId}`;
  const known = compared.get(ids);
  if (known) return known;
  const [text = '', other = ''] = [documentId, otherId].map((id) => getDocument(id)?.content);
  const changed = yield* findChangedNames(text, other);
  compared.set(ids, changed);
  return changed;
}
