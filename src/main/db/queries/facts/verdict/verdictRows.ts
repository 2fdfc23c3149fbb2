/*
 * Runs a fixed set of SELECTs over a series and returns their rows and counts as one plain object,
 * without judging them. The reads share one guarded reader, so an older file still gives an
 * answer: an absent gate table yields no rows, and a missing column yields no rows plus an entry
 * in `unmeasured` under that read's key. An empty list or a zero therefore means little until it
 * is held against `unmeasured` and `missingTables`. The claims for the census go through the bare
 * reader instead, where nothing is caught.
 */
import { type GuardedReader, guard, type VerdictReader } from './verdictReader';

/** What a verdict is made of. A reading is a row of `ingestion_runs`, which evidence reaches through its candidate. */

const RUNS = 'ingestion_runs';
const CANDIDATES = 'ingestion_candidates';

/** A series that no model ever read may lack them. */
const OPTIONAL_TABLES = [RUNS, CANDIDATES];

export interface DocumentRow {
  id: string;
  title: string;
  content: string;
  /**
   * Empty when the file stores none, just as `codepoints` is then 0.
   */
  hash: string;
  codepoints: number;
}

export interface ClaimRow {
  documentId: string | null;
  quote: string;
  charStart: number | null;
  charEnd: number | null;
  locator: string;
}

export interface EvidenceRow extends ClaimRow {
  factId: string;
  chunkId: string | null;
  /** Empty when no candidate brought it. */
  candidateId: string;
}

export interface FactRow {
  id: string;
  kind: string;
  ref: string;
  origin: string;
  reasoning: string;
  value: string;
}

/**
 * One row for each pair of run and status. Candidates without a run share the `runId` ''.
 */
export interface CandidateStatusRow {
  runId: string;
  status: string;
  total: number;
  promoted: number;
  approvedUnpromoted: number;
}

/** A fact as one of its passages leads to a reading. */
export interface ReachedFactRow {
  /**
   * Not empty, since the query drops candidates without a run.
   */
  runId: string;
  factId: string;
  candidateId: string;
  kind: string;
  ref: string;
}

/**
 * Shared by the guarded read of evidence and the unguarded one of claims. A passage without a
 * locator reads as 'exact', while missing offsets stay null. The names are bare so that a missing
 * one can be told from SQLite's message.
 */
const CLAIM_COLUMNS = `document_id AS documentId, coalesce(quote, '') AS quote, char_start AS charStart,
  char_end AS charEnd, coalesce(locator, 'exact') AS locator`;
/**
 * Also used in a join, so no table joined there may have columns of these names, or SQLite would
 * call them ambiguous.
 */
const SUBJECT_COLUMNS = "coalesce(subject_kind, '') AS kind, coalesce(subject_ref, '') AS ref";
const APPROVED_UNPROMOTED = "status = 'approved' AND promoted_at IS NULL";
/**
 * A finished run whose `candidates_created` is null counts as empty too.
 */
const DONE_AND_EMPTY = "state = 'done' AND coalesce(candidates_created, 0) = 0";

/** The first column of every row. */
const values = <Value>(db: GuardedReader, key: string, sql: string, ...gates: string[]): Value[] =>
  db.guardedRows<Record<string, Value>>(key, sql, ...gates).map((row) => Object.values(row)[0] as Value);

/**
 * `sum` over no rows gives NULL, and a stopped read gives no row at all. Both end as 0 here.
 */
const scalar = (db: GuardedReader, key: string, sql: string, gate: string): number =>
  values<number | null>(db, key, sql, gate)[0] ?? 0;

/** The number of a table's rows for each value of a column. */
function tally(db: GuardedReader, key: string, table: string, column: string): Record<string, number> {
  // Null and '' fall under the same key: the values 'done', 'done' and NULL give { done: 2, '': 1
  // }.
  const sql = `SELECT coalesce(${column}, '') AS k, count(*) AS n FROM ${table} GROUP BY k`;
  // Only the optional tables are gated. If `bible_facts` were absent, the read would throw and not
  // pass for an empty tally.
  const gates = OPTIONAL_TABLES.includes(table) ? [table] : [];
  return Object.fromEntries(db.guardedRows<{ k: string; n: number }>(key, sql, ...gates).map(({ k, n }) => [k, n]));
}

/**
 * Documents, evidence and facts have no gate: without their tables SQLite's message names no
 * column, so the guard throws the error on. Chunks are gated, and a chunk lacking either offset is
 * left out.
 */
