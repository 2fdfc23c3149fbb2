import type { Steps } from '../../../../shared/common/steps';
import { asText } from '../../../../shared/common/unknownValues';
import { hasWordsOf, skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { getChunk } from '../../../db/queries/ingestion/ingestionChunks';
import { isSameValue } from '../findings/itemMerge';
import { addLooks, LOOKS } from '../findings/looks';
import { type Subject, type Subjects, wordsFor } from './subjects';

/**
 * Puts before the news of somebody's looks what the bible has of them: her yes would replace that, though another passage goes on telling it. In
 * one passage, a model has seen both.
 */
export function* withKnownLooks<Found extends ExtractedItem>(
  question: Found,
  { rulings, record }: Subject,
  { story, wordsBehind }: Subjects,
): Steps<Found> {
  const [knownLooks, newLooks] = [record?.[LOOKS], question.payload[LOOKS]].map(asText);
  const ruling = rulings.find((one) => isSameValue(one.payload[LOOKS], knownLooks));
  if (!knownLooks || !newLooks || !ruling || hasWordsOf(newLooks, knownLooks)) return question;
  const passages = wordsFor(LOOKS, question).map(({ sourceChunkId }) =>
    skeletonText(getChunk(sourceChunkId)?.text ?? ''),
  );
  const knownWords = wordsBehind(LOOKS, ruling);
  for (const entry of knownWords) {
    const isSeen = passages.some((words) => words.includes(story.wordsOf(entry)));
    if (isSeen || !(yield* story.find([entry], true, story.otherBookOf(ruling)))) return question;
  }
  const payload = { ...question.payload, [LOOKS]: addLooks(knownLooks, newLooks) };
  return { ...question, payload, fields: [...question.fields, ...knownWords] };
}
