/*
 * Stores a test book, writes its detected chapters into the series and reads them back, to check
 * lookup by offset, repeated detection and the choice between adopting a book and making a new
 * one. storeAndDetect is the common way in for the checks on detection, which differ mainly in
 * what the database holds before it. A lone book that nothing uses is taken over and retitled,
 * whereas one that a character refers to is left as it is.
 */
import { codePointCount } from '../../../../../shared/common/codePoints';
import { getDatabase, schema } from '../../../../db/database';
import { countRows } from '../../../../db/queries/common/countRows';
import { getBook, listBooks } from '../../../../db/queries/sections/books';
import { updateChapter } from '../../../../db/queries/sections/chapters';
import {
  listChaptersForDocument,
  persistChapterSpine,
  resolveChapterAt,
} from '../../../../services/ingestion/chapters/chapterSpine';
import { createNextChapter, ensureBook } from '../../../../services/sections/chapterFactory';
import { detectChapters } from '../../../../services/sections/detection/chapterDetection';
import { storeText } from '../../../kit/citedText';
import { CASEBOOK, CASEBOOK_TITLE, type Check, HEISTS } from './fixtures';

/** Each of these checks wants an empty series. */

export function storeAndDetect(title: string, text = CASEBOOK) {
  // The hash is made from the title, not the text, so a repeated title comes in as the same file.
  // checkSecondDetection relies on this to detect one document several times.
  const documentId = storeText(title, text, `hash:${title}`).id;
  const persisted = persistChapterSpine(documentId, detectChapters(text));
  if (!persisted) throw new Error(`The chapters of "${title}" were deleted.`);
  return { documentId, ...persisted };
}

/**
 * The year 2020 puts the book well before a cutoff taken from the clock, so checkRoundTrip can use
 * it as a book that was there first.
 */
export function addPlaceholderBook(id: string): void {
  const longAgo = '2020-01-01 00:00:00';
  const book = { id, number: 1, title: 'Book 1', createdAt: longAgo, updatedAt: longAgo };
  getDatabase().insert(schema.books).values(book).run();
}

export function checkResolver(check: Check): void {
  const { documentId } = storeAndDetect('casebook.txt');
  const stored = listChaptersForDocument(documentId);
  // The second of three chapters has a neighbour on both sides: its end is the start of the third,
  // so at(end) tests the border between two chapters and not the edge of the spine.
  const [id, start, end] = [stored[1]?.id, stored[1]?.charStart ?? 0, stored[1]?.charEnd ?? 0];
  const at = (offset: number) => resolveChapterAt(documentId, offset);
  check(stored.length === 3, `AC-5 persisted ${stored.length} chapters, want 3`);
  check(at(Math.floor((start + end) / 2)) === id, 'AC-3 resolver: mid-chapter codepoint → wrong chapter');
  check(at(start) === id, 'AC-3 resolver: a chapter start must resolve to that chapter (span is start-INCLUSIVE)');
  check(at(end) !== id, 'AC-3 resolver: a chapter end must NOT resolve to it (span is end-EXCLUSIVE)');
  check(at(0) === null, 'AC-3 resolver: front matter must resolve to null');
  check(at(codePointCount(CASEBOOK) - 5) === null, 'AC-3 resolver: the licence must resolve to null');

  const other = storeAndDetect('heists.txt', HEISTS);
  // Ten code points past the start is within the second chapter. The same number is then looked up
  // in the casebook, where it must not give the same chapter.
  const offset = (listChaptersForDocument(other.documentId)[1]?.charStart ?? 0) + 10;
  const inOther = resolveChapterAt(other.documentId, offset);
  check(other.bookCreated, 'AC-5: a second, differently-titled book should have been created');
  check(other.chaptersCreated === 3, `AC-5: want 3 heists chapters created, got ${other.chaptersCreated}`);
  check(inOther !== null, 'AC-5: heists chapters must resolve in their own document');
  check(inOther !== at(offset), 'AC-5: resolveChapterAt is not scoped to its document');
}

