import { getRawDatabase, type RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';

export interface PayoffPlace {
  setup: string;
  /** The number of the payoff's chapter; 0 while it has none. */
  chapter: number;
  /** Whose chapter that is; null where no chapter is quoted for the setup. */
  bookId: string | null;
}

const payoffPlaces = perConnection((raw: RawDatabase) =>
  raw.prepare<[], PayoffPlace>(
    `SELECT setup, payoff_chapter AS chapter, (
       SELECT chapter.book_id FROM bible_facts AS fact
       JOIN bible_fact_evidence AS quote ON quote.fact_id = fact.id
       JOIN chapters AS chapter ON chapter.document_id = quote.document_id
         AND chapter.char_start < quote.char_end AND chapter.char_end > quote.char_start
       JOIN books AS book ON book.id = chapter.book_id
       WHERE fact.subject_kind = 'setup_payoff' AND fact.subject_ref = setup
       ORDER BY fact.field = 'payoff' DESC, chapter.number = payoff_chapter DESC, book.number DESC LIMIT 1
     ) AS bookId
     FROM setup_payoffs ORDER BY rowid`,
  ),
);

/**
 * Every book counts its chapters from 1, and a payoff keeps only a number. So its book is the one that the payoff is quoted
 * from, or else the setup.
 */
export const listPayoffPlaces = (): PayoffPlace[] => payoffPlaces(getRawDatabase()).all();
