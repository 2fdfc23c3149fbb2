import type { Steps } from '../../../../shared/common/steps';
import { asText } from '../../../../shared/common/unknownValues';
import { changingFields } from '../../../../shared/facts/bibleFields';
import { hasWordsOf, skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import { hasWord, namingWords } from '../../../../shared/identity/namingWords';
import type { FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { isNews, SETTLED_BY_END } from '../findings/alsoTold';
import { isSameValue, mergeItems, type SourcedItem } from '../findings/itemMerge';
import { fieldsOf, withoutFields } from '../findings/recordFields';
import type { Judged } from './news';
import { isRefused } from './rulings';
import type { Subject, Subjects } from './subjects';

/**
 * What changes as a story goes on, such as a trade, its last sentence tells best. But once the author has made an electrician a plumber, a later
 * chapter that still calls him an electrician doesn't settle which of them he is: she does.
 */

function onlyFields<Found extends SourcedItem>(item: Found, isWanted: (field: string) => boolean): Found[] {
  const fields = fieldsOf(item);
  const otherFields = fields.filter((field) => !isWanted(field));
  return otherFields.length < fields.length ? [withoutFields(item, otherFields)] : [];
}

/**
 * Whether a new value stands beside the last word in a field. A keeper who is a smuggler now may well end as a captain. But an electrician who
 * is a plumber now doesn't end as an electrician: the new sentence said before what the last one still says, and no longer does. Nor does a
 * keeper who was once a locksmith end as a mere keeper.
 */
function holdsBeside(value: unknown, entry: FieldProvenanceEntry, lastWord: unknown): boolean {
  if (!isNews(entry)) return false;
  // She may have been asked by an earlier version, which didn't store what stood there before.
  if (entry.replaced === undefined) return true;
  const [oldWords, newWords] = [skeletonText(asText(entry.replaced)), skeletonText(asText(entry.quote))];
  const words = namingWords(asText(lastWord));
  const lostWords = words.filter((word) => hasWord(oldWords, word) && !hasWord(newWords, word));
  // Long values share a word by chance.
  return lostWords.length * 3 >= words.length || hasWordsOf(asText(value), asText(lastWord));
}

/** Whether the bible has its value from the old sentence: what Consolidate makes of two names is no last word of the text. */
const wasInBible = ({ field, replaced = '' }: FieldProvenanceEntry, { rulings, record }: Subject): boolean =>
  rulings.some(
    (one) =>
      !isRefused(one) &&
      isSameValue(one.payload[field], record?.[field]) &&
      one.fieldProvenance.some(({ field: quoted, quote }) => quoted === field && quote && hasWordsOf(replaced, quote)),
  );

/** What rewritten sentences say otherwise than an old one further on, which has the last word in `item`. */
const listOutrun = <Found extends SourcedItem>(item: Found, items: readonly Found[], subject: Subject): Found[] =>
  items.flatMap((one) =>
    onlyFields(
      one,
      (field) =>
        (one.fields ?? []).some(
          (entry) =>
            entry.field === field &&
            (holdsBeside(one.payload[field], entry, item.payload[field]) || wasInBible(entry, subject)),
        ) &&
        !hasWordsOf(asText(item.payload[field]), asText(one.payload[field])) &&
        !isSameValue(subject.outrun.find(({ payload }) => payload[field])?.payload[field], one.payload[field]),
    ),
  );

/** The fields in which the bible has what she has preferred to the last word, and no sentence says that any longer. */
function* listLeftOver<Found extends SourcedItem>(
  item: Found,
  items: readonly Found[],
  { outrun, rulings, record }: Subject,
  { story, wordsBehind }: Subjects,
): Steps<string[]> {
  const leftOver: string[] = [];
  for (const field of fieldsOf(item)) {
    const isInBible = ({ payload }: Pick<Found, 'payload'>): boolean => isSameValue(payload[field], record?.[field]);
    const choice = outrun.find((one) => !isRefused(one) && isInBible(one));
    const refusal = rulings.find((one) => isRefused(one) && isSameValue(one.payload[field], item.payload[field]));
    if (!choice || (refusal && refusal.updatedAt > choice.updatedAt) || items.some(isInBible)) continue;
    let isTold = false;
    for (const one of [...outrun, ...rulings].filter((each) => !isRefused(each) && isInBible(each)))
      isTold ||= !!(yield* story.find(wordsBehind(field, one), true, story.otherBookOf(one)));
    if (!isTold) leftOver.push(field);
  }
  return leftOver;
}

/** Adds to the parts of a finding what she has to settle so. `items` are all findings on the subject. She is asked once for each value. */
export function* withOutrunNews<Found extends SourcedItem>(
  parts: Judged<Found>,
  item: Found,
  items: readonly Found[],
  { judge, subjects }: { judge: (item: Found) => Steps<Judged<Found>>; subjects: Subjects },
): Steps<Judged<Found>> {
  const subject = yield* subjects.findSubject(item);
  if (!subject.record) return parts;
  const [{ item: question, ruling }, ...otherParts] = parts;
  const askedFields = ruling ? [] : fieldsOf(question);
  const mayBeOutrun = changingFields(item.candidateType).filter(
    (field) => ![...SETTLED_BY_END, ...askedFields].includes(field),
  );
  const outrunItems = listOutrun(item, items, subject).flatMap((one) =>
    onlyFields(one, (field) => mayBeOutrun.includes(field)),
  );
  const [outrunItem] = mergeItems(outrunItems, undefined, () => '').merged;
  const [judged] = outrunItem ? yield* judge(outrunItem) : [];
  const news = judged && !judged.ruling ? judged.item : withoutFields(item, fieldsOf(item));
  const newsFields = fieldsOf(news);
  const leftOverFields = subject.outrun.length > 0 ? yield* listLeftOver(item, items, subject, subjects) : [];
  const [leftOver] = onlyFields(
    item,
    (field) => leftOverFields.includes(field) && mayBeOutrun.includes(field) && !newsFields.includes(field),
  );
  if (newsFields.length === 0 && !leftOver) return parts;
  const lastWords = newsFields.map((field) => `“${asText(item.payload[field])}”`).join(' and ');
  const hint = lastWords && `Further on, the text still says ${lastWords}.`;
  const addition: Found = {
    ...news,
    payload: { ...leftOver?.payload, ...news.payload },
    fields: [...news.fields.map((entry) => ({ ...entry, isOutrun: true as const })), ...(leftOver?.fields ?? [])],
    rationale: `${hint} ${ruling ? news.rationale : question.rationale}`.trim(),
  };
  if (ruling) return [{ item: addition, ruling: null }, ...parts];
  const payload = { ...addition.payload, ...question.payload };
  const fields = [...question.fields, ...addition.fields];
  return [{ item: { ...question, payload, fields, rationale: addition.rationale }, ruling }, ...otherParts];
}
