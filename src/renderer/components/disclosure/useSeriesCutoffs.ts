import type { AsOfCutoff } from '../../../shared/types/disclosure/disclosure';
import { type Request, useRequest } from '../../hooks/useRequest';

export interface SeriesCutoff extends AsOfCutoff {
  /** Absent in a series of one book. */
  bookTitle?: string;
}

async function listSeriesCutoffs(): Promise<SeriesCutoff[]> {
  const books = await taleweft.book.list();
  const ofBooks = books.map(async ({ id, title }) => {
    const { cutoffs } = await taleweft.disclosure.cutoffs(id);
    return books.length === 1 ? cutoffs : cutoffs.map((cutoff) => ({ ...cutoff, bookTitle: title }));
  });
  return (await Promise.all(ofBooks)).flat();
}

/** The ends of the chapters of all books, as they were written. */
export const useSeriesCutoffs = (): Request<SeriesCutoff[]> => useRequest(listSeriesCutoffs, []);

/** Every book has a chapter 1. */
export const labelInSeries = ({ bookTitle, label }: SeriesCutoff): string =>
  bookTitle === undefined ? label : `${bookTitle}, ${label}`;
