/*
 * Checks how facts are traced back to the ingestion runs that produced them. The path goes from a
 * fact's evidence to a candidate and from there to its run. When that path breaks, the runs that
 * read the same document are offered instead and marked as a fallback. The test sets up runs,
 * candidates and facts first, then resolves all facts in one batch and compares the answers.
 */
import { expect, test } from 'vitest';
import { getDatabase, getRawDatabase, schema } from '../../../../src/main/db/database';
import { upsertFact } from '../../../../src/main/db/queries/facts/bibleFacts';
import { insertDocumentIfNew } from '../../../../src/main/db/queries/facts/documents';
import { resolveFactIngestProvenanceBatch } from '../../../../src/main/services/facts/factIngestProvenance';
import { openEmptySeries } from '../../emptySeries';

test('facts are traced to their readings, and a mere guess is marked as one', () => {
  openEmptySeries();
  const text = { content: 'Tide', contentHash: 'tide', byteSize: 4, codepointLength: 4 };
  const documentId = insertDocumentIfNew({ title: 'Tide', ...text }).id;
  const { ingestionCandidates, ingestionRuns } = schema;
  const startedAt = {
    may: '2026-05-01T00:00:00.000Z',
    june: '2026-06-01T00:00:00.000Z',
    idle: '2026-07-01T00:00:00.000Z',
  };
  // The idle run is the newest but submitted no chunks, so it must not turn up among the fallback
  // runs.
  for (const id of ['may', 'june', 'idle'] as const) {
    const chunksSubmitted = id === 'idle' ? 0 : 9;
    const run = {
      id,
      documentId,
      kind: 'ingest',
      startedAt: startedAt[id],
      chunksSubmitted,
      modelsUsed: '["small","large",7]',
    };
    getDatabase().insert(ingestionRuns).values(run).run();
  }
  // Two candidates lead nowhere in different ways: one records no run, the other names a run that
  // does not exist.
  for (const [id, runId] of [
    ['byMay', 'may'],
    ['byJune', 'june'],
    ['byNobody', null],
    ['byLost', 'gone'],
  ] as const) {
    getDatabase().insert(ingestionCandidates).values({ id, runId, documentId, candidateType: 'character' }).run();
  }
  // This candidate has no run of its own. Its payload names the candidate it was consolidated
  // from, and the run is found through that one.
  const payload = JSON.stringify({ consolidated_from: [{ candidateId: 'byMay' }] });
  getDatabase().insert(ingestionCandidates).values({ id: 'joined', payload, candidateType: 'character' }).run();
  const factFrom = (subjectRef: string, ...candidates: string[]) =>
    upsertFact({
      subjectKind: 'character',
      subjectRef,
      field: 'occupation',
      assertedValue: 'pilot',
      origin: 'imported',
      confidence: 'high',
      evidence: candidates.map((candidateId) => ({ candidateId, documentId })),
    }).id;

  // These two are made ahead of the list because the SQL below changes them before anything is
  // resolved.
  const [merged, typed] = [factFrom('merged', 'byMay', 'byJune'), factFrom('typed', 'byMay')];
  const raw = getRawDatabase();
  // Evidence that is only context does not count, so "merged" keeps one piece and one run instead
  // of two.
  raw.exec(
    `UPDATE bible_fact_evidence SET locator = 'context' WHERE fact_id = '${merged}' AND candidate_id = 'byJune'`,
  );
  // An authored fact is traced to no reading, even though its evidence still names a candidate.
  raw.exec(`UPDATE bible_facts SET origin = 'authored' WHERE id = '${typed}'`);

  // An answer lists the resolution, the run ids with the newest first, whether they are a
  // fallback, and the unresolved and total evidence. In "one", the candidate "missing" does not
  // exist, so 1 of 2 is unresolved.
  const cases = [
    { id: factFrom('one', 'byMay', 'missing'), answer: ['run', ['may'], false, 1, 2] },
    { id: factFrom('both', 'byMay', 'byJune'), answer: ['multiple', ['june', 'may'], false, 0, 2] },
    { id: factFrom('consolidated', 'joined'), answer: ['run', ['may'], false, 0, 1] },
    { id: factFrom('old', 'byNobody'), answer: ['unknown', ['june', 'may'], true, 1, 1] },
    { id: factFrom('lost', 'byLost'), answer: ['unknown', ['june', 'may'], true, 0, 1] },
    { id: merged, answer: ['run', ['may'], false, 0, 1] },
    { id: typed, answer: ['unknown', [], false, 0, 0] },
    { id: factFrom('bare'), answer: ['unknown', [], false, 0, 0] },
    { id: 'no such fact', answer: ['unknown', [], false, 0, 0] },
  ];
  // Each id is asked for twice. The result still holds one entry for each, in the order first
  // asked, which lets it be compared with the cases by position.
  const found = resolveFactIngestProvenanceBatch([...cases, ...cases].map(({ id }) => id));
  expect(
    [...found.values()].map((each) => [
      each.resolution,
      each.runs.map((run) => run.id),
      each.documentLevelFallback,
      each.unresolvedEvidence,
      each.totalEvidence,
    ]),
  ).toEqual(cases.map(({ answer }) => answer));
  // The stored list also holds the number 7, which is dropped because only texts are kept as model
  // names.
  expect(found.get(cases[0]?.id ?? '')?.runs[0]?.modelsUsed).toEqual(['small', 'large']);
});
