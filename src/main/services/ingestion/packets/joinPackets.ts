import { PASTED_READ_PROVIDER } from '../../../../shared/ai/constants';
import { modelsWithin, readerOf } from '../../../../shared/ai/modelNames';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { IngestionRun } from '../../../../shared/types/ingestion/ingestionRun';
import { deleteCandidates, insertCandidate, listCandidatesByDocument } from '../../../db/queries/ingestion/candidates';
import { getRunsForDocument } from '../../../db/queries/ingestion/ingestionRuns';
import { mergeItems } from '../reading/itemMerge';

/** What waits of this text from the same AI and on the same terms, and is as its packet brought it. */
function listUntouched(documentId: string, { id, modelsUsed, disposition }: IngestionRun): IngestionCandidate[] {
  const alike = getRunsForDocument(documentId).filter(
    (run) =>
      run.provider === PASTED_READ_PROVIDER &&
      run.disposition === disposition &&
      modelsWithin(run.modelsUsed, readerOf(modelsUsed)),
  );
  const ends = new Map(alike.map((run) => [run.id, run.finishedAt ?? '']));
  return listCandidatesByDocument(documentId).filter(
    ({ status, runId, updatedAt }) =>
      status === 'pending' && (runId === id || updatedAt <= (ends.get(runId ?? '') ?? '')),
  );
}

/**
 * Each packet brings its own people, and whoever is in ten of them would wait ten times. So the run that answers the last
 * packet merges them as any reading does, in the order of the text, and all of it waits as one reading.
 */
export function joinPackets(run: IngestionRun, documentId: string, passages: readonly StoredChunk[]): void {
  const places = new Map(passages.map(({ id }, place) => [id, place]));
  const placeOf = ({ sourceChunkId }: IngestionCandidate): number => places.get(sourceChunkId ?? '') ?? 0;
  const waiting = listUntouched(documentId, run).sort((one, other) => placeOf(one) - placeOf(other));
  const { merged } = mergeItems(
    waiting.map(({ sourceChunkId, fieldProvenance: fields, ...found }) => ({
      ...found,
      fields,
      chunkId: sourceChunkId ?? '',
    })),
  );
  deleteCandidates(waiting.map(({ id }) => id));
  for (const { chunkId: sourceChunkId, fields: fieldProvenance, ...found } of merged) {
    insertCandidate({ ...found, documentId, sourceChunkId, fieldProvenance, runId: run.id });
  }
}
