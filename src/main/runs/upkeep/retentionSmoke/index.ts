/*
 * Builds the fixture for the retention checks and runs them in order on one scratch series. The
 * groups share a single database and pass their effects on, so the order is part of the test: the
 * census and reclaim checks need the archive whole, and the policy checks later delete six of its
 * records. The row counts written here reappear as literal numbers in those checks, so a row added
 * or removed here means changing them too.
 */
import { dirname, join } from 'node:path';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import { addRows } from '../../identity/seriesRows';
import { checkOnScratchSeries } from '../scratchSeries';
import { checkCensus, checkReclaims, checkSamples, checkStrays } from './fileChecks';
import { checkPolicies, checkWhoPrunes } from './pruneChecks';

/**
 * Counts from 1, not 0: `upTo(3)` gives 1, 2, 3.
 */
const upTo = (count: number): number[] => Array.from({ length: count }, (_, at) => at + 1);

/** Nine versions of one field, the oldest of them cited, and one of another; five candidates, three of them cited. */
function writeFixture(): void {
  // `day` must have two digits for the timestamp to be well formed and to sort correctly as text.
  const archived = (id: string, field: string, value: string, day: number) => [
    id,
    'character',
    'Mara',
    field,
    value,
    `2026-07-${day} 12:00:00`,
    'human',
  ];
  // The nine `occupation` versions run from arc-01 on 2026-07-11 to arc-09 on 2026-07-19, so a
  // higher number is newer. arc-short is the single version of another field, a history too short
  // for a keep of 2 to cut. Rows that others refer to are inserted first throughout.
  addRows('superseded_records', 'id subject_kind subject_ref field superseded_value superseded_at superseded_by', [
    ...upTo(9).map((n) => archived(`arc-0${n}`, 'occupation', `value ${n}`, 10 + n)),
    archived('arc-short', 'fatal_flaw', 'the arrogance', 11),
  ]);
  // Cites the oldest version, the one that a prune by age would otherwise take first.
  addRows('superseded_record_evidence', 'id record_id quote', [['ev-1', 'arc-01', 'a quoted line']]);
  addRows('documents', 'id title content content_hash', [['doc-1', 'D', 'x', 'h1']]);
  addRows(
    'ingestion_candidates',
    'id document_id candidate_type status',
    upTo(5).map((n) => [`cand-${n}`, 'doc-1', 'character', 'approved']),
  );
  addRows('bible_facts', 'id subject_kind subject_ref field asserted_value origin', [
    ['f-1', 'character', 'Mara', 'occupation', 'detective', 'imported'],
  ]);
  // Cites cand-1 to cand-3 and leaves cand-4 and cand-5 uncited, so the prune report must count 3
  // protected candidates.
  addRows(
    'bible_fact_evidence',
    'id fact_id candidate_id quote',
    upTo(3).map((n) => [`fe-${n}`, 'f-1', `cand-${n}`, 'q']),
  );
  addRows(
    'ingestion_chunks',
    'id document_id ordinal char_start char_end text chunk_hash triage_stage',
    upTo(4).map((n) => [`chunk-${n}`, 'doc-1', n, 0, 4, 'text', `hash-${n}`, 'llm']),
  );
}

const seriesAt = (dbPath: string): SeriesRecord => ({
  id: 'retention-gate',
  name: 'Retention Gate',
  slug: 'retention-gate',
  description: '',
  dbPath,
  screenwritersDir: join(dirname(dbPath), 'screenwriters'),
  createdAt: '2026-08-02 00:00:00',
  updatedAt: '2026-08-02 00:00:00',
});

/**
 * The policy and source checks are synchronous and need no await; the others must finish before
 * the next group touches the same file.
 */
export function runRetentionSmoke(): Promise<number> {
  const banner = 'RETENTION smoke — the storage census, the no-loss reclaims, and the recorded prune (28-04)';
  return checkOnScratchSeries('RETENTION', banner, async (recorder, dbPath) => {
    const series = seriesAt(dbPath);
    writeFixture();
    await checkCensus(recorder, series);
    await checkReclaims(recorder, series);
    await checkSamples(recorder, series);
    checkPolicies(recorder);
    await checkStrays(recorder, series);
    checkWhoPrunes(recorder);
  });
}
