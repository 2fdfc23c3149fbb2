import { beforeEach, expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import {
  candidateProducersByChunk,
  countApprovedUnpromotedByType,
  countCandidatesByChunk,
  deletePendingCandidatesByChunks,
  deletePendingCandidatesForModels,
  getCandidate,
  insertCandidate,
  listAllCandidates,
  listApprovedUnpromotedCandidates,
  markCandidatePromoted,
  updateCandidate,
  updateCandidateStatus,
  updateCandidateStatusBulk,
} from '../../../../../src/main/db/queries/ingestion/candidates';
import type { CandidateInput } from '../../../../../src/shared/types/ingestion/candidate';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();
beforeEach(() => {
  getRawDatabase().exec(`
    INSERT INTO documents (id, title, content, content_hash) VALUES ('salt', 'Salt', 'ab', 'hash');
    INSERT INTO ingestion_chunks (id, document_id, ordinal, char_start, char_end, text, chunk_hash)
      VALUES ('first', 'salt', 0, 0, 1, 'a', 'a'), ('second', 'salt', 1, 1, 2, 'b', 'b');
    INSERT INTO ingestion_runs (id, kind, started_at, models_used)
      VALUES ('alone', 'ingest', '', '["small"]'), ('both', 'ingest', '', '["small","large"]'), ('odd', 'ingest', '', '{')`);
});

const propose = (title: string, more: Partial<CandidateInput> = {}): string =>
  insertCandidate({
    title,
    candidateType: 'character',
    qualityGrade: 'high',
    relevanceGrade: 'high',
    documentId: 'salt',
    sourceChunkId: 'first',
    ...more,
  });

const titles = (): string[] =>
  listAllCandidates()
    .map(({ title }) => title)
    .sort();

test('an edit changes what it names of one candidate, and never the status', () => {
  const fieldProvenance = [{ field: 'age', origin: 'revealed', confidence: 'high', quote: 'at forty' } as const];
  const mara = propose('Mara', { payload: { age: '40' }, fieldProvenance });
  propose('Ivo');
  updateCandidate(mara, { title: 'Mara Venn', ...{ status: 'approved' } });
  const noted = [...fieldProvenance, { field: 'title', correctedFrom: 'Mara' }];
  const kept = { payload: { age: '40' }, status: 'pending', runId: null };
  expect(getCandidate(mara)).toMatchObject({ ...kept, fieldProvenance: noted });
  expect(titles()).toEqual(['Ivo', 'Mara Venn']);
});

test('a candidate is offered to promotion once, however often it is approved', () => {
  const [mara, ivo] = [propose('Mara'), propose('Ivo'), propose('Undecided')];
  const unknown = Array.from({ length: 40_000 }, String);
  expect(updateCandidateStatusBulk([mara, ivo, ...unknown], 'approved')).toBe(2);
  markCandidatePromoted(mara);
  updateCandidateStatus(mara, 'pending');
  updateCandidateStatus(mara, 'approved');
  expect(listApprovedUnpromotedCandidates().map(({ id }) => getCandidate(id)?.title)).toEqual(['Ivo']);
  expect(countApprovedUnpromotedByType()).toEqual(new Map([['character', 1]]));
});

test('a new reading takes back only what is pending in its chunks, and by models only what they read alone', () => {
  propose('alone', { runId: 'alone' });
  propose('approved', { runId: 'alone', status: 'approved' });
  propose('elsewhere', { runId: 'alone', sourceChunkId: 'second' });
  for (const runId of ['both', 'odd', 'gone', null]) propose(String(runId), { runId });

  expect(deletePendingCandidatesForModels(['first'], [' '])).toBe(0);
  expect(deletePendingCandidatesForModels(['first'], [' SMALL '])).toBe(1);
  expect(titles()).not.toContain('alone');
  expect(deletePendingCandidatesByChunks(['first'])).toBe(4);
  expect(titles()).toEqual(['approved', 'elsewhere']);
});

test('a chunk knows its candidates and each run that made them', () => {
  for (const runId of ['alone', 'alone', 'both']) propose('Mara', { runId, status: 'rejected' });
  propose('Ivo', { sourceChunkId: 'second' });
  propose('Without a chunk', { sourceChunkId: null });
  expect(Object.fromEntries(countCandidatesByChunk('salt'))).toEqual({ first: 3, second: 1 });
  expect(Object.fromEntries(candidateProducersByChunk('salt'))).toEqual({
    first: [['small'], ['small', 'large']],
    second: [null],
  });
});
