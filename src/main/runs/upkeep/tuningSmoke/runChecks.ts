/*
 * Seeds ingestion runs into the current series and checks what the tuning estimator concludes from
 * them. Both checks work on one growing set of rows. checkExpectation leaves four runs behind, two
 * of them healthy, and checkRunThreshold adds two more on top, so it has to come second on the
 * same database.
 */
import { RUN_OVERRUN } from '../../../../shared/types/upkeep/tuning';
import { readRuns, timeExpectationFor } from '../../../services/upkeep/tuningEstimator';
import { addRows } from '../../identity/seriesRows';
import type { Recorder } from '../../kit/selfCheck';
import { proposalFor } from './proposalFor';

const STARTED_AT = '2026-08-01T10:00:00.000Z';

function addRun(id: string, chunks: number, seconds: number, state = 'done', error: string | null = null): void {
  // The end time is derived from the duration, so 646 seconds gives 10:10:46, the "10 minutes 46
  // seconds" that 8i looks for.
  const finishedAt = new Date(Date.parse(STARTED_AT) + seconds * 1000).toISOString();
  addRows('ingestion_runs', 'id kind state error chunks started_at finished_at', [
    [id, 'ingest', state, error, chunks, STARTED_AT, finishedAt],
  ]);
}

export function checkExpectation({ ok }: Recorder): void {
  // These two go in before any healthy run, so that 8 meets a table that has rows but nothing to
  // quote.
  addRun('run-cancelled', 444, 10_683, 'done', 'Extraction was cancelled.');
  addRun('run-failed', 444, 151, 'failed', 'A constraint failed.');
  const none = timeExpectationFor(444);
  ok(
    '8. ★ with no cleanly-finished run, the expectation is NONE and offers no figure',
    none.basis === 'none' && none.nearestRun === null,
    none,
  );
  ok('8b. and it says which of the two situations it is in', /finished cleanly/i.test(none.note), none.note);

  addRun('run-small', 38, 400);
  addRun('run-big', 444, 646);
  const runs = readRuns();
  const healthy = runs.healthy.map(({ runId }) => runId);
  ok(
    '8c. ★ done-WITH-AN-ERROR is EXCLUDED from the healthy set — `state` alone is not the rule',
    healthy.length === 2 && !healthy.includes('run-cancelled'),
    healthy,
  );
  ok(
    '8d. ★ …and it IS counted as overrun evidence — the shape Velder named is not thrown away',
    runs.overrun.some(({ runId, seconds }) => runId === 'run-cancelled' && seconds > 10_000),
    runs.overrun.map(({ runId }) => runId),
  );
  ok('8e. a FAILED run is excluded from the expectation too', !healthy.includes('run-failed'));
  // The cancelled run and run-big both have 444 chunks, so size alone cannot separate them; only
  // the healthy filter can.
  const { basis, nearestRun, overrunLikely, note } = timeExpectationFor(444, runs);
  ok(
    '8f. ★ the expectation QUOTES the nearest healthy run by size — not the cancelled one beside it',
    basis === 'measured' && nearestRun?.runId === 'run-big',
    nearestRun,
  );
  // A source of 40 chunks is 2 away from run-small (38) and 404 away from run-big (444).
  ok(
    '8g. nearest-by-size picks the small run for a small source',
    timeExpectationFor(40, runs).nearestRun?.runId === 'run-small',
  );
  ok('8h. the overrun flag is raised for this series', overrunLikely);
  ok(
    '8i. the quoted note states the run size and its elapsed time',
    note.includes('444 chunks') && note.includes('10 minutes 46 seconds'),
    note,
  );
}

export function checkRunThreshold({ ok }: Recorder): void {
  const two = proposalFor(RUN_OVERRUN);
  ok(
    '9. ★ the run threshold will not move on 2 healthy runs, and names the shortfall',
    !two.willMove && two.reason.includes('2 of 3'),
    two.reason,
  );
  // At 500 seconds this run lies between the 400 and 646 already stored, so it completes the
  // sample without stretching its range.
  addRun('run-third', 200, 500);
  const three = proposalFor(RUN_OVERRUN);
  ok(
    '9b. ★ with the third run present, the shortfall reason is GONE — the sample gate has opened',
    !three.reason.includes('of 3'),
    three.reason,
  );
  ok(
    '9c. ★ …but a difference inside the deadband still does not move it (the second, separate guard)',
    !three.willMove && /close enough/i.test(three.reason),
    three.reason,
  );
  // 1,800 seconds is nearly three times the longest healthy run so far. The 33.6 below is exact,
  // so altering a seeded duration can break it.
  addRun('run-slow', 500, 1800);
  const four = proposalFor(RUN_OVERRUN);
  ok(
    '9d. ★ …and a run far slower than the others DOES move it (the opposite of 9 and 9c)',
    four.willMove && four.proposedValue === 33.6,
    four.reason,
  );
}
