import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import {
  insertCandidate,
  listCandidatesByDocument,
  updateCandidateStatusBulk,
} from '../../../db/queries/ingestion/candidates';
import { listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { type ChapterText, findAlike } from '../chapters/pairChapters';
import { sentencesOf } from '../chapters/sharedSentences';

/** Finds the passage of a text that says what one of an earlier draft says. */
function createPassageFinder(documentId: string): (passage: StoredChunk) => string | undefined {
  const wordsOf = ({ id, text }: StoredChunk): ChapterText & { id: string } => ({
    id,
    titles: [],
    sentences: sentencesOf(text),
  });
  const passages = listChunksByDocument(documentId);
  const idsByHash = new Map(passages.map(({ chunkHash, id }) => [chunkHash, id]));
  const words = passages.map(wordsOf);
  return (passage) => idsByHash.get(passage.chunkHash) ?? findAlike(wordsOf(passage), words)?.id;
}

/**
 * What waits for the author from the drafts that a text has replaced goes over to the text's own passages, where a new
 * answer withdraws it like that of an earlier reading. The old passages keep it as superseded: it shows that they were read.
 */
export function takeOverWaiting(documentId: string): void {
  for (const draft of listEarlierDrafts(documentId)) {
    const waiting = listCandidatesByDocument(draft).filter(({ status }) => status === 'pending');
    if (waiting.length === 0) continue;
    const find = createPassageFinder(documentId);
    const nextIds = new Map(listChunksByDocument(draft).map((passage) => [passage.id, find(passage)]));
    const moved = waiting.flatMap(({ id, fieldProvenance, ...candidate }) => {
      const sourceChunkId = nextIds.get(candidate.sourceChunkId ?? '');
      if (!sourceChunkId) return [];
      const quoted = fieldProvenance.map((entry) => ({
        ...entry,
        sourceChunkId: nextIds.get(entry.sourceChunkId ?? '') ?? entry.sourceChunkId,
      }));
      insertCandidate({ ...candidate, documentId, sourceChunkId, fieldProvenance: quoted });
      return id;
    });
    updateCandidateStatusBulk(moved, 'superseded');
  }
}