const readBible = (db: GuardedReader) => ({
  documents: db.guardedRows<DocumentRow>(
    'corpus.documents',
    `SELECT id, coalesce(title, '') AS title, coalesce(content, '') AS content, coalesce(content_hash, '') AS hash,
       coalesce(codepoint_length, 0) AS codepoints
     FROM documents`,
  ),
  evidence: db.guardedRows<EvidenceRow>(
    'fabrication.evidence',
    `SELECT fact_id AS factId, chunk_id AS chunkId, coalesce(candidate_id, '') AS candidateId, ${CLAIM_COLUMNS}
     FROM bible_fact_evidence`,
  ),
  chunkSpans: db.guardedRows<{ id: string; charStart: number; charEnd: number }>(
    'fabrication.chunkSpans',
    `SELECT id, char_start AS charStart, char_end AS charEnd FROM ingestion_chunks
     WHERE char_start IS NOT NULL AND char_end IS NOT NULL`,
    'ingestion_chunks',
  ),
  facts: db.guardedRows<FactRow>(
    'corpus.facts',
    `SELECT id, ${SUBJECT_COLUMNS}, coalesce(origin, '') AS origin, coalesce(reasoning, '') AS reasoning,
       coalesce(asserted_value, '') AS value
     FROM bible_facts`,
  ),
  factsBySubjectKind: tally(db, 'coverage.factsBySubjectKind', 'bible_facts', 'subject_kind'),
});

/**
 * `count(promoted_at)` skips nulls, and the `sum` adds 1 for each row that meets its condition.
 * Three approved candidates of one run, one of them promoted, give total 3, promoted 1 and
 * approvedUnpromoted 2.
 */
const readCandidates = (db: GuardedReader) => ({
  candidateStatuses: db.guardedRows<CandidateStatusRow>(
    'honesty.byStatus',
    `SELECT coalesce(run_id, '') AS runId, status, count(*) AS total, count(promoted_at) AS promoted,
       sum(${APPROVED_UNPROMOTED}) AS approvedUnpromoted
     FROM ${CANDIDATES} GROUP BY runId, status`,
    CANDIDATES,
  ),
  // Counted apart from the groups, which a file without `run_id` can't give.
  promoted: scalar(db, 'honesty.promoted', `SELECT count(promoted_at) FROM ${CANDIDATES}`, CANDIDATES),
  approvedUnpromoted: scalar(
    db,
    'honesty.approvedUnpromoted',
    `SELECT count(*) FROM ${CANDIDATES} WHERE ${APPROVED_UNPROMOTED}`,
    CANDIDATES,
  ),
  candidatesByType: tally(db, 'coverage.candidatesByType', CANDIDATES, 'candidate_type'),
});

/** Completed readings that created nothing, in three classes. What was never recorded is unknown, and not zero. */
function readEmptyReadings(db: GuardedReader) {
  const columns = db.columnsOf(RUNS);
  // Looked up before any query, because the answer changes what counts as unknown. When both
  // columns are missing, `chunks_submitted` is the one that gets reported.
  const missing = ['chunks_submitted', 'chunks_failed'].find((column) => !columns.includes(column));
  const count = (key: string, condition: string) =>
    scalar(db, key, `SELECT count(*) FROM ${RUNS} WHERE ${DONE_AND_EMPTY} AND ${condition}`, RUNS);
  if (missing) {
    // For an absent table the list of columns is empty, so this branch is taken as well. Nothing
    // is marked then, as `missingTables` already tells of it.
    if (db.hasTable(RUNS)) {
      db.unmeasured.set('compliance.doneAfterEveryRequestFailed', missing);
      db.unmeasured.set('compliance.doneWithNothingToRead', missing);
    }
    // Without both columns the classes can't be told apart, so every completed empty run is
    // counted as unknown: four such runs give `doneOutcomeUnknown` 4. The 0 and the empty list
    // stand for no measurement.
    return {
      doneWithNothingToRead: 0,
      doneOutcomeUnknown: count('compliance.doneOutcomeUnknown', 'true'),
      recordsWhatWasAsked: false,
      doneAfterEveryRequestFailedRuns: [] as string[],
    };
  }
  // With 5 chunks submitted, 5 failed makes a run all failed, and 3 failed doesn't. Neither does 0
  // submitted, which the first condition rules out. A null count of failures is taken as 0.
  const allFailed = 'chunks_submitted > 0 AND coalesce(chunks_failed, 0) >= chunks_submitted';
  // A completed empty run falls into exactly one class: a null `chunks_submitted` is unknown, and
  // the rest are split by `allFailed`. Change the conditions together, or runs will be counted
  // twice or lost.
  return {
    doneWithNothingToRead: count(
      'compliance.doneWithNothingToRead',
      `chunks_submitted NOT NULL AND NOT (${allFailed})`,
    ),
    doneOutcomeUnknown: count('compliance.doneOutcomeUnknown', 'chunks_submitted IS NULL'),
    recordsWhatWasAsked: true,
    doneAfterEveryRequestFailedRuns: values<string>(
      db,
      'compliance.doneAfterEveryRequestFailed',
      `SELECT id FROM ${RUNS} WHERE ${DONE_AND_EMPTY} AND ${allFailed} ORDER BY started_at`,
    ),
  };
}

