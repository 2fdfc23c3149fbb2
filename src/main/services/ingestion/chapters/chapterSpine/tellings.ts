import { groupBy } from '../../../../../shared/common/groupBy';
import { sumOf } from '../../../../../shared/common/sums';
import { skeletonWords } from '../../../../../shared/facts/quotes/wordSkeleton';
import { getSectionTexts } from '../../../../db/queries/sections/sections';

/** The tellings of a chapter are its original and its variants. */

/** Each word with the next two: by itself, most stand in every chapter. */
const runsOf = (text: string): string[] =>
  skeletonWords(text).map((word, at, words) => [word, ...words.slice(at + 1, at + 3)].join(' '));

/** How many of these stand in one of two texts and not in the other. */
function countApart(one: string, other: string): number {
  const countIn = (text: string, by: number) => runsOf(text).map((run) => ({ run, by }));
  const uses = groupBy([...countIn(one, 1), ...countIn(other, -1)], ({ run }) => run);
  return sumOf([...uses.values()], (each) => Math.abs(sumOf(each, ({ by }) => by)));
}

/**
 * Answers which telling each of some texts has. Tellings share most sentences, and a corrected one stands in none of them, so
 * all words count. The texts may each have one of their own, or be pieces of the same.
 */
export function findTellings(texts: readonly string[], ids: ReadonlySet<string>): (string | undefined)[] {
  if (ids.size < 2) return texts.map(() => [...ids][0]);
  // Where nothing tells them apart, the one in the book is meant.
  const tellings = getSectionTexts([...ids]).sort((one, other) => Number(other.inBook) - Number(one.inBook));
  function findNearest(text: string): { id?: string; apart: number } {
    const distances = tellings.map(({ id, body }) => ({ id, apart: countApart(text, body) }));
    return distances.reduce((nearest, each) => (each.apart < nearest.apart ? each : nearest), { apart: Infinity });
  }
  const whole = findNearest(texts.join('\n'));
  const each = texts.map(findNearest);
  return (sumOf(each, ({ apart }) => apart) < whole.apart ? each : texts.map(() => whole)).map(({ id }) => id);
}
