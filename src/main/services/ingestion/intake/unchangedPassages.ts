import { codePointAt, type IndexedText, sliceByCodepoint } from '../../../../shared/common/codePoints';
import type { Steps } from '../../../../shared/common/steps';
import { originOf, type RewrittenText } from '../../../../shared/facts/quotes/rewrittenText';
import { indexSkeleton, joinedWords } from '../../../../shared/facts/quotes/wordSkeleton';
import { withoutChapterNumbers } from '../../../../shared/sections/chapterNumbers';
import { hashWords } from '../../../db/passageWords';
import {
  type listStoredPassages,
  type PassageBorders,
  readPassageBorders,
} from '../../../db/queries/ingestion/ingestionChunks';
import { type Stretch, startOfRepeated } from './chunker';

/**
 * Which passages of earlier texts a new one has word for word, however it sets them. Where one may begin and end is told by
 * its first and last words, and its hash tells whether all between them is the same.
 */

/** So many characters of its words tell one place of a text from all others. */
const BORDER_LENGTH = 100;
/** A table has more marks than words. */
const BORDER_CHARACTERS = 3 * BORDER_LENGTH;

const wordsOf = (text: string): string => joinedWords(withoutChapterNumbers(text));

/** Tells most words apart by four letters: a novel has 150,000 places to look at, and cutting words out takes long. */
function hashLetters(text: string, at: number, step: 1 | -1): number {
  const letter = (place: number): number => text.charCodeAt(at + place * step);
  return (((letter(0) * 31 + letter(1)) * 31 + letter(2)) * 31 + letter(3)) % 0xffff;
}

const BLANKS_AT_ONCE = 1000;

/** The blanks of a skeleton that have some sought words behind or before them, by those words. */
function* findBlanks(skeleton: string, sought: readonly string[], side: 'behind' | 'before') {
  const step = side === 'behind' ? 1 : -1;
  const wordsBeside = (blank: number): string =>
    side === 'behind'
      ? skeleton.slice(blank + 1, blank + 1 + BORDER_LENGTH)
      : skeleton.slice(Math.max(0, blank - BORDER_LENGTH), blank);
  const soughtHashes = new Set(
    sought.map((words) => hashLetters(words, side === 'behind' ? 0 : words.length - 1, step)),
  );
  const blanksByWords = new Map(sought.map((words) => [words, [] as number[]]));
  let count = 0;
  for (let blank = 0; blank >= 0; blank = skeleton.indexOf(' ', blank + 1)) {
    if (soughtHashes.has(hashLetters(skeleton, blank + step, step))) blanksByWords.get(wordsBeside(blank))?.push(blank);
    count += 1;
    if (count % BLANKS_AT_ONCE === 0) yield;
  }
  return blanksByWords;
}

interface ReadText {
  content: IndexedText;
  /** With blanks in the place of chapter numbers. */
  numberless: string;
  skeleton: RewrittenText;
}

/**
 * Where the text can be cut at a blank of its skeleton, the likeliest place first: between two words may stand a dash, which
 * belongs to either side. A chapter's number stays above its title.
 */
function cutsAt({ content, numberless, skeleton }: ReadText, blank: number): number[] {
  const [from, to] = [originOf(skeleton, blank), originOf(skeleton, blank + 1)];
  if (from <= 0) return [0];
  if (to >= numberless.length) return [content.length];
  const blanks = [...numberless.slice(from, to).matchAll(/\s+/g)];
  const [inLine, atLineEnd] = [false, true].map((isEnd) => blanks.filter(([one]) => one.includes('\n') === isEnd));
  return [...(atLineEnd ?? []), ...(inLine ?? [])].map(({ index }) => {
    const place = from + index;
    return codePointAt(content, place + content.text.slice(place).search(/\S/));
  });
}

interface EarlierPassage extends Pick<PassageBorders, 'wordsHash' | 'repeated'> {
  firstWords: string;
  lastWords: string;
}

/** By the hash of their words. No passage changes, so each is looked at once. */
const passagesByHash = new Map<string, EarlierPassage>();

/** Reads by which words a passage begins and ends. */
function readPassage(row: number): EarlierPassage | undefined {
  const borders = readPassageBorders(row, BORDER_CHARACTERS);
  if (!borders) return undefined;
  const { opening, ending, ...passage } = borders;
  const firstWords = wordsOf(opening).slice(0, BORDER_LENGTH);
  return { ...passage, firstWords, lastWords: wordsOf(ending).slice(-BORDER_LENGTH) };
}

function* listEarlierPassages(passageRows: ReturnType<typeof listStoredPassages>): Steps<EarlierPassage[]> {
  const passages: EarlierPassage[] = [];
  for (const { wordsHash, row } of passageRows) {
    const passage = passagesByHash.get(wordsHash) ?? readPassage(row);
    if (!passage) continue;
    passagesByHash.set(wordsHash, passage);
    passages.push(passage);
    yield;
  }
  return passages;
}

/** The hash of the words between two places. As many characters as `repeated` repeat the end of the passage before, and don't count. */
export type HashWordsAt = (start: number, end: number, repeated: number) => string;

/** Most drafts have the same passages, and the text is then cut at the same places: each is hashed once. */
export function createPassageHasher(content: IndexedText): HashWordsAt {
  const hashes = new Map<string, string>();
  return (start, end, repeated) => {
    const place = `${start} ${end} ${repeated}`;
    const hash = hashes.get(place) ?? hashWords(sliceByCodepoint(content, start, end), repeated);
    hashes.set(place, hash);
    return hash;
  };
}

/**
 * Each place where a passage may begin, with the one where it may end. A table of contents has the chapters' titles too, and a
 * serial may close each chapter with the same words.
 */
function pairBorders(openings: readonly number[] = [], endings: readonly number[] = []): [number, number][] {
  return openings.flatMap((opening, at) => {
    const ending = endings.find((blank) => blank > opening);
    return ending === undefined || (openings[at + 1] ?? ending) < ending ? [] : [[opening, ending]];
  });
}

/** Finds where a text has passages of earlier ones word for word. Some may overlap: each text was cut in its own places. */
export function* findUnchanged(
  content: IndexedText,
  passageRows: ReturnType<typeof listStoredPassages>,
  hashWordsAt: HashWordsAt,
): Steps<Stretch[]> {
  const passages = yield* listEarlierPassages(passageRows);
  if (passages.length === 0) return [];
  const numberless = withoutChapterNumbers(content.text);
  yield;
  const skeleton = indexSkeleton(numberless);
  const text = { content, numberless, skeleton };
  yield;
  const firstWordsOfAll = passages.map((one) => one.firstWords);
  const openings = yield* findBlanks(skeleton.text, firstWordsOfAll, 'behind');
  const lastWordsOfAll = passages.map((one) => one.lastWords);
  const endings = yield* findBlanks(skeleton.text, lastWordsOfAll, 'before');

  function hashFrom(ownStart: number, end: number, repeated: number): string {
    const start = startOfRepeated(content, ownStart, repeated);
    return hashWordsAt(start, end, ownStart - start);
  }

  const unchanged: Stretch[] = [];
  for (const { firstWords, lastWords, repeated, wordsHash } of passages) {
    for (const [opening, ending] of pairBorders(openings.get(firstWords), endings.get(lastWords))) {
      const ends = cutsAt(text, ending);
      const spans = cutsAt(text, opening).flatMap((start) => ends.map((end) => ({ start, end })));
      const span = spans.find(({ start, end }) => hashFrom(start, end, repeated) === wordsHash);
      yield;
      if (!span) continue;
      unchanged.push({ ...span, repeated });
      break;
    }
  }
  return unchanged;
}
