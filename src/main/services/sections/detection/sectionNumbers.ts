import { groupBy } from '../../../../shared/common/groupBy';
import type { Candidate } from './findHeadings';

/** Tells the sections of a chapter from chapters: "1", "2" and "3" that begin anew beneath each "IV. The Ford". */

/** In letters, between the heading of a chapter and that of its first section. */
const LONGEST_FRONT = 200;
/** In letters. Beneath "I" and "II", numbers that count anew may be a part's chapters as well, which are longer. */
const LONGEST_SECTION = 4000;

export function withoutSections(headings: readonly Candidate[], lettersPerSign: number): Candidate[] {
  const lettersBetween = (one: Candidate | undefined, next: Candidate): number =>
    one ? (next.charStart - one.charStart) * lettersPerSign : Infinity;
  const beginSections = headings.filter(
    (heading, at) =>
      heading.number === 1 &&
      !heading.isLabelled &&
      headings[at - 1]?.family !== heading.family &&
      lettersBetween(headings[at - 1], heading) < LONGEST_FRONT,
  );
  function countsSections(all: readonly Candidate[]): boolean {
    const lengths = all.slice(1).map((heading, at) => lettersBetween(all[at], heading));
    const usual = lengths.sort((a, b) => a - b)[lengths.length >> 1] ?? 0;
    return usual < LONGEST_SECTION && all.filter((heading) => beginSections.includes(heading)).length > 1;
  }
  const families = groupBy(headings, ({ family }) => family);
  const counting = new Set([...families].flatMap(([family, all]) => (countsSections(all) ? family : [])));
  return headings.filter(({ family }) => !counting.has(family));
}
