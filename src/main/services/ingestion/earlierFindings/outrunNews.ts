import type { Steps } from '../../../../shared/common/steps';
import { asText } from '../../../../shared/common/unknownValues';
import { changingFields, WHERE_STORY_LEAVES } from '../../../../shared/facts/bibleFields';
import { hasWordsOf } from '../../../../shared/facts/quotes/wordSkeleton';
import type { FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import type { SourcedItem } from '../findings/itemMerge';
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
  const { record, toldBefore } = yield* subjects.findSubject(item);
  if (!record) return parts;
  const [{ item: question, ruling }, ...otherParts] = parts;
  const askedFields = ruling ? [] : fieldsOf(question);
  const mayBeOutrun = changingFields(item.candidateType).filter(
    (field) => !WHERE_STORY_LEAVES.includes(field) && !askedFields.includes(field),
  );
  const isNews = ({ field, quote, isRewritten }: FieldProvenanceEntry): boolean =>
    !!isRewritten && !toldBefore.some((entry) => entry.field === field && entry.quote === quote);
  let news: Found | undefined;
  for (const newItem of newItems) {
    const isOutrun = (field: string): boolean =>
      mayBeOutrun.includes(field) &&
      !hasWordsOf(asText(item.payload[field]), asText(newItem.payload[field])) &&
      newItem.fields.some((entry) => entry.field === field && isNews(entry));
    const otherFields = fieldsOf(newItem).filter((field) => !isOutrun(field));
    if (otherFields.length === fieldsOf(newItem).length) continue;
    const [judged] = yield* judge(withoutFields(newItem, otherFields));
    if (judged.ruling || fieldsOf(judged.item).length === 0) continue;
    const fields = judged.item.fields.map((entry) => ({ ...entry, isOutrun: true }));
    news = {
      ...(news ?? judged.item),
      payload: { ...news?.payload, ...judged.item.payload },
      fields: [...(news?.fields ?? []), ...fields],
    };
  }
  if (!news) return parts;
  if (ruling) return [{ item: news, ruling: null }, ...parts];
  const payload = { ...news.payload, ...question.payload };
  return [{ item: { ...question, payload, fields: [...question.fields, ...news.fields] }, ruling }, ...otherParts];
}
