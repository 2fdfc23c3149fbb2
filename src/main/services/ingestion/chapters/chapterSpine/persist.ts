import { hasAuthoredBody } from '../../../../../shared/sections/sectionBody';
import type { DetectedChapter, PersistedSpine } from '../../../../../shared/types/ingestion/chapterSpine';
import type { BookRecord, ChapterRecord } from '../../../../../shared/types/sections/book';
import { inTransaction } from '../../../../db/database';
import { getDocument, listOtherRevisions } from '../../../../db/queries/facts/documents';
import { listBooks, updateBook } from '../../../../db/queries/sections/books';
import { listChaptersForDocument } from '../../../../db/queries/sections/chapterSpans';
import {
  createChapter,
  getChapterByNumber,
  listChapters,
  updateChapter,
} from '../../../../db/queries/sections/chapters';
import { bookIsUnreferenced } from '../../../../db/queries/sections/detectedChapters';
import { getTypedChapter } from '../../../../db/queries/sections/typedChapters';
import { createNextBook } from '../../../sections/chapterFactory';

export interface SpineToPersist {
  bookTitle: string | null;
  chapters: readonly (Omit<DetectedChapter, 'headingText'> & Partial<DetectedChapter>)[];
}

/** Its prose, what it is meant to do, or what she typed before the application ended. */
export const holdsAuthorsWords = ({ id, bodyText, synopsis }: ChapterRecord): boolean =>
  hasAuthoredBody(bodyText) || synopsis.trim() !== '' || getTypedChapter(id) !== null;

/** A chapter that the author adds counts as "imported" too: it is told from an importer's by lying in no document. */
function isAuthorsOwn(chapter: ChapterRecord): boolean {
  const { detectionSource: source, documentId } = chapter;
  const madeByHand = source === 'authored' || source === 'promoted' || (source !== 'detected' && documentId === null);
  return madeByHand || holdsAuthorsWords(chapter);
}

type ChosenBook = Pick<PersistedSpine, 'bookId' | 'bookOutcome' | 'bookTitle' | 'bookTitleBefore'>;

const matched = ({ id, title }: BookRecord): ChosenBook => ({ bookId: id, bookOutcome: 'matched', bookTitle: title });

function chooseBook(documentId: string, detectedTitle: string | null): ChosenBook {
  const books = listBooks();
  // The book that has the chapters of this text, or of the file before a revision, stays its book, whatever the author
  // has called it since. A text that names its book needs no such guess.
  const revisions = detectedTitle ? [] : listOtherRevisions(documentId);
  const earlier = [documentId, ...revisions]
    .flatMap(listChaptersForDocument)
    .find(({ detectionSource }) => detectionSource !== 'promoted');
  const holder = books.find(({ id }) => id === earlier?.bookId);
  if (holder) return matched(holder);

  const bookTitle = detectedTitle || getDocument(documentId)?.title.trim() || 'Untitled';
  // Two files may share a name and be two books; two texts that bear one title are editions of one.
  const mayJoin = ({ id }: BookRecord) => detectedTitle || listChapters(id).every((held) => held.documentId === null);
  const namesake = books.find((book) => book.title === bookTitle && mayJoin(book));
  if (namesake) return matched(namesake);

  const [only] = books;
  if (!only || books.length > 1 || !bookIsUnreferenced(only.id)) {
    return { bookId: createNextBook(bookTitle).id, bookOutcome: 'created', bookTitle };
  }
  updateBook(only.id, { title: bookTitle, titleBeforeDetect: only.titleBeforeDetect || only.title });
  return { bookId: only.id, bookOutcome: 'adopted', bookTitle, bookTitleBefore: only.title };
}

/** Writes the chapters found in a document into their book. Those that are the author's own stay as they are. */
export function persistChapterSpine(documentId: string, spine: SpineToPersist): PersistedSpine {
  return inTransaction(() => {
    const book = chooseBook(documentId, spine.bookTitle);
    const counts = { chaptersCreated: 0, chaptersUpdated: 0, chaptersSkippedAuthored: 0 };
    for (const { number, title, charStart, charEnd } of spine.chapters) {
      const detected = { title, documentId, charStart, charEnd, detectionSource: 'detected' };
      const stored = getChapterByNumber(book.bookId, number);
      if (!stored) {
        createChapter({ ...detected, bookId: book.bookId, number });
        counts.chaptersCreated += 1;
      } else if (isAuthorsOwn(stored)) {
        counts.chaptersSkippedAuthored += 1;
      } else {
        updateChapter(stored.id, detected);
        counts.chaptersUpdated += 1;
      }
    }
    return { ...book, bookCreated: book.bookOutcome === 'created', ...counts };
  });
}