export function checkSecondDetection(check: Check): void {
  const { documentId } = storeAndDetect('casebook.txt');
  const again = storeAndDetect('casebook.txt');
  const stored = listChaptersForDocument(documentId);
  check(again.chaptersCreated === 0, `AC-5 idempotent: 2nd run created ${again.chaptersCreated}`);
  check(!again.bookCreated, 'AC-5 idempotent: 2nd run created a duplicate book');
  check(stored.length === 3, 'AC-5 idempotent: duplicate chapters after 2nd run');

  const typed = 'THE TITLE THE WRITER TYPED';
  // Setting the source to authored together with the title is what marks the chapter as the
  // writer's own. The next detection then has to skip this one chapter and leave the typed title
  // alone.
  updateChapter(stored[0]?.id ?? '', { title: typed, detectionSource: 'authored' });
  const skipped = storeAndDetect('casebook.txt').chaptersSkippedAuthored;
  const title = listChaptersForDocument(documentId)[0]?.title;
  check(skipped === 1, `AC-5 authored: want 1 skipped, got ${skipped}`);
  check(title === typed, `AC-5 authored: a re-detect OVERWROTE the human's title (${title})`);
}

export function checkAdoption(check: Check): void {
  addPlaceholderBook('placeholder-bk');
  // An arrangement that belongs to the book does not count as use, so the placeholder may still be
  // adopted. In checkBookInUse one character is enough to prevent it.
  getDatabase().insert(schema.arrangements).values({ id: 'a1', bookId: 'placeholder-bk', name: 'Default' }).run();
  const { documentId, bookOutcome, bookId, bookTitleBefore, bookCreated } = storeAndDetect('adopt.txt');
  const books = listBooks();
  check(bookOutcome === 'adopted', `AC-5 adopt: want 'adopted', got '${bookOutcome}'`);
  check(bookId === 'placeholder-bk', 'AC-5 adopt: adopted the wrong book (a new id came back)');
  check(bookTitleBefore === 'Book 1', `AC-5 adopt: want bookTitleBefore 'Book 1', got '${bookTitleBefore}'`);
  check(!bookCreated, 'AC-5 adopt: bookCreated must be false when adopting');
  check(books.length === 1, `AC-5 adopt: want exactly ONE book, got ${books.length} — a second was minted`);
  check(books[0]?.title === CASEBOOK_TITLE, `AC-5 adopt: the book was not retitled — still "${books[0]?.title}"`);
  check(listChaptersForDocument(documentId).length === 3, 'AC-5 adopt: the adopted book did not receive the spine');
}

export function checkBookInUse(check: Check): void {
  addPlaceholderBook('used-bk');
  getDatabase().insert(schema.characters).values({ id: 'c1', bookId: 'used-bk', name: 'Someone' }).run();
  const { bookOutcome } = storeAndDetect('used.txt');
  check(bookOutcome === 'created', `AC-5 no-adopt: a REFERENCED book was adopted ('${bookOutcome}')`);
  check(listBooks().length === 2, `AC-5 no-adopt: want 2 books, got ${listBooks().length}`);
  check(getBook('used-bk')?.title === 'Book 1', "AC-5 no-adopt: the referenced book's title was overwritten");
}

export function checkFirstBook(check: Check): void {
  const { id, title, number } = ensureBook('My Novel');
  check(ensureBook('Something Else').id === id && listBooks().length === 1, '62-04: ensureBook made a second book');
  check(title === 'My Novel' && number === 1, `62-04: first book titled ${title} #${number}`);

  // The book is called My Novel, not Book 1, and has to be adopted all the same, so adoption does
  // not hinge on the placeholder title. The old title moves to titleBeforeDetect.
  storeAndDetect('adopt-62-04');
  const [book, second] = listBooks();
  check(
    !second && book?.id === id && book.title === CASEBOOK_TITLE && book.titleBeforeDetect === 'My Novel',
    `62-04: detection did not adopt the auto-made book: ${JSON.stringify(listBooks())}`,
  );
}

export function checkChapterWithoutBook(check: Check): void {
  // map makes the chapters in order. The first call also has to make the book, titled by the
  // second argument; the second call must find that book and go on with number 2.
  const made = ['The Beginning', 'The Middle'].map((title) => createNextChapter({ title }, 'Bookless Series'));
  const [book, second] = listBooks();
  const numbers = made.map(({ number }) => number).join(', ');
  check(
    !second && book?.title === 'Bookless Series',
    `62-04: bookless "+ Chapter" books=${JSON.stringify(listBooks())}`,
  );
  check(
    made.every(({ bookId }) => bookId === book?.id),
    '62-04: the chapters are not in the made book',
  );
  check(numbers === '1, 2', `62-04: chapter numbers ${numbers}`);
  check(countRows(schema.scenes) === 0, '62-04: "+ Chapter" wrote thin scenes rows');
}
