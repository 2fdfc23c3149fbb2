import {
  requireTunable,
  TUNABLES,
  type Tunable,
  type TunableValue,
  type TuningClamp,
  type TuningProposal,
} from '../../../../shared/types/upkeep/tuning';
import { latestMove } from '../../../db/queries/upkeep/tuningMoves';

const NEARLY_EQUAL = 0.005;

const rounded = (value: number): number => Math.round(value * 100) / 100;

/** No table holds current values: a tunable stands where its newest move left it. */
export function currentValue(tunableId: string): TunableValue {
  const { defaultValue } = requireTunable(tunableId);
  const move = latestMove(tunableId);
  if (!move) return { tunableId, value: defaultValue, basis: 'default', evidenceCount: 0, lastMovedAt: null };
  const { toValue, evidenceCount, movedAt } = move;
  return { tunableId, value: toValue, basis: 'measured', evidenceCount, lastMovedAt: movedAt };
}

export const currentValues = (): TunableValue[] => TUNABLES.map(({ id }) => currentValue(id));

function withinBounds({ floor, ceiling, unit }: Tunable, value: number) {
  const stopped = (clampedTo: TuningClamp, extreme: string, bound: number) => ({
    value: bound,
    clampedTo,
    remark: ` It stopped at the ${extreme} value Taleweft will use (${bound} ${unit}).`,
  });
  if (value < floor) return stopped('floor', 'lowest', floor);
  if (value > ceiling) return stopped('ceiling', 'highest', ceiling);
  return { value: rounded(value), clampedTo: '' as const, remark: '' };
}

/** One bounded step toward what was observed, or the reason to stay. `basis` names the evidence. */
export function proposeMove(
  tunable: Tunable,
  observed: number | null,
  evidenceCount: number,
  basis: string,
): TuningProposal {
  const { id, unit, minSamples, deadbandFraction, stepFraction } = tunable;
  const current = currentValue(id).value;
  const measured = { tunableId: id, currentValue: current, observedValue: observed, evidenceCount };
  const stay = (reason: string): TuningProposal => ({
    ...measured,
    proposedValue: null,
    willMove: false,
    clampedTo: '',
    reason,
  });

  if (observed === null || evidenceCount < minSamples) {
    return stay(
      `Not enough measurements yet — ${evidenceCount} of ${minSamples} needed. Using the starting value of ${current} ${unit}.`,
    );
  }
  if (current !== 0 && Math.abs((observed - current) / current) <= deadbandFraction) {
    return stay(
      `What was measured (${rounded(observed)} ${unit}) is close enough to the current ${rounded(current)} ${unit} to leave alone.`,
    );
  }
  const lastMove = latestMove(id);
  if (lastMove?.evidenceCount === evidenceCount && Math.abs(lastMove.observedValue - observed) < NEARLY_EQUAL) {
    return stay('Already adjusted for this measurement — nothing new has been measured since.');
  }

  const { value, clampedTo, remark } = withinBounds(tunable, current + (observed - current) * stepFraction);
  const willMove = value !== current;
  const reason = willMove
    ? `Adjusted ${value > current ? 'up' : 'down'} from ${rounded(current)} to ${value} ${unit}, based on ${basis}.${remark}`
    : `Left at ${value} ${unit}, based on ${basis}.${remark}`;
  return { ...measured, proposedValue: value, willMove, clampedTo, reason };
}
