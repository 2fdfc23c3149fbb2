import { useState } from 'react';
import { arrangementOptions } from '../../../shared/disclosure/readingOrder';
import { useRequest } from '../../hooks/useRequest';
import { useArrangementLensStore } from '../../stores/arrangementLensStore';

export type ReaderLens = ReturnType<typeof useReaderLens>;

/** A manuscript is often read into a second book, beside the empty one that every series begins with. */
async function readBooks() {
  const books = await taleweft.book.list();
  for (const book of books.length > 1 ? books : []) {
    const { cutoffs } = await taleweft.disclosure.cutoffs(book.id);
    if (cutoffs.length > 0) return { books, opensOn: book };
  }
  return { books, opensOn: books[0] };
}

/** The book and the reading order of a view that reads as of a chapter, and the cut-offs that they offer. */
export function useReaderLens() {
  const books = useRequest(readBooks, []);
  const [chosenBookId, chooseBook] = useState<string | null>(null);
  const bookId = (books.data?.books.find(({ id }) => id === chosenBookId) ?? books.data?.opensOn)?.id ?? null;

  const arrangements = useRequest(async () => (bookId ? taleweft.disclosure.arrangements(bookId) : null), [bookId]);
  const { chosenFor, choose, clearBook } = useArrangementLensStore();
  // A choice that the picker no longer offers couldn't be taken back there, so it doesn't count.
  const { options } = arrangementOptions(arrangements.data ?? []);
  const arrangementId = options.find(({ id }) => id === chosenFor(bookId))?.id ?? null;

  const offering = useRequest(async () => {
    if (!bookId || !arrangements.data) return null;
    // Null would ask for the working arrangement, whose cut-offs are labelled by position.
    return arrangementId ? taleweft.disclosure.cutoffs(bookId, arrangementId) : taleweft.disclosure.cutoffs(bookId);
  }, [bookId, arrangementId, arrangements.data]);

  function chooseArrangement(id: string | null): void {
    if (bookId === null) return;
    if (id === null) clearBook(bookId);
    else choose(bookId, id);
  }

  const failed = [books, arrangements, offering].find(({ failure }) => failure !== null);
  return {
    books: books.data?.books ?? null,
    bookId,
    chooseBook,
    arrangements: arrangements.data,
    arrangementId,
    chooseArrangement,
    offering: offering.data,
    failure: failed?.failure ?? null,
    retry: failed?.reload,
  };
}
