import { changeSeries, type Scratch } from './harness';
import { BOOK_TEXT, QUOTES } from './installation';

/** Four more passages, which with her own make a dossier. */
export const citeMaraOften = (at: Scratch) =>
  changeSeries(
    at.main,
    ...['Mara Voss', 'the pilot', 'the harbour', 'eleven years'].map((quote) => {
      const start = BOOK_TEXT.indexOf(quote);
      return `INSERT INTO bible_fact_evidence (id, fact_id, document_id, quote, char_start, char_end)
        SELECT '${quote}', fact_id, document_id, '${quote}', ${start}, ${start + quote.length}
        FROM bible_fact_evidence WHERE quote = '${QUOTES.pilot}'`;
    }),
  );
