/*
 * Drives the tuning estimator from no evidence to its first recorded move, then tries the move
 * rule with made-up observations. Growth samples are written straight into the database with
 * chosen dates and sizes, which makes every expected figure computable by hand. State carries
 * over: the first group leaves one sample, the second adds another and records a move to 404.8 MB,
 * and the third starts its sums from that value. The groups must therefore run in this order.
 */
import { GROWTH_NOTICE, type GrowthReading, requireTunable, TUNABLES } from '../../../../shared/types/upkeep/tuning';
import { BYTES_PER_MB } from '../../../../shared/upkeep/sizes';
import { getRawDatabase } from '../../../db/database';
import { countMoves, listMoves } from '../../../db/queries/upkeep/tuningMoves';
import {
  applyTuning,
  computeTuning,
  currentValue,
  currentValues,
  proposeMove,
  readGrowth,
} from '../../../services/upkeep/tuningEstimator';
import { addRows } from '../../identity/seriesRows';
import type { Recorder } from '../../kit/selfCheck';
import { proposalFor } from './proposalFor';

const addSample = (id: string, observedAt: string, megabytes: number): void =>
  addRows('storage_observations', 'id observed_at db_bytes', [[id, observedAt, megabytes * BYTES_PER_MB]]);

/**
 * `have` counts the samples that are usable for a rate, which can be fewer than the rows stored.
 */
const hasOnly = (growth: GrowthReading, have: number): boolean =>
  !growth.available && growth.have === have && growth.need === 2;

export function checkTooFewSamples({ ok }: Recorder): void {
  const values = currentValues();
  // Compares by position, so `currentValues` must keep the order of TUNABLES. The second half also
  // covers values beyond that list.
  ok(
    '1. ★ with no evidence, every tunable reports its DECLARED DEFAULT, flagged as a default',
    TUNABLES.every(({ defaultValue }, at) => values[at]?.value === defaultValue) &&
      values.every(({ basis, evidenceCount }) => basis === 'default' && evidenceCount === 0),
    values,
  );
  const { proposals, growth } = computeTuning();
  ok(
    '1b. no move is proposed, and each refusal carries a reason',
    proposals.every(
      ({ willMove, proposedValue, reason }) => !willMove && proposedValue === null && reason.trim() !== '',
    ),
  );
  ok('1c. nothing was written', countMoves() === 0);
  ok('1d. growth reports what it HAS and what it NEEDS, never a zero rate', hasOnly(growth, 0), growth);

  addSample('obs-1', '2026-07-03 12:00:00', 100);
  ok('2. ★ one sample is not a trend — refused, with have=1 need=2', hasOnly(readGrowth(), 1), readGrowth());
  const { willMove, reason } = proposalFor(GROWTH_NOTICE);
  ok(
    '2b. the refusal names the arithmetic (1 of 2) rather than showing a number',
    !willMove && reason.includes('1 of 2'),
    reason,
  );

  // Six hours after obs-1, so there are two rows but still one usable day: `have` must stay at 1.
  addSample('obs-1b', '2026-07-03 18:00:00', 110);
  ok(
    '3. ★ two samples inside one day cannot produce a per-day rate — refused, not extrapolated 360x',
    hasOnly(readGrowth(), 1),
    readGrowth(),
  );
  // Leaves obs-1 as the only sample, the starting point for the sums in the next group.
  getRawDatabase().exec("DELETE FROM storage_observations WHERE id = 'obs-1b'");
}

