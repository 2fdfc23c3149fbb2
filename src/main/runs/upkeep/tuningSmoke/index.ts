/*
 * Runs the tuning checks one after another on a single scratch series and adds those on recorded
 * moves, the registry of tunables and reads without side effects. The steps share the samples and
 * moves in the database, so a later one may count on what earlier ones stored. Reordering them
 * breaks exact expectations such as the total of two recorded moves.
 */
import {
  GROWTH_NOTICE,
  registerTunables,
  requireTunable,
  TUNABLE_EFFECTS,
  TUNABLES,
  type TunableEffect,
} from '../../../../shared/types/upkeep/tuning';
import { countMoves, listMoves } from '../../../db/queries/upkeep/tuningMoves';
import {
  applyTuning,
  computeTuning,
  readGrowth,
  readRuns,
  timeExpectationFor,
} from '../../../services/upkeep/tuningEstimator';
import { refusalOf } from '../../kit/failures';
import type { Recorder } from '../../kit/selfCheck';
import { checkOnScratchSeries } from '../scratchSeries';
import { checkFirstMove, checkMoveRule, checkTooFewSamples } from './growthChecks';
import { checkExpectation, checkRunThreshold } from './runChecks';
import { checkSources } from './sourceChecks';

function checkRecordedMoves({ ok }: Recorder): void {
  applyTuning();
  // `checkFirstMove` recorded one move; the second rests on evidence that the steps since then
  // left. The limit of 50 is well above 2, so a surplus move would show up in the count.
  const moves = listMoves(50);
  ok(
    '10. ★ every recorded move carries a non-empty reason and evidence behind it',
    moves.length === 2 && moves.every(({ reason, evidenceCount }) => reason.trim() !== '' && evidenceCount > 0),
    moves.map(({ reason, evidenceCount }) => [reason, evidenceCount]),
  );
  ok(
    '10b. and no recorded value ever left its declared bounds',
    moves.every(({ tunableId, toValue }) => {
      // Bounds are looked up for each move by its own tunable, since the list can mix several.
      const { floor, ceiling } = requireTunable(tunableId);
      return toValue >= floor && toValue <= ceiling;
    }),
  );
}

function checkRegistry({ ok }: Recorder): void {
  const effects = TUNABLES.map(({ effect }) => effect);
  ok(
    '11. every registered tunable declares an effect inside the closed set',
    effects.every((effect) => TUNABLE_EFFECTS.includes(effect)),
    effects,
  );
  const sound = requireTunable(GROWTH_NOTICE);
  // Copies a valid tunable and changes its id and effect. The cast gets the forbidden effect past
  // the type checker, so the check at run time has to catch it. Matching the message makes sure
  // that the effect was the reason.
  const message = refusalOf(() =>
    registerTunables([{ ...sound, id: 'archive-keep-per-field', effect: 'eviction' as TunableEffect }]),
  );
  ok(
    '11b. ★ a tunable declaring an EVICTION effect is REJECTED at registration',
    /never change what is deleted/i.test(message),
    message,
  );
  // A fraction of 1 would cover the whole gap at once, for example from 500 straight to 220.
  ok(
    '11c. a step of 1 (a jump, not a step) is rejected too',
    refusalOf(() => registerTunables([{ ...sound, stepFraction: 1 }])) !== '',
  );
}

function checkReadsWriteNothing({ ok }: Recorder): void {
  const before = countMoves();
  // `computeTuning` comes twice so that a repeat is covered as well. The count is compared with
  // the one taken just before, so it does not matter how many moves exist.
  for (const read of [computeTuning, computeTuning, readGrowth, readRuns, () => timeExpectationFor(100)]) read();
  ok('14. ★ repeated reads write nothing at all', countMoves() === before, `${before} → ${countMoves()}`);
}

/** Each builds on the evidence that the earlier ones left. */
const STEPS = [
  checkTooFewSamples,
  checkFirstMove,
  checkMoveRule,
  checkExpectation,
  checkRunThreshold,
  checkRecordedMoves,
  checkRegistry,
  checkSources,
  checkReadsWriteNothing,
];

/**
 * The steps are called without await, so each must finish its checks before it returns. They take
 * no path, because they reach the open series through the shared database connection.
 */
export function runTuningSmoke(): Promise<number> {
  const banner = 'TUNING smoke — the move rule, its bounds, and the prohibition it cannot reach (28-05)';
  return checkOnScratchSeries('TUNING', banner, (recorder) => {
    for (const step of STEPS) step(recorder);
  });
}
