import type { CandidateInput } from '../../../../shared/types/ingestion/candidate';
import type { ChunkTriageLabels } from '../../../../shared/types/ingestion/chunk';
import type { CandidateType } from '../../../../shared/types/ingestion/extraction';
import {
  insertCandidate,
  listCandidatesByStatus,
  updateCandidateStatusBulk,
} from '../../../db/queries/ingestion/candidates';
import {
  countChunks,
  insertChunks,
  listChunksByDocument,
  updateChunkTriage,
} from '../../../db/queries/ingestion/ingestionChunks';
import { chunkDocument } from '../../../services/ingestion/intake/chunker';
import { storeText } from '../../kit/citedText';

/** Documents and candidates as a reading would have left them. */

const WORTH_READING: ChunkTriageLabels = {
  type: 'book_prose',
  worth: 'high',
  bookRelevance: 'high',
  stage: 'llm',
  confidence: 1,
};

/** Stores a text with its chunks, each labelled worth reading unless `triaged` is false, and answers its id. */
export function seedDocument(title: string, text: string, hash = `hash of ${title}`, { triaged = true } = {}): string {
  const { id } = storeText(title, text, hash);
  if (countChunks(id) === 0) insertChunks(id, chunkDocument(text));
  if (triaged) for (const chunk of listChunksByDocument(id)) updateChunkTriage(chunk.id, WORTH_READING);
  return id;
}

/** The id of the first chunk of a document that holds the phrase. */
export function chunkHolding(documentId: string, phrase: string): string {
  const chunk = listChunksByDocument(documentId).find(({ text }) => text.includes(phrase));
  if (!chunk) throw new Error(`fixture broken: no chunk holds "${phrase}"`);
  return chunk.id;
}

/** An approved candidate, graded high, unless `more` says otherwise. Answers its id. */
export const seedCandidate = (
  candidateType: CandidateType,
  title: string,
  payload: Record<string, unknown>,
  more: Partial<CandidateInput> = {},
): string =>
  insertCandidate({
    candidateType,
    title,
    payload,
    qualityGrade: 'high',
    relevanceGrade: 'high',
    status: 'approved',
    ...more,
  });

/** Answers how many there were. */
export const approveAllPending = (): number =>
  updateCandidateStatusBulk(
    listCandidatesByStatus('pending').map(({ id }) => id),
    'approved',
  );
