/*
 * Builds the runs, candidates and facts of the provenance fixture and asserts on them as they
 * grow. Runs are opened, filled and finished through the query functions; candidates stamped with
 * a run id are then cited by facts, and `resolveFactIngestProvenance` has to find the way back
 * from fact to run. The functions share one database and depend on their order, because several
 * expected values hold only until the next run is attached to the document.
 */
import type { IngestionRun } from '../../../../../shared/types/ingestion/ingestionRun';
import { getRawDatabase } from '../../../../db/database';
import { getDocument, isDocumentNonCanonical, setDocumentKind } from '../../../../db/queries/facts/documents';
import {
  finishRun,
  getRun,
  getRunsForDocument,
  listRuns,
  openRun,
  recordModelUsed,
  setRunCounts,
  setRunDocument,
} from '../../../../db/queries/ingestion/ingestionRuns';
import { resolveFactIngestProvenance } from '../../../../services/facts/factIngestProvenance';
import { thrownBy } from '../../../kit/failures';
import { pairs, type Recorder } from '../../../kit/selfCheck';
import { candidateOf, DOCUMENT, RUN_A, RUN_B, RUN_C, RUN_UNANSWERED, storeDocument, storeFact } from './fixture';

const TRIAGE = 'claude-haiku-4-5-20251001';
const EXTRACTION = 'claude-sonnet-5';
const ESCALATION = 'claude-opus-5';

/**
 * Spread into `openRun` and again into the expected record, so what was opened and what is
 * compared can't drift apart.
 */
const AI_DRAFT = { kind: 'ingest', provider: 'anthropic', hand: 'ai', materialKind: 'chapter_draft' };
const LOG_PATH = 'C:/logs/run-a.log';

/**
 * Sorted, so a comparison doesn't depend on the order in which runs are listed. Expected lists
 * must therefore be written in sorted order too, `RUN_A` before `RUN_B`.
 */
const idsOf = (runs: IngestionRun[]): string =>
  runs
    .map(({ id }) => id)
    .sort()
    .join();
/**
 * `pluck` makes `all` return the first column's bare value for each row, which lets callers test
 * the length or join the values.
 */
const column = (query: string, ...values: string[]): unknown[] =>
  getRawDatabase()
    .prepare(query)
    .pluck()
    .all(...values);

/** Answers the first run as it stood when it ended. */
function checkRecordedRun({ ok }: Recorder): IngestionRun | null {
  openRun({ id: RUN_A, ...AI_DRAFT, logPath: LOG_PATH });
  setRunDocument(RUN_A, DOCUMENT);
  setRunCounts(RUN_A, { chunks: 12 });
  for (const model of [TRIAGE, EXTRACTION]) recordModelUsed(RUN_A, model);
  // A second call with a different count: the 12 chunks set earlier have to survive it, as
  // `expected` asks for both numbers.
  setRunCounts(RUN_A, { candidatesCreated: 5 });
  finishRun(RUN_A, 'done');
  const run = getRun(RUN_A);
  const expected = {
    ...AI_DRAFT,
    state: 'done',
    documentId: DOCUMENT,
    chunks: 12,
    candidatesCreated: 5,
    logPath: LOG_PATH,
  };
  ok(
    '1. AC-1 ★ a finished run round-trips with every provenance column intact',
    !!run?.finishedAt && Object.entries(expected).every(([key, value]) => run[key as keyof IngestionRun] === value),
    run,
  );
  // Has to come before the next `openRun`, since it expects `RUN_A` to be the only run in the
  // series.
  ok(
    '2. AC-1 the run id IS the task id — no second identifier is minted',
    run?.id === RUN_A && idsOf(listRuns()) === RUN_A,
  );

  // 999 differs from the closed values 12 and 5 in both fields, so a write that got through would
  // show even if the call reported a refusal.
  const counted = setRunCounts(RUN_A, { chunks: 999, candidatesCreated: 999 });
  const { candidatesCreated, chunks } = getRun(RUN_A) ?? {};
  ok(
    '2b. ★★ 30-31 a count arriving AFTER the run closed is REFUSED, and the closed numbers survive',
    !counted && candidatesCreated === 5 && chunks === 12,
    pairs({ refused: counted, candidatesCreated, chunks }),
  );

  // Gets no document, which keeps it out of the runs offered for `DOCUMENT` in 5b and 10.
  openRun({ id: RUN_UNANSWERED, ...AI_DRAFT, logPath: '' });
  setRunCounts(RUN_UNANSWERED, { chunks: 39, chunksSubmitted: 39, chunksFailed: 39, candidatesCreated: 0 });
  finishRun(RUN_UNANSWERED, 'done');
  const empty = getRun(RUN_UNANSWERED);
  ok(
    '2c. ★★ 30-31 a done-with-nothing run records HOW MANY were asked and how many never answered',
    empty?.state === 'done' &&
      empty.candidatesCreated === 0 &&
      empty.chunksSubmitted === 39 &&
      empty.chunksFailed === 39,
    { s: empty?.chunksSubmitted, f: empty?.chunksFailed, c: empty?.candidatesCreated },
  );
  // Tests the `run` read before the unanswered one was opened; `RUN_A` was given `chunks` and
  // `candidatesCreated` but neither of these two counts.
  ok(
    '2d. ★★ 30-31 a run that was never told reads NULL, not 0 — "unmeasured" and "measured zero" differ',
    run?.chunksSubmitted === null && run.chunksFailed === null,
    { s: run?.chunksSubmitted, f: run?.chunksFailed },
  );
  return run;
}