/**
 * `provider <> ''` drops null providers too, since a comparison with NULL isn't true. Completed
 * readings keep such runs, with '' as provider. The model lists come as stored, unparsed and
 * possibly null.
 */
const readReadings = (db: GuardedReader) => ({
  readingsByState: tally(db, 'compliance.byState', RUNS, 'state'),
  candidatesCreated: scalar(db, 'compliance.candidatesCreated', `SELECT sum(candidates_created) FROM ${RUNS}`, RUNS),
  chunksProcessed: scalar(db, 'compliance.chunksProcessed', `SELECT sum(chunks) FROM ${RUNS}`, RUNS),
  emptyReadings: readEmptyReadings(db),
  providers: values<string>(
    db,
    'attribution.providers',
    `SELECT DISTINCT provider FROM ${RUNS} WHERE provider <> '' ORDER BY provider`,
    RUNS,
  ),
  modelLists: values<string | null>(db, 'attribution.models', `SELECT DISTINCT models_used FROM ${RUNS}`, RUNS),
  completedReadings: db.guardedRows<{ id: string; provider: string }>(
    'repeatability.runs',
    `SELECT id, coalesce(provider, '') AS provider FROM ${RUNS} WHERE state = 'done' ORDER BY started_at`,
    RUNS,
  ),
});

/**
 * Only `id` is qualified in these joins, where several tables have one. If a fact has two passages
 * from candidates of the same run, it gives one row in `attributions`, which is distinct, but two
 * in `reachedFacts`.
 */
const readWaysToReadings = (db: GuardedReader) => ({
  attributions: db.guardedRows<{ factId: string; provider: string; modelList: string }>(
    'attribution.attributedFacts',
    `SELECT DISTINCT fact_id AS factId, provider, coalesce(models_used, '[]') AS modelList
     FROM bible_fact_evidence JOIN ${CANDIDATES} c ON c.id = candidate_id JOIN ${RUNS} r ON r.id = run_id
     WHERE provider <> ''`,
    RUNS,
    CANDIDATES,
  ),
  reachedFacts: db.guardedRows<ReachedFactRow>(
    'repeatability.subjectsByRun',
    `SELECT run_id AS runId, fact_id AS factId, candidate_id AS candidateId, ${SUBJECT_COLUMNS}
     FROM bible_facts f JOIN bible_fact_evidence ON f.id = fact_id JOIN ${CANDIDATES} c ON c.id = candidate_id
     WHERE run_id <> ''`,
    CANDIDATES,
  ),
  readingHashes: db.guardedRows<{ runId: string; hash: string }>(
    'repeatability.runHashes',
    // The pairs first: a document's hash is stored behind its whole text.
    `SELECT DISTINCT run_id AS runId, coalesce(content_hash, '') AS hash
     FROM (SELECT DISTINCT run_id, document_id FROM ${CANDIDATES} WHERE run_id <> '')
     JOIN documents ON id = document_id`,
    CANDIDATES,
  ),
});

export function readVerdictRows(reader: VerdictReader) {
  const db = guard(reader);
  return {
    missingTables: OPTIONAL_TABLES.filter((table) => !db.hasTable(table)),
    ...readBible(db),
    ...readCandidates(db),
    ...readReadings(db),
    ...readWaysToReadings(db),
    unmeasured: db.unmeasured,
  };
}

/**
 * Follows the readers' return types, so a read added to one of them appears here by itself.
 */
export type VerdictRows = ReturnType<typeof readVerdictRows>;

/** For the census of recoveries, which has no use for a part of the answer: here a missing column is an error. */
export const readClaims = (reader: VerdictReader) => ({
  documents: reader.all("SELECT id, coalesce(content, '') AS content FROM documents") as Pick<
    DocumentRow,
    'id' | 'content'
  >[],
  claims: reader.all(`SELECT ${CLAIM_COLUMNS} FROM bible_fact_evidence`) as ClaimRow[],
});
