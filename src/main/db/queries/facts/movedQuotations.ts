import { and, inArray, isNotNull, ne } from 'drizzle-orm';
import { isVerbatim } from '../../../../shared/facts/evidence';
import { EVIDENCE_LOCATORS, type Provenance } from '../../../../shared/types/facts/bible';
import type { QuoteSpan } from '../../../../shared/types/facts/citation';
import { getDatabase, getRawDatabase, type RawDatabase, schema } from '../../database';
import { perConnection } from '../../perConnection';
import { idsIn } from '../common/idLists';
import { recordFactChanges } from './bibleFacts';

/** Quotations that follow their words into a later draft. No row is added or dropped: their number steers readings. */

const { bibleFactEvidence } = schema;

const BY_DRAFT: Provenance = { who: 'tool', whoName: null, method: 'derived' };

export interface Quotation extends QuoteSpan {
  id: string;
  factId: string;
  documentId: string;
  chunkId: string | null;
}

/** Those in the words of the texts themselves. */
export function listQuotations(documentIds: readonly string[]): Quotation[] {
  const { id, factId, documentId, chunkId, quote, charStart, charEnd, locator } = bibleFactEvidence;
  return getDatabase()
    .select({ id, factId, documentId, chunkId, quote, charStart, charEnd })
    .from(bibleFactEvidence)
    .where(
      and(
        inArray(documentId, idsIn(documentIds)),
        inArray(locator, EVIDENCE_LOCATORS.filter(isVerbatim)),
        ne(quote, ''),
        isNotNull(charStart),
      ),
    )
    .all() as Quotation[];
}

const placeQuotation = perConnection((raw: RawDatabase) =>
  raw.prepare<[Quotation]>(
    `UPDATE bible_fact_evidence SET document_id = @documentId, chunk_id = @chunkId, quote = @quote,
       char_start = @charStart, char_end = @charEnd
     WHERE id = @id`,
  ),
);

/** A fact's History tells of it where the words are others now, and not where they only stand elsewhere. */
export function moveQuotations(moves: readonly { from: Quotation; to: Quotation }[]): void {
  const reworded = moves.filter(({ from, to }) => from.quote !== to.quote).map(({ to }) => to.factId);
  recordFactChanges(BY_DRAFT, [...new Set(reworded)], () => {
    const place = placeQuotation(getRawDatabase());
    for (const { to } of moves) place.run(to);
  });
}
