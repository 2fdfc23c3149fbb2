import type { Steps } from '../../../../shared/common/steps';
import { joinedWords } from '../../../../shared/facts/quotes/wordSkeleton';
import { getDocument } from '../../../db/queries/facts/documents';
import { listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { compareNames, underNames } from '../chapters/changedNames';
import { END_OF_WHOLE_SENTENCE, LEAST_CHARACTERS } from '../chapters/sharedSentences';
import { changedInBible } from '../names/earlierNames';
import { hasBeenRead } from '../reading/readingPlan';
import { joinPassages } from './story';

interface Sentence {
  text: string;
  /** By these alone it is compared, without typography. */
  words: string;
}

export function* readSentences(text = ''): Steps<Sentence[]> {
  const sentences: Sentence[] = [];
  for (const sentence of text.split(END_OF_WHOLE_SENTENCE)) {
    const words = joinedWords(sentence);
    if (words) sentences.push({ text: sentence.trim(), words });
    yield;
  }
  return sentences;
}

const wordsOf = (sentences: readonly Sentence[]): string[] => sentences.map(({ words }) => words);

/** What another text lacks between two sentences that both have. Short ones may stand anywhere, and tell no place. */
interface Gap {
  lacking: Sentence[];
  from?: string;
  to?: string;
}

function listGaps(sentences: readonly Sentence[], otherWords: ReadonlySet<string>): Gap[] {
  let gap: Gap = { lacking: [] };
  const gaps = [gap];
  for (const sentence of sentences) {
    const { words } = sentence;
    if (!otherWords.has(words)) gap.lacking.push(sentence);
    else if (words.length >= LEAST_CHARACTERS) {
      gap.to = words;
      gap = { lacking: [], from: words };
      gaps.push(gap);
    }
  }
  return gaps;
}

/**
 * For each new sentence of a text, by its words, the old ones in whose place it stands: as far behind the sentence before that both texts
 * have, or as far ahead of the next one. What is gone elsewhere may stand in another chapter that didn't come back with this one.
 */
export function* findReplaced(documentId: string, drafts: readonly string[]): Steps<Map<string, string[]>> {
  const sentencesNow = yield* readSentences(getDocument(documentId)?.content);
  const wordsNow = new Set(wordsOf(sentencesNow));
  const wordsBefore = new Set<string>();
  const [goneBehind, goneAhead] = [new Map<string, Sentence[]>(), new Map<string, Sentence[]>()];
  for (const draft of drafts) {
    // Whom she has renamed in the bible makes no sentence new. But “Harley Street” for “Grosvenor Street” may be news.
    const names = new Map([...changedInBible(yield* compareNames(documentId, draft))].map(([now, was]) => [was, now]));
    // Of what was never read, the bible knows nothing.
    const textRead = joinPassages(listChunksByDocument(draft).filter(hasBeenRead));
    const sentences = yield* readSentences(underNames(names, textRead));
    for (const words of wordsOf(sentences)) wordsBefore.add(words);
    for (const { lacking, from, to } of listGaps(sentences, wordsNow)) {
      if (from) goneBehind.set(from, lacking);
      if (to) goneAhead.set(to, lacking);
    }
  }
  const oldTextsByWords = new Map<string, string[]>();
  for (const { lacking, from = '', to = '' } of listGaps(sentencesNow, wordsBefore)) {
    for (const [at, { words }] of lacking.entries()) {
      const oldSentences = [goneBehind.get(from)?.at(at), goneAhead.get(to)?.at(at - lacking.length)];
      const oldTexts = oldSentences.flatMap((one) => one?.text ?? []);
      oldTextsByWords.set(words, oldTexts);
    }
  }
  return oldTextsByWords;
}
