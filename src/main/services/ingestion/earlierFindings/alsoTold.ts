import type { Steps } from '../../../../shared/common/steps';
import { asText } from '../../../../shared/common/unknownValues';
import { changingFields } from '../../../../shared/facts/bibleFields';
import { hasWordsOf } from '../../../../shared/facts/quotes/wordSkeleton';
import type { SourcedItem } from '../findings/itemMerge';
import type { Judged } from './news';
import { hasParted } from './outrunNews';
import { type Subjects, wordsFor } from './subjects';

/**
 * Notes with each value of a question what other new sentences say in its place: a card has one value for each field, and a draft may give
 * somebody a scar in one chapter, and take an arm from them in another. Of what changes as a story goes on, the last one counts, unless the
 * new sentence said just that before.
 */
export function* withAlsoTold<Found extends SourcedItem>(
  [{ item: question, ruling }, ...otherParts]: Judged<Found>,
  items: readonly Found[],
  { judge, subjects }: { judge: (item: Found) => Steps<Judged<Found>>; subjects: Subjects },
): Steps<Judged<Found>> {
  const changing = changingFields(question.candidateType);
  const valuesByField = new Map<string, Set<string>>();
  for (const item of ruling ? [] : items) {
    for (const entry of item.fields ?? []) {
      const { field } = entry;
      const [askedValue, value] = [question.payload[field], item.payload[field]].map(asText);
      if (entry.replaced === undefined || !askedValue || !value) continue;
      if (changing.includes(field) && !hasParted(entry, askedValue)) continue;
      // Passages overlap, and what two answers say of the same words is one piece of news.
      if (hasWordsOf(askedValue, value) || subjects.hasSeen(wordsFor(field, question), [entry], false)) continue;
      const [judged] = yield* judge(item);
      if (!judged.ruling && judged.item.payload[field])
        valuesByField.set(field, new Set([...(valuesByField.get(field) ?? []), value]));
    }
  }
  const fields = question.fields.map((entry) => {
    const values = valuesByField.get(entry.field);
    // The first entry of a field has them all.
    valuesByField.delete(entry.field);
    return values ? { ...entry, alsoTold: [...values] } : entry;
  });
  return [{ item: { ...question, fields }, ruling }, ...otherParts];
}
