import type { Steps } from '../../../../shared/common/steps';
import type { CandidateInput } from '../../../../shared/types/ingestion/candidate';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import { listCandidatesByDocument, withoutQuotes } from '../../../db/queries/ingestion/candidates';
import { getChunk } from '../../../db/queries/ingestion/ingestionChunks';
import { identitiesOf } from '../findings/corrections';
import { identityKey } from '../findings/itemMerge';
import { openEarlierRulings } from './earlierRulings';
import { chunksOf } from './joinWaiting';
import { openChapters } from './takeOverWaiting';

interface Part {
  documentId: string;
  runId: string | null;
  /** Its passages that have a new answer. */
  read: ReadonlySet<string>;
}

/**
 * Where passages differ, a finding quotes only the value that stands. Once the chapter that told it comes back without it, the
 * other chapters of the book say what stands instead: this answers what they were found to tell of the same.
 */
export function* findToldBeside(part: Part, answersBeside: () => Iterable<ChunkExtraction>): Steps<CandidateInput[]> {
  const { documentId, runId, read } = part;
  const replaced = listCandidatesByDocument(documentId).filter(
    ({ status, sourceChunkId, fieldProvenance }) =>
      status === 'pending' && chunksOf(sourceChunkId, fieldProvenance).some((id) => read.has(id)),
  );
  const subjects = new Set(replaced.flatMap(identitiesOf));
  if (subjects.size === 0) return [];
  const rulingOn = yield* openEarlierRulings(part);
  const shownIn = new Map<string, ReturnType<typeof openChapters>>();
  const told: CandidateInput[] = [];
  for (const { id: sourceChunkId, items } of answersBeside()) {
    yield;
    const found = items.filter((item) => subjects.has(identityKey(item)));
    const passage = found.length > 0 && getChunk(sourceChunkId);
    if (!passage) continue;
    const isShown = shownIn.get(passage.documentId) ?? openChapters(passage.documentId);
    shownIn.set(passage.documentId, isShown);
    for (const one of found) {
      const fieldProvenance = (one.fields ?? []).map((entry) => ({ ...entry, sourceChunkId }));
      const shown = withoutQuotes({ ...one, fieldProvenance }, ({ quote }) => !isShown(passage, quote));
      if (shown.fieldProvenance.length === 0) continue;
      const { item, ruling } = yield* rulingOn({ ...one, payload: shown.payload, fields: shown.fieldProvenance });
      const { fields, ...finding } = item;
      if (!ruling) told.push({ ...finding, documentId, runId, sourceChunkId, fieldProvenance: fields });
    }
  }
  return told;
}
