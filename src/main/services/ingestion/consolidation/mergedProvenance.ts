import { isEmptyValue } from '../../../../shared/common/unknownValues';
import { STOPWORDS } from '../../../../shared/identity/fieldContest';
import type { FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { saysOtherwise, unionFieldProvenance } from '../findings/itemMerge';
import type { Member } from './clusters';

/** Which of the members' quotations prove what a model made of their values. */

const segmenter = new Intl.Segmenter('und', { granularity: 'word' });

function significantWords(value: unknown): Set<string> {
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  const segments = [...segmenter.segment(text.normalize().toLowerCase().replace(/['’]/g, ' '))];
  // A single letter is what an apostrophe cut off: "baker's", "l'archiviste".
  const isTelling = (word: string): boolean => !STOPWORDS.has(word) && !/^[a-z]$/.test(word);
  return new Set(segments.flatMap(({ segment, isWordLike }) => (isWordLike && isTelling(segment) ? segment : [])));
}

const SUPPORT = { none: 0, someWords: 1, whole: 2 };

/** How much of a merged value a member has told itself. */
function supportFor(value: unknown, memberValue: unknown): number {
  if (isEmptyValue(memberValue)) return SUPPORT.none;
  if (!saysOtherwise(memberValue, value)) return SUPPORT.whole;
  const words = significantWords(value);
  return [...significantWords(memberValue)].some((word) => words.has(word)) ? SUPPORT.someWords : SUPPORT.none;
}

/**
 * What speaks for the fields of a merged candidate. A value that some members have is proved by theirs alone, and one that joins several by
 * all that it joins. What none of them says is the model's own conclusion, for which the passages are no more than the context.
 */
export function mergedProvenance(
  payload: Member['payload'],
  members: readonly Member[],
  reasoning: string,
): FieldProvenanceEntry[] {
  const bestSupportByField = new Map(
    Object.entries(payload).map(([field, value]) => [
      field,
      Math.max(...members.map((member) => supportFor(value, member.payload[field]))),
    ]),
  );

  /** What speaks for a member's value, as far as it speaks for the merged one. */
  function entryFor(entry: FieldProvenanceEntry, memberValue: unknown): FieldProvenanceEntry | never[] {
    const { quote: _, ...withoutQuote } = entry;
    const bestSupport = bestSupportByField.get(entry.field);
    if (bestSupport === undefined) return entry;
    if (bestSupport === SUPPORT.none) return { reasoning, ...withoutQuote, origin: 'inferred', confidence: 'low' };
    return isEmptyValue(memberValue) || supportFor(payload[entry.field], memberValue) === bestSupport ? entry : [];
  }

  return unionFieldProvenance(
    members.map((member) => ({
      fields: member.fieldProvenance.flatMap((entry) => entryFor(entry, member.payload[entry.field])),
      fallbackChunkId: member.sourceChunkId,
    })),
  );
}
