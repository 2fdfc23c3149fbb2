import { asText } from '../../../../shared/common/unknownValues';
import { changingFields, WHERE_STORY_LEAVES } from '../../../../shared/facts/bibleFields';
import { hasWordsOf, skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { CandidateType, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import type { Payload } from './recordFields';

/**
 * A card has one value for each field, and a draft may give somebody a scar in one chapter, and take an arm from them in another. So the card
 * notes what else is told there, and she can keep both.
 */

interface Telling {
  payload: Payload;
  fields?: readonly FieldProvenanceEntry[];
}
interface Card extends Telling {
  candidateType: CandidateType;
}

/** Who is dead, who has the ring and how two get on, the end of a story settles. */
export const SETTLED_BY_END = [...WHERE_STORY_LEAVES, 'dynamic'];

/** A new sentence of an old chapter says it. */
export const isNews = (entry: FieldProvenanceEntry): boolean => entry.replaced !== undefined || !!entry.isNews;

const entriesOf = (field: string, { fields = [] }: Telling): FieldProvenanceEntry[] =>
  fields.filter((entry) => entry.field === field);

/** Of what else was found about the same, those that tell another value in a field, and that would be lost to her. */
function findAlsoTelling<One extends Telling>(field: string, card: Card, found: readonly One[]) {
  const value = asText(card.payload[field]);
  if (!value || SETTLED_BY_END.includes(field)) return [];
  const cardEntries = entriesOf(field, card);
  // Passages overlap, and what two answers say of the same words is one piece of news.
  const cardQuotes = cardEntries.flatMap(({ quote }) => (quote ? skeletonText(quote) : []));
  const isQuotedThere = ({ quote }: FieldProvenanceEntry): boolean =>
    !!quote && cardQuotes.some((words) => words.includes(skeletonText(quote)) || skeletonText(quote).includes(words));
  const others = found.filter(
    (one) =>
      asText(one.payload[field]) &&
      !hasWordsOf(value, asText(one.payload[field])) &&
      !entriesOf(field, one).some(isQuotedThere),
  );
  const news = others.filter((one) => entriesOf(field, one).some(isNews));
  // Of what else changes as a story goes on, the last one is on the card, be it news or not.
  if (changingFields(card.candidateType).includes(field)) return news;
  // Without the news, the first one would be on the card.
  const [before] = cardEntries.some(isNews) ? others.filter((one) => !news.includes(one)) : [];
  return before ? [before, ...news] : news;
}

/** The entries of a card, with what else was found in its fields. `isOpen`: she hasn't ruled on that. */
export function withAlsoTold<One extends Telling>(
  card: Card,
  found: readonly One[],
  isOpen: (field: string, one: One) => boolean = () => true,
): FieldProvenanceEntry[] {
  const notedFields = new Set<string>();
  return (card.fields ?? []).map(({ alsoTold: _, ...entry }) => {
    const { field } = entry;
    // The first entry of a field has them all.
    if (notedFields.has(field)) return entry;
    notedFields.add(field);
    const notedBefore = found.flatMap((one) => entriesOf(field, one)).flatMap(({ alsoTold = [] }) => alsoTold);
    const telling = findAlsoTelling(field, card, found).filter((one) => isOpen(field, one));
    const values = [...notedBefore, ...telling.map(({ payload }) => asText(payload[field]))];
    const alsoTold = [...new Set(values)].filter((value) => !hasWordsOf(asText(card.payload[field]), value));
    return alsoTold.length > 0 ? { ...entry, alsoTold } : entry;
  });
}
