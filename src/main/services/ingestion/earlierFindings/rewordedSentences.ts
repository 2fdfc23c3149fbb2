import { asText } from '../../../../shared/common/unknownValues';
import { skeletonText, skeletonWords } from '../../../../shared/facts/quotes/wordSkeleton';
import { STOPWORDS } from '../../../../shared/identity/fieldContest';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { identityKey } from '../findings/itemMerge';
import { fieldsOf, type Payload, withoutFields } from '../findings/recordFields';
import { isShort, type Passage, type Sentence } from './passageSentences';

/**
 * A sentence that she has only reworded goes on telling what it told, unless the model finds something else in it: what is put in other
 * words a model keeps to itself.
 */

/** Of a sentence, one word in six may be corrected. */
const LEAST_KEPT = 5 / 6;

/** What stands between the same two sentences as a quotation did, if that is gone. */
function listInstead(quoted: string, { sentences }: Passage, now: Passage) {
  const places = sentences.map((one) =>
    now.sentences.findIndex(({ marks }) => one.marks.some((mark) => marks.includes(mark))),
  );
  const isQuoted = ({ words }: Sentence): boolean =>
    words.includes(quoted) || (!isShort(words) && quoted.includes(words));
  const at = sentences.findIndex((one, index) => places[index] === -1 && isQuoted(one));
  const from = places.slice(0, Math.max(at, 0)).findLast((place) => place >= 0) ?? -1;
  const to = places.slice(at).find((place) => place >= 0);
  return { had: skeletonWords(sentences[at]?.words ?? ''), instead: at < 0 ? [] : now.sentences.slice(from + 1, to) };
}

/** Whether new words still have one of a name or value that the old ones had. */
function isStillNamed(value: unknown, had: readonly string[], now: string): boolean {
  const named = skeletonWords(asText(value)).filter((word) => !STOPWORDS.has(word) && had.includes(word));
  return named.length === 0 || named.some((word) => now.includes(` ${word} `));
}

/** Where a value changes with its sentence, the bible keeps it. But a list has only what is told, so any words in the same place will do. */
export function leaveReworded(
  item: ExtractedItem,
  { before, now, news }: { before: Passage; now: Passage; news: readonly ExtractedItem[] },
): ExtractedItem[] {
  const { title, payload } = item;
  const found = news.filter((one) => identityKey(one) === identityKey(item));
  const told: Payload = {};
  const fields = (item.fields ?? []).flatMap((entry) => {
    const { field } = entry;
    const { had, instead } = listInstead(skeletonText(asText(entry.quote)), before, now);
    const keptIn = ({ words }: Sentence): number => had.filter((word) => words.includes(` ${word} `)).length;
    const [closest] = instead.toSorted((one, other) => keptIn(other) - keptIn(one));
    const isList = Array.isArray(payload[field]);
    if (!closest || (!isList && keptIn(closest) < LEAST_KEPT * had.length)) return [];

    const words = isList ? instead.map((one) => one.words).join('') : closest.words;
    const isToldAnew = (one: ExtractedItem): boolean =>
      isList
        ? !!one.fields?.some((each) => each.field === field && words.includes(skeletonText(asText(each.quote))))
        : field in one.payload;
    const left = [payload[field]].flat().filter((value) => isStillNamed(value, had, words));
    if (left.length === 0 || !isStillNamed(title, had, words) || found.some(isToldAnew)) return [];
    told[field] = isList ? left : left[0];
    return { ...entry, quote: closest.text };
  });
  const others = fieldsOf(item).filter((field) => !(field in told));
  return fields.length > 0 ? [withoutFields({ ...item, payload: { ...payload, ...told }, fields }, others)] : [];
}
