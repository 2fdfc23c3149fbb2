import { sumOf } from '../../../../../shared/common/sums';
import type { ChapterRecord } from '../../../../../shared/types/sections/book';
import { numberingOf } from '../../../sections/chapterHeadings';
import { movedBetween } from '../chapterOrder';
import { holdsMost, sharesMuch } from '../sharedSentences';
import type { FoundChapter, Hers, StoredChapter } from './readChapters';

/** What becomes of the chapters that a book shows and a new draft of it has no longer. */

export interface MissingChapters {
  /** They leave the book. */
  cut: ChapterRecord[];
  /** Of those, what has gone into another chapter of the text, for the most part at least. */
  joined: { row: ChapterRecord; into: FoundChapter; isWhole: boolean }[];
  /** The text is a part of the book, and leaves these as they are. */
  kept: ChapterRecord[];
}

export const NONE_MISSING: MissingChapters = { cut: [], joined: [], kept: [] };

/** Chapters of the book, one behind the other, that the text lacks. */
interface Gap {
  chapters: StoredChapter[];
  /** How many new ones the text has in their place. */
  newCount: number;
  isAtStart: boolean;
  isAtEdge: boolean;
}

/** What stands elsewhere in the book than in the text: one such chapter in the middle of a gap doesn't make two of it. */
function findMoved(
  shownChapters: readonly StoredChapter[],
  textChapters: readonly FoundChapter[],
  toldIn: ReadonlyMap<StoredChapter, FoundChapter>,
): Set<string> {
  const shownInText = textChapters.flatMap((chapter) => shownChapters.filter((each) => toldIn.get(each) === chapter));
  const idsOf = (chapters: readonly StoredChapter[]): string[] => chapters.map(({ row }) => row.id);
  return new Set(movedBetween(idsOf(shownChapters), idsOf(shownInText)));
}

/** What the text lacks of the book, parted by the chapters that both have in the same order. */
function findGaps(
  shownChapters: readonly StoredChapter[],
  textChapters: readonly FoundChapter[],
  toldIn: ReadonlyMap<StoredChapter, FoundChapter>,
  notShown: ReadonlySet<FoundChapter>,
): Gap[] {
  const toldChapters = new Set([...toldIn.values(), ...notShown]);
  const bookSentences = new Set(shownChapters.flatMap(({ sentences }) => [...sentences]));
  // One that was split off another says nothing new.
  const isNew = (chapter: FoundChapter): boolean =>
    !toldChapters.has(chapter) && !holdsMost(bookSentences, chapter.sentences);
  const movedIds = findMoved(shownChapters, textChapters, toldIn);
  const gaps: Gap[] = [];
  let chapters: StoredChapter[] = [];
  let lastPlace = -1;
  /** Ends the gap at a chapter that both have, which the text has at `nextPlace`. */
  function closeGap(nextPlace: number, isLast = false): void {
    const newCount = textChapters.slice(lastPlace + 1, nextPlace).filter(isNew).length;
    // One that has moved may have stood before it.
    const isAtStart = lastPlace < 0 && chapters[0] === shownChapters[0];
    if (chapters.length > 0) gaps.push({ chapters, newCount, isAtStart, isAtEdge: isLast || isAtStart });
    chapters = [];
    lastPlace = nextPlace;
  }
  for (const chapter of shownChapters) {
    const textChapter = toldIn.get(chapter);
    if (!textChapter) chapters.push(chapter);
    else if (!movedIds.has(chapter.row.id)) closeGap(textChapters.indexOf(textChapter));
  }
  closeGap(textChapters.length, true);
  return gaps;
}

/** A text that begins with "Chapter 4" has left out what stands before it: after a cut, the next chapter is the first. */
function beginsLater([first]: readonly FoundChapter[], gaps: readonly Gap[]): boolean {
  const numbering = numberingOf(first?.headingText ?? '');
  const leftOutChapters = gaps.filter(({ isAtStart }) => isAtStart).flatMap(({ chapters }) => chapters);
  const missingNumbers = leftOutChapters.flatMap(({ headingText = '' }) => numberingOf(headingText) ?? []);
  return numbering !== null && missingNumbers.length > 0 && !missingNumbers.includes(numbering);
}

/**
 * Whether a text is only a part of the book. Nobody cuts more than a third of a novel at its ends, or half of it anywhere:
 * that is a file of its own. Nothing else in a text tells some corrected chapters from a novel that was cut: both may be the
 * same to the letter.
 */
function isPart(
  gaps: readonly Gap[],
  { length }: readonly StoredChapter[],
  textChapters: readonly FoundChapter[],
): boolean {
  if (beginsLater(textChapters, gaps)) return true;
  const edgeGaps = gaps.filter(({ isAtEdge }) => isAtEdge);
  const leftOffCount = sumOf(edgeGaps, ({ chapters, newCount }) => Math.max(0, chapters.length - newCount));
  return leftOffCount * 3 > length || sumOf(gaps, ({ chapters }) => chapters.length) * 2 >= length;
}

/**
 * Decides whether the chapters that a text lacks of the book are cut, joined to others or kept. `shownChapters` has those of
 * the book in its order, and `toldIn` where the text has them or their variants. The book goes on without what is `notShown`,
 * since she has written there, or has another variant in it. What she has written stays there, whatever the text tells. So
 * does all that the text lacks where she has called it returning chapters.
 */
export function judgeMissing(
  shownChapters: readonly StoredChapter[],
  textChapters: readonly FoundChapter[],
  toldIn: ReadonlyMap<StoredChapter, FoundChapter>,
  { findFor, notShown }: Pick<Hers, 'findFor'> & { notShown: ReadonlySet<FoundChapter> },
  areReturning: boolean,
): MissingChapters {
  const missingChapters = shownChapters.filter((chapter) => !toldIn.has(chapter));
  const joinedChapters = missingChapters.flatMap((chapter) => {
    const sentences = (findFor(chapter) ?? chapter).sentences;
    // A chapter that repeated these words before has taken nothing over.
    const hadThemBefore = (textChapter: FoundChapter): boolean =>
      [...toldIn].some(([otherChapter, into]) => into === textChapter && holdsMost(otherChapter.sentences, sentences));
    const into = textChapters.find((one) => holdsMost(one.sentences, sentences) && !hadThemBefore(one));
    return into ? { chapter, row: chapter.row, into, isWhole: sharesMuch(sentences, into.sentences, 0.8) } : [];
  });
  const allToldIn = new Map([...toldIn, ...joinedChapters.map(({ chapter, into }) => [chapter, into] as const)]);

  const gaps = findGaps(shownChapters, textChapters, allToldIn, notShown);
  // Between two chapters that it shares with the book, a part may have written anew what stands there.
  const isKept = ({ chapters, newCount, isAtEdge }: Gap): boolean => isAtEdge || newCount < chapters.length;
  const keptChapters =
    areReturning || isPart(gaps, shownChapters, textChapters)
      ? gaps.filter(isKept).flatMap(({ chapters }) => chapters)
      : [];
  // The book doesn't show where they have gone, and would lose their words.
  const neededChapters = joinedChapters.filter(({ into }) => notShown.has(into));
  const keptRows = new Set([...keptChapters, ...neededChapters].map(({ row }) => row));
  return {
    cut: missingChapters.map(({ row }) => row).filter((row) => !keptRows.has(row)),
    joined: joinedChapters.filter(({ row }) => !keptRows.has(row)),
    kept: [...keptRows],
  };
}
