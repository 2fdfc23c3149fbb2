import { codePointAt, type IndexedText, sliceByCodepoint } from '../../../../shared/common/codePoints';
import type { Steps } from '../../../../shared/common/steps';
import { originOf, type RewrittenText } from '../../../../shared/facts/quotes/rewrittenText';
import { indexSkeleton, joinedWords } from '../../../../shared/facts/quotes/wordSkeleton';
import { withoutChapterNumbers } from '../../../../shared/sections/numberedHeading';
import { hashWords } from '../../../db/passageWords';
import { readPassageBorders } from '../../../db/queries/ingestion/ingestionChunks';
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

/** The blanks of a skeleton that have some sought words beside them, by those words. */
function* findBlanks(skeleton: string, sought: readonly string[], wordsBeside: (blank: number) => string) {
  const found = new Map(sought.map((words) => [words, [] as number[]]));
  for (let blank = 0; blank >= 0; blank = skeleton.indexOf(' ', blank + 1)) {
    found.get(wordsBeside(blank))?.push(blank);
    yield;
  }
  return found;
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

function* listEarlier() {
  const earlier = [];
  for (const { opening, ending, ...passage } of yield* readPassageBorders(BORDER_CHARACTERS)) {
    const firstWords = wordsOf(opening).slice(0, BORDER_LENGTH);
    earlier.push({ ...passage, firstWords, lastWords: wordsOf(ending).slice(-BORDER_LENGTH) });
    yield;
  }
  return earlier;
}

/** Some may overlap, since earlier texts were cut in different places. */
export function* findUnchanged(content: IndexedText): Steps<Stretch[]> {
  const earlier = yield* listEarlier();
  if (earlier.length === 0) return [];
  const numberless = withoutChapterNumbers(content.text);
  yield;
  const skeleton = indexSkeleton(numberless);
  const read = { content, numberless, skeleton };
  yield;
  const wordsBehind = (blank: number): string => skeleton.text.slice(blank + 1, blank + 1 + BORDER_LENGTH);
  const firstWordsOfAll = earlier.map((one) => one.firstWords);
  const openings = yield* findBlanks(skeleton.text, firstWordsOfAll, wordsBehind);
  const wordsBefore = (blank: number): string => skeleton.text.slice(Math.max(0, blank - BORDER_LENGTH), blank);
  const lastWordsOfAll = earlier.map((one) => one.lastWords);
  const endings = yield* findBlanks(skeleton.text, lastWordsOfAll, wordsBefore);

  /** Most drafts have the same passages, and each place is looked at once. */
  const hashes = new Map<string, string>();
  function hashAt(start: number, end: number, repeated: number): string {
    const place = `${start} ${end} ${repeated}`;
    const from = startOfRepeated(content, start, repeated);
    const hash = hashes.get(place) ?? hashWords(sliceByCodepoint(content, from, end), start - from);
    hashes.set(place, hash);
    return hash;
  }

  const unchanged: Stretch[] = [];
  for (const { firstWords, lastWords, repeated, wordsHash } of earlier) {
    const [ending, another] = endings.get(lastWords) ?? [];
    // A table of contents has the chapters' titles too.
    const opening = openings.get(firstWords)?.findLast((blank) => blank < (ending ?? 0));
    if (ending === undefined || another !== undefined || opening === undefined) continue;
    const ends = cutsAt(read, ending);
    const spans = cutsAt(read, opening).flatMap((start) => ends.map((end) => ({ start, end })));
    const same = spans.find(({ start, end }) => hashAt(start, end, repeated) === wordsHash);
    if (same) unchanged.push({ ...same, repeated });
    yield;
  }
  return unchanged;
}
