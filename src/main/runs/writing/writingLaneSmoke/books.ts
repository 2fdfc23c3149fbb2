/*
 * Measures, for each book of the series in force, the brief for its last section at each cast
 * depth, and prints the figures as it goes. The same figures are added to a `Measured` object that
 * the caller owns and passes in again for the next series, so the totals build up across calls.
 * The other functions turn one brief or one book into lines of text.
 */
import { wordCount } from '../../../../shared/sections/sectionDivergence';
import { listArrangements, resolveReadingOrder } from '../../../db/queries/sections/arrangements';
import { listBooks } from '../../../db/queries/sections/books';
import { listSectionsForBook } from '../../../db/queries/sections/sections';
import { CAST_DEPTH_ORDER, WRITING_UNIT_ORDER } from '../../../services/writing/runs/writingLane';
import { printLines } from '../../kit/realSeries';
import { MEASURED_LOCAL_WINDOW, type MeasuredBrief, measureBrief, verdictOf } from './floors';

/**
 * Filled up over several calls of `measureBooks`. `booksSeen` can exceed the length of `books`: it
 * also counts a book with no sections, and one whose measuring threw.
 */
export interface Measured {
  booksSeen: number;
  sectionWords: number[];
  /** With a brief for each depth. */
  books: { series: string; title: string; briefs: MeasuredBrief[] }[];
  /**
   * Such a series gets a single brief, at the depth 'last' and with no section as its target.
   */
  withoutBooks: { series: string; brief: MeasuredBrief }[];
}

function orderLine(bookId: string, targetId: string): string {
  const arrangements = listArrangements(bookId);
  const working = arrangements.find(({ isWorking }) => isWorking);
  const { source, name, slots } = resolveReadingOrder(bookId, null);
  const shown = working ? `"${working.name}" ${working.slots.length} slots` : 'NONE';
  // The target is chosen from the book's list of sections, not from this order, so the order may
  // not contain it.
  const warning = slots.some(({ chapterId }) => chapterId === targetId) ? '' : ' — target NOT in that order';
  return `      arrangements=${arrangements.length} working=${shown} -> order=${source} "${name}" ${slots.length} slots${warning}`;
}

/**
 * With 24 people, 20 of them summarised and 22474 characters, this gives `24/22474c (4 full + 20
 * named-only)`. The bracket is left out when nobody is summarised.
 */
function castOf({ castCount, castChars, notices }: MeasuredBrief): string {
  const { castSummarised, castRankArbitrary, castFromRoster } = notices;
  const rank = castRankArbitrary ? ', rank ARBITRARY' : '';
  const split = castSummarised > 0 ? ` (${castCount - castSummarised} full + ${castSummarised} named-only${rank})` : '';
  return `${castCount}/${castChars}c${split}${castFromRoster ? ' (FROM ROSTER — depth inert)' : ''}`;
}

function depthLines(brief: MeasuredBrief): string[] {
  const { castDepth, characters, estimatedTokens, orderSource, priorChapterCount, factCount } = brief;
  const floors = brief.floors.map(({ unit, floor }) => `${unit}=${floor} ${verdictOf(floor)}`);
  // Sorts a copy, so the sections of the report, which is kept for the summary, stay in their own
  // order.
  const biggest = brief.sections
    .toSorted((one, other) => other.characters - one.characters)
    .slice(0, 3)
    .map((part) => `${part.section}=${part.characters}c/${part.rows}r`);
  return [
    `      ${castDepth.padEnd(7)} ${String(characters).padStart(9)} chars ${String(estimatedTokens).padStart(7)} tok  |  ${floors.join('  ·  ')}`,
    `              order=${orderSource} prior=${priorChapterCount} cast=${castOf(brief)} facts=${factCount}  biggest: ${biggest.join(' ')}`,
  ];
}

function fitLine(briefs: MeasuredBrief[]): string {
  // One pair for each depth and unit, so the total is the number of briefs times the number of
  // units.
  const pairs = briefs.flatMap(({ floors }) => floors);
  const fit = pairs.filter(({ fits }) => fits).length;
  return `      FITS AT ${MEASURED_LOCAL_WINDOW}: ${fit} of ${pairs.length} (depth x unit) pairs  — ⚠️ DENOMINATOR CHANGED AT 31-05: 3 depths x ${WRITING_UNIT_ORDER.length} unit, was 3 x 3 = 9. "n of 3" and 31-04's "3 of 9" are NOT a delta.`;
}

/** Measures the brief for the last section of each book of the series in force, and prints it. */
export function measureBooks(series: string, measured: Measured): void {
  const books = listBooks();
  if (books.length === 0) measured.withoutBooks.push({ series, brief: measureBrief('last') });
  for (const { id, title } of books) {
    const sections = listSectionsForBook(id);
    measured.booksSeen += 1;
    // Counted before the target is looked for. A section without a body still gets its entry, so
    // the number of entries is the number of sections.
    measured.sectionWords.push(...sections.map(({ body }) => wordCount(body ?? '')));
    const target = sections.at(-1);
    if (!target) {
      console.log(`  · ${series} / ${title} — no positioned sections; no brief to assemble`);
      continue;
    }
    const briefs = CAST_DEPTH_ORDER.map((depth) => measureBrief(depth, target.id));
    printLines([
      `\n  ▸ ${series} / ${title} — ${sections.length} sections, target "${target.title}"`,
      orderLine(id, target.id),
      ...briefs.flatMap(depthLines),
      fitLine(briefs),
    ]);
    // Reached only when all depths were measured. An error on the way leaves the loop, so the
    // later books of the same series aren't measured either.
    measured.books.push({ series, title, briefs });
  }
}
