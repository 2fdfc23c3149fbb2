import { getRawDatabase, readSeriesFile } from '../../database';
import { columnsOf } from '../../upgrade/probes';
import { parseRunModels } from './candidates';

// Reads any series by its path. One that has not been opened for long has an earlier shape, hence the plain SQL.

const NEEDED = ['provider', 'models_used', 'started_at', 'chunks_submitted', 'kind'];

export interface RecordedRead {
  contentHash: string;
  title: string;
  provider: string;
  models: string[];
  startedAt: string;
  /** Null when the run recorded no count. */
  passages: number | null;
}

/** The readings in which something was sent, of one text or of all. One that was broken off has not read its text. */
export function listRecordedReads(dbPath: string, contentHash?: string): RecordedRead[] {
  return readSeriesFile(dbPath, () => {
    const raw = getRawDatabase();
    const columns = columnsOf(raw, 'ingestion_runs');
    if (columns.size === 0) return [];
    if (!NEEDED.every((column) => columns.has(column))) {
      throw new Error('this series has not been opened since an update; open it once to include it');
    }
    return raw
      .prepare<[{ hash: string | null }], Omit<RecordedRead, 'models'> & { models: unknown }>(
        `SELECT document.content_hash AS contentHash, document.title, run.provider, run.models_used AS models,
           coalesce(run.started_at, '') AS startedAt, run.chunks_submitted AS passages
         FROM ingestion_runs run JOIN documents document ON document.id = run.document_id
         WHERE run.kind = 'ingest' AND run.chunks_submitted IS NOT 0
           AND (run.state = 'done' OR (run.state = 'running' AND run.chunks_submitted > 0))
           AND (:hash IS NULL OR document.content_hash = :hash)
         ORDER BY run.rowid`,
      )
      .all({ hash: contentHash ?? null })
      .map((run) => ({ ...run, models: [...new Set(parseRunModels(run.models))] }));
  });
}
