import { countLeading } from '../../../../shared/common/binarySearch';
import { codePointAt, type IndexedText, indexCodePoints, stringPositionOf } from '../../../../shared/common/codePoints';
import type { Steps } from '../../../../shared/common/steps';
import type { Span } from '../../../../shared/common/textLines';
import { FULL_CHUNK_CHARS } from '../../../../shared/ingestion/chunkSize';
import {
  type LabelledChunk,
  listStoredPassages,
  type WordedChunk,
  withKnownLabels,
  withWords,
} from '../../../db/queries/ingestion/ingestionChunks';
import { finishInSlices, letOthersWork } from '../../tasks/inSlices';
import { chunkDocument, type Stretch } from './chunker';
import { createPassageHasher, findUnchanged } from './unchangedPassages';

/**
 * A passage is paid for once, as long as it keeps its words. Cut by length alone, a paragraph that is put in would give all
 * passages after it other words, and so would other quotation marks. So what a text has in common with earlier ones is cut
 * as it was there.
 */

/** Less than this is no passage of its own: it would stay one in all drafts to come. */
const LEAST_LENGTH = FULL_CHUNK_CHARS / 4;

const lengthOf = ({ start, end }: Span): number => end - start;

interface Choice {
  length: number;
  passage?: Stretch;
  previous?: Choice;
}

/** Of passages that overlap, those that together are the longest. */
function chooseApart(spans: readonly Stretch[]): Stretch[] {
  const sorted = spans.toSorted((one, other) => one.end - other.end);
  /** The best of the first so many. */
  const choices: Choice[] = [{ length: 0 }];
  for (const [at, passage] of sorted.entries()) {
    const without = choices[at] as Choice;
    const previous = choices[countLeading(at, (index) => (sorted[index] as Span).end <= passage.start)] as Choice;
    const length = previous.length + lengthOf(passage);
    choices.push(length > without.length ? { length, passage, previous } : without);
  }
  const chosen: Stretch[] = [];
  for (let choice = choices.at(-1); choice?.passage; choice = choice.previous) chosen.unshift(choice.passage);
  return chosen;
}

/**
 * Leaves out passages that have room for the new text beside them, so that both are read together: two crumbs would stay two
 * in all drafts to come.
 */
const withoutThoseThatFit = (passages: readonly Stretch[], { length }: IndexedText): Stretch[] =>
  passages.filter((passage, at) => {
    const gaps = [passage.start - (passages[at - 1]?.end ?? 0), (passages[at + 1]?.start ?? length) - passage.end];
    return gaps.every((gap) => gap === 0 || gap + lengthOf(passage) > FULL_CHUNK_CHARS);
  });

/**
 * Where new text is to be cut in two, so that it doesn't become a full passage and a crumb: between two paragraphs near its
 * middle. Any other text is not cut here, and its start is answered.
 */
function findEvenCut(content: IndexedText, { start, end }: Span): number {
  const remainder = (end - start) % FULL_CHUNK_CHARS;
  if (end - start < FULL_CHUNK_CHARS || remainder > LEAST_LENGTH) return start;
  const middle = stringPositionOf(content, end - (FULL_CHUNK_CHARS + remainder) / 2);
  const paragraph = codePointAt(content, content.text.indexOf('\n\n', middle) + 2);
  return paragraph > start && paragraph < end ? paragraph : start;
}

/** The whole text: the passages that it has from earlier ones, and what is new between them. Some stretches are empty. */
function* stretchesOf(content: IndexedText, passages: readonly Stretch[]): Iterable<Stretch> {
  let position = 0;
  for (const passage of passages) {
    const evenCut = findEvenCut(content, { start: position, end: passage.start });
    yield { start: position, end: evenCut };
    yield { start: evenCut, end: passage.start };
    yield passage;
    position = passage.end;
  }
  yield { start: position, end: content.length };
}

/** Cuts a text into passages: where it has the words of earlier ones as these were cut, and elsewhere by length. */
function* cutAsBefore(text: string, passageRows: ReturnType<typeof listStoredPassages>): Steps<WordedChunk[]> {
  const content = indexCodePoints(text);
  const hashWordsAt = createPassageHasher(content);
  const passages = withoutThoseThatFit(chooseApart(yield* findUnchanged(content, passageRows, hashWordsAt)), content);
  yield;
  const chunks = chunkDocument(text, { stretches: [...stretchesOf(content, passages)].filter(lengthOf) });
  yield;
  return yield* withWords(chunks, ({ charStart, charEnd }, repeated) => hashWordsAt(charStart, charEnd, repeated));
}

/** Of the last text: whoever reads one has seen its price before, and the run that begins then cuts it once more. */
let lastCut: { text: string; earlierWords: string; passages: WordedChunk[] } | undefined;

async function cut(text: string): Promise<WordedChunk[]> {
  const passageRows = listStoredPassages();
  const earlierWords = passageRows.map(({ wordsHash }) => wordsHash).join();
  if (lastCut?.text === text && lastCut.earlierWords === earlierWords) return lastCut.passages;
  const passages = await finishInSlices(cutAsBefore(text, passageRows));
  lastCut = { text, earlierWords, passages };
  return passages;
}

/** A text's passages, with what a model said of equal ones in earlier texts. It waits, so the caller pins it to its series. */
export async function cutLikeEarlierTexts(text: string): Promise<LabelledChunk[]> {
  const passages = await cut(text);
  await letOthersWork();
  return withKnownLabels(passages);
}
