import type { Steps } from '../../../../shared/common/steps';
import { asText } from '../../../../shared/common/unknownValues';
import { changingFields, WHERE_STORY_LEAVES } from '../../../../shared/facts/bibleFields';
import { hasWordsOf } from '../../../../shared/facts/quotes/wordSkeleton';
import { isSameValue, mergeItems, type SourcedItem } from '../findings/itemMerge';
import { fieldsOf, withoutFields } from '../findings/recordFields';
import type { Judged } from './news';
import type { Subjects } from './subjects';

/**
 * Adds to the parts of a finding what rewritten sentences say of its subject where an old one further on has the last word. She has made an
 * electrician a plumber, and may have forgotten the chapter that goes on calling him an electrician. The bible keeps that until she changes it
 * there, and the card says so. She is told once.
 */
export function* withOutrunNews<Found extends SourcedItem>(
  parts: Judged<Found>,
  item: Found,
  newItems: readonly Found[],
  { judge, subjects }: { judge: (item: Found) => Steps<Judged<Found>>; subjects: Subjects },
): Steps<Judged<Found>> {
  const { record, outrun } = yield* subjects.findSubject(item);
  if (!record) return parts;
  const [{ item: question, ruling }, ...otherParts] = parts;
  const askedFields = ruling ? [] : fieldsOf(question);
  const mayBeOutrun = changingFields(item.candidateType).filter(
    (field) => !WHERE_STORY_LEAVES.includes(field) && !askedFields.includes(field),
  );
  const outrunItems = newItems.flatMap((newItem) => {
    const { payload, fields } = newItem;
    const isNews = (field: string): boolean =>
      fields.some((entry) => entry.field === field && entry.isRewritten) &&
      !hasWordsOf(asText(item.payload[field]), asText(payload[field])) &&
      !outrun.some((one) => isSameValue(one.payload[field], payload[field]));
    const otherFields = fieldsOf(newItem).filter((field) => !mayBeOutrun.includes(field) || !isNews(field));
    return otherFields.length < fieldsOf(newItem).length ? withoutFields(newItem, otherFields) : [];
  });
  const [outrunItem] = mergeItems(outrunItems, undefined, () => '').merged;
  const [news] = outrunItem ? yield* judge(outrunItem) : [];
  if (!news || news.ruling || fieldsOf(news.item).length === 0) return parts;
  const outrunEntries = news.item.fields.map((entry) => ({ ...entry, isOutrun: true as const }));
  if (ruling) return [{ item: { ...news.item, fields: outrunEntries }, ruling: null }, ...parts];
  const payload = { ...news.item.payload, ...question.payload };
  return [{ item: { ...question, payload, fields: [...question.fields, ...outrunEntries] }, ruling }, ...otherParts];
}
