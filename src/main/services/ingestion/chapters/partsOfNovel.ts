import { groupBy } from '../../../../shared/common/groupBy';
import { getDocument } from '../../../db/queries/facts/documents';
import { listArrangements } from '../../../db/queries/sections/arrangements';
import { listBooks } from '../../../db/queries/sections/books';
import { getBookOfText } from '../../../db/queries/sections/chapterSpans';
import { leadingNumeral, readNumeralAlone } from '../../sections/chapterHeadings';
import { detectChapters } from '../../sections/detection/chapterDetection';

/**
 * A novel may first come in parts, which share nothing, and each makes a book. The text that tells several of them shows
 * that they are one. Collected works tell several books as well, but each of these begins with a chapter one.
 */

const EXTENSION = /\.(?:txt|md|markdown|html?)$/i;

/** What a book is called after its text. */
export const bookTitleFrom = (fileTitle: string, detectedTitle: string | null): string =>
  detectedTitle || fileTitle.trim().replace(EXTENSION, '') || 'Untitled';

function readHeadings(documentId: string) {
  const { title = '', content = '' } = getDocument(documentId) ?? {};
  const { chapters, bookTitle } = detectChapters(content);
  const numbers = chapters.flatMap(
    ({ headingText }) => leadingNumeral(headingText) ?? readNumeralAlone(headingText) ?? [],
  );
  return { numbers, bookTitle: bookTitleFrom(title, bookTitle) };
}

/** The books of some earlier texts in the order of their chapters, where all are parts of the novel that a later one tells. */
export function listParts(documentId: string, drafts: readonly string[]): string[] {
  const texts = groupBy(drafts, getBookOfText);
  const [home, ...others] = listBooks().filter(({ id }) => texts.has(id));
  if (!home || others.length === 0) return [];
  const { numbers } = readHeadings(documentId);
  if (new Set(numbers).size < numbers.length) return [];

  const parts = [home, ...others].map(({ id, title }) => {
    const headings = (texts.get(id) ?? []).map(readHeadings);
    const begins = Math.min(...headings.flatMap((text) => text.numbers));
    // A book that the author has named or arranged is to stay one.
    const isHers =
      !headings.some(({ bookTitle }) => bookTitle === title) ||
      listArrangements(id).some(({ isWorking, notes }) => !isWorking || notes !== '');
    return { id, begins, isHers };
  });
  if (parts.some(({ id, isHers }) => isHers && id !== home.id)) return [];
  parts.sort((one, other) => one.begins - other.begins);
  return parts.slice(1).every(({ begins }) => begins > 1 && begins < Infinity) ? parts.map(({ id }) => id) : [];
}
