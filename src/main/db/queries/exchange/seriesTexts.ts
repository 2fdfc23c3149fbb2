import { decodeList } from '../../../../shared/common/storedValues';
import { readCollectionSettings } from '../../../../shared/exchange/manifest';
import type {
  CollectionSettings,
  SeriesRead,
  SeriesReadFacts,
  SeriesText,
} from '../../../../shared/types/exchange/exchange';
import { getRawDatabase, readSeriesFile } from '../../database';
import { columnsOf, tableExists } from '../../upgrade/probes';

// These read any series by its path. One that has not been opened for long has an earlier shape, hence the plain SQL.

function listTexts(): SeriesText[] {
  return getRawDatabase()
    .prepare<[], SeriesText>(
      `SELECT title, content_hash AS contentHash, coalesce(length(CAST(content AS BLOB)), 0) AS bytes
       FROM documents WHERE content_hash <> '' ORDER BY created_at, title`,
    )
    .all();
}

/** The runs in which a model that has a name was sent some of a text. */
function listReads(): SeriesRead[] {
  const raw = getRawDatabase();
  const columns = columnsOf(raw, 'ingestion_runs');
  if (!['provider', 'models_used', 'started_at', 'document_id'].every((column) => columns.has(column))) return [];
  const conditions = ["run.provider <> ''"];
  if (columns.has('kind')) conditions.push("run.kind = 'ingest'");
  if (columns.has('chunks_submitted')) conditions.push('coalesce(run.chunks_submitted, 1) > 0');
  const isName = (model: unknown): model is string => typeof model === 'string' && model !== '';
  return raw
    .prepare<[], Omit<SeriesRead, 'models'> & { models: unknown }>(
      `SELECT run.provider, run.models_used AS models, coalesce(run.started_at, '') AS startedAt,
         document.content_hash AS contentHash
       FROM ingestion_runs run LEFT JOIN documents document ON document.id = run.document_id
       WHERE ${conditions.join(' AND ')} ORDER BY run.started_at`,
    )
    .all()
    .map((run) => ({ ...run, models: decodeList(run.models).filter(isName) }))
    .filter(({ models }) => models.length > 0);
}

export function readSeriesReadFacts(dbPath: string): SeriesReadFacts {
  return readSeriesFile(dbPath, () => {
    const reads = listReads();
    return { models: [...new Set(reads.flatMap(({ models }) => models))], reads, texts: listTexts() };
  });
}

/** Those of the lower-case `hashes` whose text the series holds. */
export function listHeldHashes(dbPath: string, hashes: string[]): string[] {
  return readSeriesFile(dbPath, () =>
    getRawDatabase()
      .prepare<[string], string>(
        'SELECT DISTINCT lower(content_hash) FROM documents WHERE lower(content_hash) IN (SELECT value FROM json_each(?))',
      )
      .pluck()
      .all(JSON.stringify(hashes)),
  );
}

/** Null for a series that didn't arrive as a collection. */
export function readInstalledCollection(dbPath: string): CollectionSettings | null {
  return readSeriesFile(dbPath, () => {
    const raw = getRawDatabase();
    if (!tableExists(raw, 'collection_info')) return null;
    const json = raw.prepare<[], string>('SELECT settings_json FROM collection_info WHERE id = 1').pluck().get();
    return json === undefined ? null : readCollectionSettings(JSON.parse(json));
  });
}
