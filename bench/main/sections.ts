import { getRawDatabase } from '../../src/main/db/database';
import { listBooks } from '../../src/main/db/queries/sections/books';
import { listSectionsForBook } from '../../src/main/db/queries/sections/sections';
import { withCopyOfSeries } from '../../src/main/runs/kit/realSeries';
import { show, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { medianMs } from '../kit/timing';

/** The chapters of a book of 150,000 words, each with its text. */
export const measure = (): Promise<void> =>
  withCopyOfSeries(longSeries(), async () => {
    const bookId = listBooks()[0]?.id ?? '';
    const text = getRawDatabase().prepare('SELECT content FROM documents LIMIT 1');
    show(
      within(30, "listing a book's chapters"),
      await medianMs(9, () => listSectionsForBook(bookId)),
      await medianMs(9, () => text.get()),
    );
  });
