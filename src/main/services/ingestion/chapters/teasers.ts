import { sliceByCodepoint } from '../../../../shared/common/codePoints';
import type { Steps } from '../../../../shared/common/steps';
import { countedIn } from '../../../../shared/sections/readHeading';
import { numberingOf } from '../../sections/chapterHeadings';
import { detectChapters } from '../../sections/detection/chapterDetection';
import { holdsMost, readSentences, sharesMuch } from './sharedSentences';

/** A novel may end with the first chapter of the next one. That makes neither a draft of the other. */

interface Text {
  content: string;
  sentences: ReadonlySet<string>;
}

interface Opening {
  /** As the heading counts the first chapter that has a number; null where none has. */
  number: string | null;
  /** All up to the end of that chapter. */
  sentences: ReadonlySet<string>;
  laterSentences: ReadonlySet<string>;
  isFirst: boolean;
  /** Of the last chapter. */
  ending: ReadonlySet<string>;
}

/** Reads how a novel begins, goes on and ends. */
function* readOpening({ content, sentences }: Text): Steps<Opening> {
  const { chapters } = detectChapters(content);
  const firstChapter = chapters.find(({ headingText }) => numberingOf(headingText) !== null);
  const openingSentences = yield* readSentences(sliceByCodepoint(content, 0, firstChapter?.charEnd ?? 0));
  const laterSentences = new Set([...sentences].filter((sentence) => !openingSentences.has(sentence)));
  const ending = yield* readSentences(sliceByCodepoint(content, chapters.at(-1)?.charStart ?? 0, content.length));
  const { headingText = '' } = firstChapter ?? {};
  return {
    number: numberingOf(headingText),
    sentences: openingSentences,
    laterSentences,
    isFirst: countedIn(headingText) === 1,
    ending,
  };
}

/** Whoever has cut or moved her first chapter may begin with another one. */
const isPrintedBehind = (novel: Opening, next: Opening): boolean =>
  next.isFirst && holdsMost(novel.ending, next.sentences);

/**
 * Prepares a test for texts that share words with one: whether these may be no more than a teaser. Then both begin with a
 * chapter one, each with its own, and go on without each other. Corrected chapters that come with new ones count on from
 * their book.
 */
export function createTeaserTest(text: Text, leastShare: number): (otherText: Text) => Steps<boolean> {
  let opening: Opening | undefined;
  return function* isTeaserAlone(otherText) {
    opening ??= yield* readOpening(text);
    // It is the same novel with another beginning.
    if (opening.number === null || holdsMost(otherText.sentences, opening.laterSentences)) return false;
    const otherOpening = yield* readOpening(otherText);
    return (
      (opening.number === otherOpening.number ||
        isPrintedBehind(opening, otherOpening) ||
        isPrintedBehind(otherOpening, opening)) &&
      !sharesMuch(opening.sentences, otherOpening.sentences) &&
      !sharesMuch(opening.laterSentences, otherOpening.laterSentences, leastShare) &&
      !holdsMost(text.sentences, otherOpening.laterSentences)
    );
  };
}
