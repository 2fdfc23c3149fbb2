import type { EvidenceLocator, Provenance } from '../../../../shared/types/facts/bible';
import type { QuoteSpan } from '../../../../shared/types/facts/citation';
import { getRawDatabase } from '../../database';
import { CITES_NOTHING } from '../../tables/checks';
import { recordFactChangesOn } from './factHistory';

/** Plain SQL that names few columns: a sweep works on files that have not been through the upgrade. */

const SWEEP_BY: Provenance = { who: 'tool', whoName: null, method: 'sweep' };

export interface SweptRow {
  id: string;
  factId: string;
  documentId: string | null;
  quote: string;
  charStart: number | null;
  charEnd: number | null;
}

export const listEvidenceAt = (locator: EvidenceLocator): SweptRow[] =>
  getRawDatabase()
    .prepare<[string], SweptRow>(
      `SELECT id, fact_id AS factId, document_id AS documentId, quote, char_start AS charStart, char_end AS charEnd
       FROM bible_fact_evidence WHERE locator = ? ORDER BY rowid`,
    )
    .all(locator);

export const readDocumentTexts = (): Map<string, string> =>
  new Map(getRawDatabase().prepare<[], [string, string]>('SELECT id, content FROM documents').raw().all());

/** The facts that would have no citation without their `chunk` rows. */
export const listFactsCitingOnlyChunks = () =>
  getRawDatabase()
    .prepare<[], { id: string; origin: string }>(
      `SELECT id, origin FROM bible_facts WHERE id IN (
         SELECT fact_id FROM bible_fact_evidence WHERE NOT ${CITES_NOTHING}
         GROUP BY fact_id HAVING min(locator = 'chunk'))`,
    )
    .all();

/** The evidence that a person has ruled on. */
export const listSettledEvidenceIds = (): string[] =>
  getRawDatabase()
    .prepare<[], string>("SELECT evidence_id FROM citation_review_queue WHERE state <> 'open' AND evidence_id NOT NULL")
    .pluck()
    .all();

/** What becomes of a row. The first passage takes its place; without any, it waits for a person with its claim. */
export interface Reclassification {
  row: SweptRow;
  hits: QuoteSpan[];
}

/** In one transaction, with History. `idOfPiece` names the row of each further passage, counted from 1. */
export function reclassifyEvidence(
  changes: readonly Reclassification[],
  idOfPiece: (rowId: string, piece: number) => string,
): void {
  const raw = getRawDatabase();
  const refuse = raw.prepare("UPDATE bible_fact_evidence SET locator = 'human_review' WHERE id = ?");
  const place = raw.prepare(
    `UPDATE bible_fact_evidence SET locator = 'recovered', quote = @quote, char_start = @charStart, char_end = @charEnd
     WHERE id = @id`,
  );
  const addPiece = raw.prepare(
    `INSERT INTO bible_fact_evidence
       (id, fact_id, document_id, chunk_id, candidate_id, quote, char_start, char_end, locator)
     SELECT @pieceId, fact_id, document_id, chunk_id, candidate_id, @quote, @charStart, @charEnd, 'recovered'
     FROM bible_fact_evidence WHERE id = @id`,
  );
  recordFactChangesOn(raw, SWEEP_BY, [...new Set(changes.map(({ row }) => row.factId))], () => {
    for (const { row, hits } of changes) {
      const [first, ...further] = hits;
      if (first) place.run({ ...first, id: row.id });
      else refuse.run(row.id);
      for (const [at, hit] of further.entries())
        addPiece.run({ ...hit, id: row.id, pieceId: idOfPiece(row.id, at + 1) });
    }
  });
}

/** Takes the claims of evidence that has been placed out of the open ones, and answers how many there were. */
export const markReviewsRecovered = (evidenceIds: readonly string[]): number =>
  getRawDatabase()
    .prepare(
      `UPDATE citation_review_queue
       SET state = 'recovered', resolved_char_start = placed.char_start, resolved_char_end = placed.char_end,
         updated_at = datetime('now')
       FROM bible_fact_evidence placed
       WHERE placed.id = evidence_id AND state = 'open' AND evidence_id IN (SELECT value FROM json_each(?))`,
    )
    .run(JSON.stringify(evidenceIds)).changes;