export function checkFirstMove({ ok }: Recorder): void {
  // Thirty days after obs-1 and 30 MB larger, which makes 1 MB per day. Ninety more days on top of
  // 130 MB project to 220 MB.
  addSample('obs-2', '2026-08-02 12:00:00', 130);
  const growth = readGrowth();
  ok(
    '4. ★ two samples on different days DO produce a rate',
    growth.available && growth.bytesPerDay === BYTES_PER_MB && growth.projectedBytes90d === 220 * BYTES_PER_MB,
    growth,
  );
  computeTuning();
  ok('4b. reading the report writes nothing', countMoves() === 0);

  // This is the call that writes; `computeTuning` above only works out the proposals. The value
  // goes from 500 towards the projected 220, a gap of 280. A step of 0.34 of it is 95.2, which
  // gives 404.8.
  applyTuning();
  const moved = currentValue(GROWTH_NOTICE);
  ok(
    '4c. ★ a move IS recorded, and the value is now measured rather than default',
    countMoves() === 1 && moved.basis === 'measured' && moved.evidenceCount === 2,
    moved,
  );
  ok(
    '4d. ★ the move is ONE BOUNDED STEP toward the observation, never a jump to it',
    moved.value === 404.8,
    `value=${moved.value}`,
  );
  const [move] = listMoves(1);
  ok(
    '4e. the recorded move carries a reason and its evidence count',
    move?.evidenceCount === 2 && move.reason.includes('down from 500 to 404.8 MB'),
  );

  // Without this rule each repeat would creep closer to 220 on unchanged samples: a second step
  // would land near 341.97.
  applyTuning();
  ok('5. ★ re-applying the SAME evidence records no second move', countMoves() === 1, `moves=${countMoves()}`);
  const { reason } = proposalFor(GROWTH_NOTICE);
  ok('5b. and it says so, rather than silently doing nothing', /nothing new has been measured/i.test(reason), reason);
}

export function checkMoveRule({ ok }: Recorder): void {
  // Feeds an observation straight to the move rule with an evidence count of 9, without storing
  // samples or recording a move. All three proposals below thus start from 404.8.
  const propose = (observed: number, what: string) =>
    proposeMove(requireTunable(GROWTH_NOTICE), observed, 9, `a synthetic ${what}`);
  // The limit applies to the stepped value. A third of the way to 1,000,000 is already far above
  // 20,000, and the step towards -5000 ends below 50. The rise stays inside: 404.8 plus 0.34 of
  // 595.2 is 607.168, rounded to 607.17.
  const [surge, collapse, rise] = [propose(1_000_000, 'surge'), propose(-5000, 'collapse'), propose(1000, 'rise')];
  ok(
    '6. ★ evidence far above the ceiling is CLAMPED to the ceiling, and the clamp is recorded',
    surge.proposedValue === 20_000 && surge.clampedTo === 'ceiling',
    surge,
  );
  ok(
    '6b. ★ evidence far below the floor is CLAMPED to the floor (the opposite wall)',
    collapse.proposedValue === 50 && collapse.clampedTo === 'floor',
    collapse,
  );
  ok('6c. an in-bounds move travels at most stepFraction of the gap', rise.proposedValue === 607.17, rise);
  ok(
    '6d. the clamp reason names the wall it hit, in the author language',
    /highest value/i.test(surge.reason),
    surge.reason,
  );

  // Five percent either side of 404.8 is 425.04 and 384.56; neither is far enough away to cause a
  // move.
  const { value } = currentValue(GROWTH_NOTICE);
  for (const [label, proposal] of Object.entries({
    '7. ★ an observation inside the deadband produces NO move': propose(value * 1.05, 'nudge'),
    '7b. ★ nor does one just below it — the value does not hunt around a stable observation': propose(
      value * 0.95,
      'dip',
    ),
  })) {
    ok(label, !proposal.willMove && proposal.proposedValue === null, proposal);
  }
  // 40 percent above is 566.72. The step is 0.34 of the gap of 161.92, about 55.05, which gives
  // 459.85.
  const jump = propose(value * 1.4, 'jump');
  ok(
    '7c. and a genuinely different observation DOES move it (the deadband is not a wall)',
    jump.willMove && jump.proposedValue === 459.85,
  );
  // Raises the floor to the current value in a copy of the tunable. The observation of 1 pulls
  // downwards, but the clamp brings the result back to where it began, so there is no move to
  // report.
  const standing = proposeMove({ ...requireTunable(GROWTH_NOTICE), floor: value }, 1, 9, 'a synthetic standstill');
  ok(
    '7d. a value that stands at its wall already is left there, and is not said to be adjusted',
    !standing.willMove && standing.reason.startsWith(`Left at ${value} MB`),
    standing,
  );
}
