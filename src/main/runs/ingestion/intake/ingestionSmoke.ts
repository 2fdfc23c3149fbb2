/*
 * Takes a manuscript file through ingestion, chunking and the approval of one candidate, and
 * checks after each step what the database gives back. Each step works on rows that the one before
 * has stored: the document supplies the content to chunk, and the first chunk becomes the source
 * of the candidate. The test of the search index comes last, when all of these rows exist and
 * could have leaked into it.
 */
import { sliceByCodepoint } from '../../../../shared/common/codePoints';
import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { StoredDocument } from '../../../../shared/types/ingestion/document';
import type { CandidateStatus } from '../../../../shared/types/ingestion/ingestion';
import { getDocument, listDocuments } from '../../../db/queries/facts/documents';
import { getCandidate, listCandidatesByStatus, updateCandidateStatus } from '../../../db/queries/ingestion/candidates';
import { getChunk, insertChunks, listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { chunkDocument } from '../../../services/ingestion/intake/chunker';
import { ingestSourceFile } from '../../../services/ingestion/intake/intake';
import { CLOSINGS } from '../../kit/closings';
import { must, selfCheck } from '../../kit/selfCheck';
import { seedCandidate } from '../kit/seeds';
import { mustBeUnsearchable, SECTIONS, withManuscript, zephyrwoodWith } from '../kit/zephyrwood';

const { origins, conversation, moreConversation, musings } = SECTIONS;
/**
 * Both conversation parts are joined into one section, which gives the chunker a longer transcript
 * to recognise.
 */
const MANUSCRIPT = zephyrwoodWith(origins, `${conversation}\n${moreConversation}`, musings);

function checkIntake(file: string): StoredDocument {
  const first = ingestSourceFile(file);
  must(first.isNew, 'first ingest should report isNew=true');
  const document = getDocument(first.documentId);
  if (!document) throw new Error('document row not created');
  must(/^[0-9a-f]{64}$/.test(document.contentHash), 'content_hash is not a sha256 hex');
  // Spreading counts codepoints, where length would count an emoji as two or more units. The chunk
  // offsets depend on the same measure.
  must(document.codepointLength === [...document.content].length, 'codepoint_length mismatch');

  // The file hasn't changed, so the second pass must find the stored document and return its id.
  // The count of one also relies on the series having been empty before.
  const second = ingestSourceFile(file);
  must(!second.isNew && second.documentId === document.id, 're-ingest of identical content was not idempotent');
  must(listDocuments().length === 1, 're-ingest created a duplicate document row');
  return document;
}

function checkChunks({ id, content }: StoredDocument): StoredChunk[] {
  // The limits are very small so that even a short manuscript gives several chunks. With a single
  // one the checks of order and offsets would show little.
  const drafts = chunkDocument(content, { maxTokens: 20, overlapTokens: 5 });
  must(drafts.length > 1, 'expected more than one chunk');
  must(insertChunks(id, drafts) === drafts.length, 'insertChunks count mismatch');
  const chunks = listChunksByDocument(id);
  must(chunks.length === drafts.length, 'listChunksByDocument count mismatch');
  // Ordinals must run from 0 without gaps and the listing must follow them, so position and
  // ordinal are compared directly. The offsets are tested on the stored rows, which also covers
  // their way through the database.
  chunks.forEach(({ ordinal, chunkHash, charStart, charEnd, text }, index) => {
    must(ordinal === index, `chunk ordinals not contiguous at ${index}`);
    must(chunkHash !== '', 'chunk_hash missing');
    must(
      sliceByCodepoint(content, charStart, charEnd) === text,
      `chunk ${index} provenance offsets do not slice the source exactly`,
    );
  });
  return chunks;
}

function checkCandidate(documentId: string, sourceChunkId: string | undefined): void {
  const payload = { name: 'Mara', role: 'courier' };
  const id = seedCandidate('character', 'Mara', payload, { documentId, sourceChunkId, status: 'pending' });
  // Queries anew on each call, so the same helper shows the state before and after the approval.
  const isListed = (status: CandidateStatus): boolean => listCandidatesByStatus(status).some((row) => row.id === id);
  must(isListed('pending'), 'candidate not found under pending');
  const stored = getCandidate(id);
  must(stored?.payload.name === 'Mara', 'candidate payload JSON did not round-trip');
  // Walks the chain from the stored candidate and not from the arguments, so a source chunk lost
  // on saving is noticed.
  must(
    getChunk(stored?.sourceChunkId)?.documentId === documentId,
    'candidate provenance (candidate → chunk → document) did not resolve',
  );
  updateCandidateStatus(id, 'approved');
  // Both lists are checked, since a candidate must leave the old status as well as appear under
  // the new one.
  must(!isListed('pending'), 'candidate still pending after approval');
  must(isListed('approved'), 'candidate not found under approved after status update');
}

export const runIngestionSmoke = () =>
  selfCheck({ name: 'INGEST_SMOKE', closing: CLOSINGS.summary }, () =>
    withManuscript('kelmo-ingest-smoke.md', MANUSCRIPT, (file) => {
      const document = checkIntake(file);
      const chunks = checkChunks(document);
      // Depends on the conversation section of MANUSCRIPT, the part meant to be marked as a
      // transcript.
      const transcripts = chunks.filter(({ segmentKind }) => segmentKind === 'transcript').length;
      must(transcripts > 0, 'chunker did not detect the transcript section');
      checkCandidate(document.id, chunks[0]?.id);
      mustBeUnsearchable(
        'firewall breach: a staging term is searchable via search_index',
        'firewall breach: search_index is non-empty after ingestion',
      );
      return `1 document, ${chunks.length} chunks [${transcripts} transcript], 1 candidate pending→approved; provenance offsets round-trip; staging firewall intact`;
    }),
  );