function checkResolutions({ ok }: Recorder, stamped: string): void {
  storeFact('f-1', 'occupation', [stamped]);
  const one = resolveFactIngestProvenance('f-1');
  ok(
    '3. AC-3 ★ a fact resolves to the run that produced its candidate',
    one.resolution === 'run' &&
      idsOf(one.runs) === RUN_A &&
      one.runs[0]?.hand === 'ai' &&
      one.unresolvedEvidence === 0 &&
      !one.documentLevelFallback,
    one,
  );
  const models = one.runs[0]?.modelsUsed.join();
  ok(
    '4. AC-3 the resolved run carries the models that ran, in order of first use',
    models === `${TRIAGE},${EXTRACTION}`,
    models,
  );

  // The candidate has no run but does have a document. `RUN_A` is the only run attached to that
  // document so far, so the fallback in 5b is expected to yield just that one; this step must stay
  // ahead of `RUN_B`.
  storeFact('f-2', 'nationality', [candidateOf()]);
  const older = resolveFactIngestProvenance('f-2');
  ok(
    '5. AC-4 ★ a pre-27-01 candidate resolves to UNKNOWN, and says so rather than guessing',
    older.resolution === 'unknown' && older.unresolvedEvidence === 1 && older.totalEvidence === 1,
    older,
  );
  ok(
    '5b. AC-4 ★ …and the DOCUMENT-level runs are offered, explicitly LABELLED as the weaker claim',
    older.documentLevelFallback && idsOf(older.runs) === RUN_A,
    pairs({ fallback: older.documentLevelFallback, runs: older.runs.length }),
  );

  openRun({ id: RUN_B, kind: 'ingest', provider: 'google', hand: 'author', materialKind: 'notes' });
  setRunDocument(RUN_B, DOCUMENT);
  recordModelUsed(RUN_B, 'gemini-2.5-pro');
  finishRun(RUN_B, 'done');
  storeFact('f-3', 'backstory', [stamped, candidateOf(RUN_B)]);
  const both = resolveFactIngestProvenance('f-3');
  ok(
    '6. AC-4 ★★ several runs report as MULTIPLE with ALL of them — never the first one alone',
    both.resolution === 'multiple' && idsOf(both.runs) === `${RUN_A},${RUN_B}` && !both.documentLevelFallback,
    both.runs.map(({ id }) => id),
  );

  // The null candidate leaves a citation with nothing to trace: one of two stays unresolved, yet
  // the resolution remains `run` because a single run was found.
  storeFact('f-4', 'habits', [stamped, null]);
  const partly = resolveFactIngestProvenance('f-4');
  ok(
    '7. AC-4 ★ one run PLUS an untraceable citation reports both facts, not a clean single answer',
    partly.resolution === 'run' &&
      partly.runs.length === 1 &&
      partly.unresolvedEvidence === 1 &&
      partly.totalEvidence === 2,
    partly,
  );
}

