import type { Database } from 'better-sqlite3';
import { QUOTES_WORDS } from '../../tables/checks';
import { reindex, type SearchedRows } from './rows';

/**
 * The texts from which something has entered the bible. Whoever waits from several of them is one entry, in a passage of the
 * first, so the others are known by what is quoted from them.
 */
const IN_BIBLE = `
  SELECT id FROM documents WHERE
    EXISTS (SELECT 1 FROM bible_fact_evidence WHERE document_id = documents.id AND ${QUOTES_WORDS}) OR
    id IN (
      SELECT source.document_id
      FROM ingestion_candidates candidate JOIN ingestion_chunks source ON source.id = candidate.source_chunk_id
      WHERE candidate.promoted_at IS NOT NULL)`;

/** An earlier draft, and those before it, can be searched until a later one can. */
const OUTDATED = `
  WITH RECURSIVE outdated(id) AS (
    SELECT id FROM documents WHERE replaced_by IN (${IN_BIBLE})
    UNION SELECT earlier.id FROM documents earlier JOIN outdated ON earlier.replaced_by = outdated.id)
  SELECT id FROM outdated`;

/** A text can be searched once something that was read from it has entered the bible, and then all of it. */
export const SEARCHED_PROSE: SearchedRows = {
  type: 'prose',
  contents: `SELECT chunk.id AS key, document.title || ' — passage ' || (chunk.ordinal + 1) AS title, chunk.text AS body
     FROM ingestion_chunks chunk JOIN documents document ON document.id = chunk.document_id
     WHERE document.id IN (${IN_BIBLE}) AND document.id NOT IN (${OUTDATED})`,
  // A passage never changes, and to compare all of a manuscript would take longer than the rest.
  isSameBody: 'octet_length(body) = octet_length(held.c3)',
};

export const backfillProseSearchIndex = (raw: Database): void => reindex(raw, SEARCHED_PROSE);
