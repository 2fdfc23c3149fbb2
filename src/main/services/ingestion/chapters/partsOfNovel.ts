import { groupBy } from '../../../../shared/common/groupBy';
import { DEFAULT_ARRANGEMENT_NAME } from '../../../../shared/types/sections/arrangement';
import type { BookRecord } from '../../../../shared/types/sections/book';
import { isInBook } from '../../../../shared/types/sections/section';
import { getDocument } from '../../../db/queries/facts/documents';
import { listArrangements } from '../../../db/queries/sections/arrangements';
import { listBooks } from '../../../db/queries/sections/books';
import { getBookOfText, listTextsInBook } from '../../../db/queries/sections/chapterSpans';
import { outlineOf } from '../../../db/queries/sections/spine';
import { numberingOf } from '../../sections/chapterHeadings';
import { detectChapters } from '../../sections/detection/chapterDetection';
import { titleAfter } from './chapterSpine/homeBook';

/**
 * A novel may first come in parts, which share nothing, and each makes a book. The text that tells several of them shows
 * that they are one. Collected works tell several books as well, but each of these begins with a chapter one.
 */

const contentOf = (documentId: string): string => getDocument(documentId)?.content ?? '';

type NumbersReader = (content: string) => number[];

/**
 * Prepares what reads by which numbers the headings of several texts count. Those in words, as in "Chapter Four", are only
 * told apart: they count in the order of the text that is read first.
 */
function createNumbersReader(): NumbersReader {
  const numbersInWords: string[] = [];
  function numberOf(heading: string): number | null {
    const numbering = numberingOf(heading);
    if (numbering === null || Number(numbering)) return Number(numbering) || null;
    if (!numbersInWords.includes(numbering)) numbersInWords.push(numbering);
    return numbersInWords.indexOf(numbering) + 1;
  }
  return (content) => detectChapters(content).chapters.flatMap(({ headingText }) => numberOf(headingText) ?? []);
}

/** What the author has named or arranged is to stay a book. */
const isHers = ({ id, title }: BookRecord, texts: readonly string[]): boolean =>
  !texts.some((text) => titleAfter(text, detectChapters(contentOf(text)).bookTitle) === title) ||
  listArrangements(id).some(
    ({ isWorking, name, notes }) => !isWorking || name !== DEFAULT_ARRANGEMENT_NAME || notes !== '',
  );

interface Part {
  id: string;
  /** As its headings count the chapters. */
  numbers: number[];
}

/**
 * The numbers of a book's chapters, from all the texts that it shows: a draft may be of its last chapters alone. Where none
 * counts its chapters, as in an export with mere titles, these are their places.
 */
function readPart({ id }: BookRecord, readNumbers: NumbersReader): Part {
  const numbers = new Set(listTextsInBook(id).map(contentOf).flatMap(readNumbers));
  if (numbers.size === 0)
    return { id, numbers: outlineOf(id).flatMap(({ number }) => (isInBook(number) ? number : [])) };
  return { id, numbers: [...numbers].sort((one, other) => one - other) };
}

/**
 * Whether a text has most of the novel and breaks off early in a part, the rest of which would count as cut. Where it begins
 * later than the novel, all that it lacks stays.
 */
function breaksOff(toldNumbers: readonly number[], parts: readonly Part[]): boolean {
  const countTold = (numbers: readonly number[]): number => numbers.filter((each) => toldNumbers.includes(each)).length;
  const allNumbers = parts.flatMap(({ numbers }) => numbers);
  if (Math.min(...toldNumbers) > Math.min(...allNumbers)) return false;
  const hasMost = countTold(allNumbers) * 3 >= allNumbers.length * 2;
  return hasMost && parts.some(({ numbers }) => countTold(numbers) * 2 < numbers.length);
}

/**
 * Whether a book has most numbers of an earlier one. Then it is the next novel, though one may have lost its first chapter.
 */
const countsAnew = ({ numbers }: Part, at: number, parts: readonly Part[]): boolean =>
  parts.slice(0, at).some((earlierPart) => {
    const commonNumbers = numbers.filter((each) => earlierPart.numbers.includes(each));
    return commonNumbers.length * 2 >= Math.min(numbers.length, earlierPart.numbers.length);
  });

/** The books of some earlier texts, in the order of their chapters, if all are parts of the novel that a later one tells. */
export function listParts(content: string, drafts: readonly string[]): string[] {
  const draftsByBook = groupBy(drafts, getBookOfText);
  const [firstBook, ...otherBooks] = listBooks().filter(({ id }) => draftsByBook.has(id));
  if (!firstBook || otherBooks.length === 0 || otherBooks.some((book) => isHers(book, draftsByBook.get(book.id) ?? [])))
    return [];
  const readNumbers = createNumbersReader();
  const toldNumbers = readNumbers(content);
  if (new Set(toldNumbers).size < toldNumbers.length) return [];

  const beginningOf = ({ numbers: [first = Infinity] }: Part): number => first;
  const parts = [firstBook, ...otherBooks].map((book) => readPart(book, readNumbers));
  parts.sort((one, other) => beginningOf(one) - beginningOf(other));
  const countOn = parts.slice(1).every((part) => beginningOf(part) > 1 && beginningOf(part) < Infinity);
  return countOn && !parts.some(countsAnew) && !breaksOff(toldNumbers, parts) ? parts.map(({ id }) => id) : [];
}
