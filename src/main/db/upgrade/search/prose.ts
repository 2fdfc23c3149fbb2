import type { Database } from 'better-sqlite3';
import { reindex } from './rows';

/** The manuscript can be searched once something that was read from it has entered the bible, and then all of it. */
export function backfillProseSearchIndex(raw: Database): void {
  reindex(
    raw,
    'prose',
    `SELECT chunk.id AS key, document.title || ' — passage ' || (chunk.ordinal + 1) AS title, chunk.text AS body
     FROM ingestion_chunks chunk JOIN documents document ON document.id = chunk.document_id
     WHERE document.id IN (
       SELECT source.document_id
       FROM ingestion_candidates candidate JOIN ingestion_chunks source ON source.id = candidate.source_chunk_id
       WHERE candidate.promoted_at IS NOT NULL)`,
  );
}
