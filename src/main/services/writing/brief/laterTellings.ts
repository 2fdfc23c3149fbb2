import { groupBy } from '../../../../shared/common/groupBy';
import { assembleEvents, isAudienceExposure } from '../../../../shared/disclosure/assembly';
import { createToldOrder } from '../../../../shared/disclosure/toldOrder';
import { chapterInWords } from '../../../../shared/disclosure/words';
import type { ArrangementSlot, ReadingOrder } from '../../../../shared/types/sections/arrangement';
import { listChapterPlaces } from '../../../db/queries/disclosure/chapterPlaces';
import { listCitationsOf, listFormerCitations } from '../../../db/queries/disclosure/citedFacts';
import { listDisclosuresForFacts } from '../../../db/queries/disclosure/factDisclosures';

/**
 * Of some facts, those that the reader learns only after the chapter of the brief, with where: "chapter 11 of book 1". One
 * that is given with a value is asked for what it said when that was its value.
 */
export type LaterTellings = (facts: readonly { id: string; formerValue?: string }[]) => ReadonlyMap<string, string>;

/** What stands outside the order is told after all of it. */
export function laterTellings(
  bookId: string,
  { slots, name }: ReadingOrder,
  slot: ArrangementSlot | undefined = slots.at(-1),
): LaterTellings {
  if (!slot) return () => new Map();
  const ordinals = Object.fromEntries(slots.map(({ chapterId, position }) => [chapterId, position]));
  const told = createToldOrder(listChapterPlaces(), { bookId, ordinals, name });
  const end = { rung: 'chapter', ref: slot.chapterId, offset: Number.MAX_SAFE_INTEGER } as const;
  return (facts) => {
    const former = facts.flatMap(({ id, formerValue: value }) => (value === undefined ? [] : [{ id, value }]));
    const current = facts.filter(({ formerValue }) => formerValue === undefined).map(({ id }) => id);
    const cited = [...listCitationsOf(current), ...listFormerCitations(former)];
    const exposures = assembleEvents(cited, listDisclosuresForFacts(facts.map(({ id }) => id)), told);
    const ofFacts = groupBy(exposures.filter(isAudienceExposure), ({ factId }) => factId);
    const later = new Map<string, string>();
    for (const [factId, events] of ofFacts) {
      const first = told.earliest(events.map(({ position }) => position));
      if (!first) continue;
      const comparison = told.compare(first, end);
      if (comparison.ordered && comparison.result === 1) later.set(factId, chapterInWords(first.ref, told));
    }
    return later;
  };
}
