import { modelsWithin, readerOf } from '../../../../shared/ai/modelNames';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { IngestionRun } from '../../../../shared/types/ingestion/ingestionRun';
import { deleteCandidates, insertCandidate, listCandidatesByDocument } from '../../../db/queries/ingestion/candidates';
import { getRunsForDocument } from '../../../db/queries/ingestion/ingestionRuns';
import { mergeItems } from './itemMerge';

/** What waits of this text from the same AI and on the same terms, and is as its reading brought it. */
function listUntouched(
  documentId: string,
  { id, provider, disposition }: IngestionRun,
  models: readonly string[],
): IngestionCandidate[] {
  const alike = getRunsForDocument(documentId).filter(
    (run) =>
      run.provider === provider && run.disposition === disposition && modelsWithin(run.modelsUsed, readerOf(models)),
  );
  const ends = new Map(alike.map((run) => [run.id, run.finishedAt ?? '']));
  return listCandidatesByDocument(documentId).filter(
    ({ status, sourceChunkId, runId, updatedAt }) =>
      status === 'pending' && sourceChunkId !== null && (runId === id || updatedAt <= (ends.get(runId ?? '') ?? '')),
  );
}

const chunksOf = (sourceChunkId: string | null, fields: IngestionCandidate['fieldProvenance'] = []): string[] =>
  [sourceChunkId, ...fields.map((entry) => entry.sourceChunkId)].flatMap((id) => id ?? []);

/**
 * Each part of a text brings its own people, and whoever is in ten of them would wait ten times. So the run that reads a
 * further part merges them as any reading does, in the order of the text, and all of it waits as one reading. Answers the
 * chunks that no candidate shows any longer.
 */
export function joinWaiting(
  run: IngestionRun,
  { documentId, models, passages }: { documentId: string; models: readonly string[]; passages: readonly StoredChunk[] },
): string[] {
  const places = new Map(passages.map(({ id }, place) => [id, place]));
  const placeOf = ({ sourceChunkId }: IngestionCandidate): number => places.get(sourceChunkId ?? '') ?? 0;
  const waiting = listUntouched(documentId, run, models).sort((one, other) => placeOf(one) - placeOf(other));
  const { merged } = mergeItems(
    waiting.map(({ sourceChunkId, fieldProvenance: fields, ...found }) => ({
      ...found,
      fields,
      chunkId: sourceChunkId ?? '',
    })),
  );
  deleteCandidates(waiting.map(({ id }) => id));
  // Under its own id, or a ruling that is on its way from the page would meet nothing.
  for (const { id, chunkId: sourceChunkId, fields: fieldProvenance, ...found } of merged) {
    insertCandidate({ ...found, documentId, sourceChunkId, fieldProvenance, runId: run.id }, id);
  }
  const shown = new Set(merged.flatMap(({ chunkId, fields }) => chunksOf(chunkId, fields)));
  const before = new Set(waiting.flatMap((one) => chunksOf(one.sourceChunkId, one.fieldProvenance)));
  return [...before].filter((id) => !shown.has(id));
}
