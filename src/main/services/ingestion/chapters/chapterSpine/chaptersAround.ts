import type { Steps } from '../../../../../shared/common/steps';
import { countedIn } from '../../../../../shared/sections/readHeading';
import { areAlike } from '../pairChapters';
import type { FoundChapter, StoredChapter } from './readChapters';

/**
 * The chapters in front of a part that comes back, and behind it. They are none of its own, whatever they are called: the same
 * people may tell a whole novel, and "Chapter 3: Nora" in its next part is no draft of "Chapter 1: Nora".
 */
export function* listAround(
  stored: readonly StoredChapter[],
  found: readonly FoundChapter[],
  placeOf: (chapter: StoredChapter) => number | undefined,
): Steps<StoredChapter[]> {
  const start = countedIn(found[0]?.headingText);
  const before = stored.filter(({ headingText }) => countedIn(headingText) < start);

  /** How far into the book the words of each chapter of the text are found. */
  const places: number[] = [];
  for (const chapter of found) {
    const alike = stored.filter(({ sentences }) => areAlike(chapter.sentences, sentences));
    places.push(Math.max(0, ...alike.map((each) => placeOf(each) ?? 0)));
    yield;
  }
  const lastAt = places.findLastIndex((place) => place > 0);
  if (lastAt < 0) return before;
  // The last ones of the text may be written anew, and an early one be moved there.
  const end = Math.max(...places) + found.length - 1 - lastAt;
  const behind = stored.filter((each) => (placeOf(each) ?? 0) > end);
  // A new "Nora" takes the place of none of these. Where only one is left, that has rather been moved.
  const newTitles = behind.length > 1 ? found.slice(0, lastAt).map(({ title }) => title) : [];
  const titles = [...stored.map(({ row }) => row.title), ...newTitles];
  const comesAgain = ({ row }: StoredChapter): boolean => titles.filter((title) => title === row.title).length > 1;
  return [...before, ...behind.filter(comesAgain)];
}
