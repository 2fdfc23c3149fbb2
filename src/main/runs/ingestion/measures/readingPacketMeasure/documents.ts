import { CHARS_PER_TOKEN } from '../../../../../shared/ingestion/chunkSize';
import type { RawDatabase } from '../../../../db/database';

export const tokensIn = (characters: number): number => Math.round(characters / CHARS_PER_TOKEN);

interface DocumentRow {
  id: string;
  title: string;
  hash: string;
  characters: number;
  passages: number;
  passageTokens: number;
  chapters: number;
  biggestChapter: number;
}

const DOCUMENTS = `SELECT id, title, content_hash AS hash, length(content) AS characters,
    (SELECT count(*) FROM ingestion_chunks WHERE document_id = d.id) AS passages,
    (SELECT total(token_estimate) FROM ingestion_chunks WHERE document_id = d.id) AS passageTokens,
    (SELECT count(char_start) FROM chapters WHERE document_id = d.id) AS chapters,
    (SELECT ifnull(max(char_end - char_start), 0) FROM chapters WHERE document_id = d.id) AS biggestChapter
  FROM documents d ORDER BY rowid`;

const READINGS_OF_TEXT = `SELECT r.provider, r.models_used AS models, r.started_at AS at, r.chunks_submitted AS submitted, r.state
  FROM ingestion_runs r JOIN documents d ON d.id = r.document_id
  WHERE r.kind = 'ingest' AND d.content_hash = ? ORDER BY r.started_at DESC`;

const COUNTED_READINGS = `SELECT provider, chunks_submitted AS chunks, output_tokens AS outputTokens FROM ingestion_runs
  WHERE kind = 'ingest' AND document_id = ? AND chunks_submitted > 0 AND output_tokens > 0`;

/** How many tokens each reading answered for a token of text. */
function ratiosOf(raw: RawDatabase, series: string, { id, passages, passageTokens }: DocumentRow) {
  if (passageTokens === 0) return [];
  const readings = raw.prepare<[string], { provider: string; chunks: number; outputTokens: number }>(COUNTED_READINGS);
  return readings.all(id).map(({ provider, chunks, outputTokens }) => {
    const textTokens = Math.round(chunks * (passageTokens / passages));
    return { series, provider, chunks, textTokens, outputTokens, ratio: outputTokens / textTokens };
  });
}

export const measureDocuments = (raw: RawDatabase, series: string, { withRuns }: { withRuns: boolean }) =>
  raw
    .prepare<[], DocumentRow>(DOCUMENTS)
    .all()
    .map((row) => ({
      document: {
        series,
        title: row.title.slice(0, 50),
        tokens: tokensIn(row.characters),
        passages: row.passages,
        passageTokens: row.passageTokens,
        chapters: row.chapters,
        biggestChapterTokens: tokensIn(row.biggestChapter),
        history: withRuns ? raw.prepare(READINGS_OF_TEXT).all(row.hash) : [],
      },
      ratios: withRuns ? ratiosOf(raw, series, row) : [],
    }));

export type MeasuredDocument = ReturnType<typeof measureDocuments>[number];
