import { groupBy } from '../../../../shared/common/groupBy';
import { usualLength } from './doubts';
import type { Candidate } from './findHeadings';

/** Tells the sections of a chapter from chapters: "1", "2" and "3" that begin anew beneath each "IV. The Ford". */

/** In letters, between the heading of a chapter and that of its first section. */
const LONGEST_FRONT = 200;
/** In letters. Beneath "I" and "II", numbers that count anew may be a part's chapters as well, which are longer. */
const LONGEST_SECTION = 4000;

export function withoutSections(headings: readonly Candidate[], lettersPerSign: number): Candidate[] {
  const beginSections = new Set(
    headings.filter(({ number, isLabelled, family, charStart }, at) => {
      const above = headings[at - 1];
      const isRightBeneath = above && (charStart - above.charStart) * lettersPerSign < LONGEST_FRONT;
      return number === 1 && !isLabelled && isRightBeneath && above.family !== family;
    }),
  );
  function countsSections(list: readonly Candidate[]): boolean {
    const spans = list.slice(1).map(({ charStart: charEnd }, at) => ({ charStart: list[at]?.charStart ?? 0, charEnd }));
    const isShort = usualLength(spans) * lettersPerSign < LONGEST_SECTION;
    return isShort && list.filter((heading) => beginSections.has(heading)).length > 1;
  }
  const families = groupBy(headings, ({ family }) => family);
  const counting = new Set([...families].flatMap(([family, all]) => (countsSections(all) ? family : [])));
  return headings.filter(({ family }) => !counting.has(family));
}