function checkLaterRecords({ ok }: Recorder, asEnded: IngestionRun | null): void {
  const models = (): string => getRun(RUN_A)?.modelsUsed.join() ?? '';
  ok(
    '8. AC-2 ★ a run that never escalated does NOT list the escalation model',
    !models().includes(ESCALATION),
    models(),
  );
  // `EXTRACTION` is already in the list, so repeating it after `ESCALATION` tests both rules at
  // once: three names are expected, with `EXTRACTION` still second.
  for (const model of [ESCALATION, EXTRACTION]) recordModelUsed(RUN_A, model);
  ok(
    '8b. AC-2 …and once it does escalate the model is appended once, order of FIRST use preserved',
    models() === [TRIAGE, EXTRACTION, ESCALATION].join(),
    models(),
  );

  // Never given a document, so 9b can expect null and the list in 10 stays at two runs.
  openRun({ id: RUN_C, kind: 'ingest', provider: 'anthropic' });
  finishRun(RUN_C, 'cancelled', 'ingestion cancelled');
  const cancelled = getRun(RUN_C);
  ok(
    '9. AC-1 ★ a cancelled run is terminal and carries its reason — never stuck at "running"',
    cancelled?.state === 'cancelled' && cancelled.error === 'ingestion cancelled' && !!cancelled.finishedAt,
    cancelled,
  );
  ok(
    '9b. AC-1 a run that died before intake keeps a NULL document rather than being dropped',
    cancelled?.documentId === null,
    String(cancelled?.documentId),
  );
  const runs = idsOf(getRunsForDocument(DOCUMENT));
  ok(
    '10. AC-6 ★ two runs point at ONE document and the first is unchanged — re-ingest appends',
    runs === `${RUN_A},${RUN_B}` && getRun(RUN_A)?.startedAt === asEnded?.startedAt,
    pairs({ runs }),
  );
}

function checkCanonIsUntouched({ ok }: Recorder): void {
  const nonCanonical = isDocumentNonCanonical(DOCUMENT);
  ok(
    '11. AC-5 ★★ recording hand="ai" did NOT make the document non-canonical',
    !nonCanonical && getDocument(DOCUMENT)?.nonCanonical === false,
    pairs({ nonCanonical, hand: getRun(RUN_A)?.hand }),
  );
  ok(
    '11b. AC-5 ★★ no ingestion_runs row can reach the canon flag: `hand` and `non_canonical` are unrelated columns',
    column('SELECT id FROM documents WHERE non_canonical').length === 0,
  );
  // Comparing with a single 1 also fails when there are no facts at all, as an empty list joins to
  // an empty string.
  ok(
    '11c. AC-5 every promoted fact in this gate is still in_canon — the axis was never touched',
    column('SELECT DISTINCT in_canon FROM bible_facts').join() === '1',
  );
  setDocumentKind(DOCUMENT, 'chapter_draft');
  const kind = getDocument(DOCUMENT)?.kind;
  ok(
    '12. `materialKind` lands on documents.kind and leaves the canon flag alone',
    kind === 'chapter_draft' && !isDocumentNonCanonical(DOCUMENT),
    kind,
  );
}

async function checkOddCases({ ok }: Recorder, stamped: string): Promise<void> {
  const rejected = (await thrownBy(() => openRun({ id: 'run-bad', kind: 'ingest', hand: 'sasquatch' }))) !== '';
  // An exception alone isn't enough: the row must be absent as well, which rules out an insert
  // that was made before the refusal.
  ok(
    '13. an unrecognised hand is REFUSED, not silently coerced to ""',
    rejected && !getRun('run-bad'),
    pairs({ rejected }),
  );
  // `author` differs from the `ai` the run was opened with, so an overwrite would be visible in
  // `hand`.
  openRun({ id: RUN_A, kind: 'ingest', hand: 'author' });
  const { hand, state } = getRun(RUN_A) ?? {};
  ok(
    '14. re-opening an existing run is a no-op — a retry cannot overwrite a run in flight',
    hand === 'ai' && state === 'done',
    pairs({ hand, state }),
  );
  // An empty list stores the fact without a single evidence row, which is why `totalEvidence` is 0
  // here and 1 for `f-2`.
  storeFact('f-5', 'aliases', []);
  const uncited = resolveFactIngestProvenance('f-5');
  ok(
    '15. a fact with no citations resolves to unknown with zero counts, never a throw',
    uncited.resolution === 'unknown' && uncited.runs.length === 0 && uncited.totalEvidence === 0,
    uncited,
  );
  const [stamp] = column('SELECT run_id FROM ingestion_candidates WHERE id = ?', stamped);
  ok('16. AC-3 the run stamp is persisted on the candidate row itself', stamp === RUN_A, String(stamp));
}

/** Leaves four runs and the facts `f-1` to `f-5` behind. */
export async function checkRunsBehindFacts(recorder: Recorder): Promise<void> {
  storeDocument();
  const asEnded = checkRecordedRun(recorder);
  // One candidate serves `f-1`, `f-3`, `f-4` and the stamp check in 16, so its id is passed on
  // rather than seeded again.
  const stamped = candidateOf(RUN_A);
  checkResolutions(recorder, stamped);
  checkLaterRecords(recorder, asEnded);
  checkCanonIsUntouched(recorder);
  await checkOddCases(recorder, stamped);
}
