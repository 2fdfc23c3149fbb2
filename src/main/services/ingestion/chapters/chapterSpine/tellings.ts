import { groupBy } from '../../../../../shared/common/groupBy';
import { sumOf } from '../../../../../shared/common/sums';
import { skeletonWords } from '../../../../../shared/facts/quotes/wordSkeleton';
import { getSectionTexts } from '../../../../db/queries/sections/sections';

/** The tellings of a chapter are its original and its variants. */

/** Each word with the next two: by itself, most stand in every chapter. */
const runsOf = (text: string): string[] =>
  skeletonWords(text).map((word, at, words) => [word, ...words.slice(at + 1, at + 3)].join(' '));

interface Comparison {
  /**
   * What only one of two texts says: the greater of both counts. With their sum, a word that one draft adds and the next
   * changes would make the chapter more like a copy from before.
   */
  apart: number;
  length: number;
}

/** Of a chapter that was written anew, a few words are left by chance, and tell nothing. */
const MOST_APART = 0.9;

/** As a share: otherwise the shortest telling would be the nearest to whatever has changed much. */
const distanceOf = (comparisons: readonly Comparison[]): number =>
  Math.min(sumOf(comparisons, ({ apart }) => apart) / sumOf(comparisons, ({ length }) => length), MOST_APART);

/**
 * Answers which telling each of some texts has. Tellings share most sentences, and a corrected one stands in none of them, so
 * all words count, but for those that a draft has taken in from another chapter or left to one: these stand `elsewhere`. The
 * texts may each have a telling of their own, or be pieces of the same.
 */
export function findTellings(
  texts: readonly string[],
  ids: ReadonlySet<string>,
  elsewhere: () => readonly string[],
): (string | undefined)[] {
  if (ids.size < 2) return texts.map(() => [...ids][0]);
  // Where nothing tells them apart, the one in the book is meant.
  const tellings = getSectionTexts([...ids]).sort((one, other) => Number(other.inBook) - Number(one.inBook));
  const moved = new Set(elsewhere().flatMap(runsOf));
  function compare(one: readonly string[], other: readonly string[]): Comparison {
    const all = [...one.map((run) => ({ run, by: 1 })), ...other.map((run) => ({ run, by: -1 }))];
    const uses = groupBy(
      all.filter(({ run }) => !moved.has(run)),
      ({ run }) => run,
    );
    const more = [...uses.values()].map((each) => sumOf(each, ({ by }) => by));
    const [added, left] = [1, -1].map((by) => sumOf(more, (count) => Math.max(0, count * by))) as [number, number];
    return { apart: Math.max(added, left), length: Math.max(one.length, other.length) };
  }
  function findNearest(text: string) {
    const compared = tellings.map(({ id, body }) => ({ id, ...compare(runsOf(text), runsOf(body)) }));
    return compared.reduce((nearest, each) => (distanceOf([each]) < distanceOf([nearest]) ? each : nearest));
  }
  const whole = findNearest(texts.join('\n'));
  const each = texts.map(findNearest);
  return (distanceOf(each) < distanceOf([whole]) ? each : texts.map(() => whole)).map(({ id }) => id);
}
