import {
  GROWTH_NOTICE,
  type GrowthReading,
  RUN_OVERRUN,
  type RunEvidence,
  TUNABLES,
  type Tunable,
  type TuningReport,
} from '../../../../shared/types/upkeep/tuning';
import { formatDuration } from '../../../../shared/upkeep/formatDuration';
import { BYTES_PER_MB } from '../../../../shared/upkeep/sizes';
import { listMoves, recordMove } from '../../../db/queries/upkeep/tuningMoves';
import { readGrowth } from './growth';
import { currentValues, proposeMove } from './moveRule';
import { longestSeconds, readRuns, timeExpectationFor } from './runTimes';

export { readGrowth } from './growth';
export { currentValue, currentValues, proposeMove } from './moveRule';
export { readRuns, timeExpectationFor } from './runTimes';

interface Observation {
  observed: number | null;
  count: number;
  basis: string;
}

const nothingObserved = (count: number): Observation => ({ observed: null, count, basis: '' });

function observationFor(tunable: Tunable, growth: GrowthReading, { healthy }: RunEvidence): Observation {
  if (tunable.id === GROWTH_NOTICE) {
    if (!growth.available) return nothingObserved(growth.have);
    return {
      observed: growth.projectedBytes90d / BYTES_PER_MB,
      count: growth.samples,
      basis: `how much this series has grown across ${growth.samples} measurements`,
    };
  }
  if (tunable.id === RUN_OVERRUN) {
    if (healthy.length < tunable.minSamples) return nothingObserved(healthy.length);
    const longest = longestSeconds(healthy);
    return {
      observed: (longest * 2) / 60,
      count: healthy.length,
      basis: `your ${healthy.length} reading runs that finished cleanly, the longest taking ${formatDuration(longest)}`,
    };
  }
  return nothingObserved(0);
}

/** What the series' own measurements suggest. It writes nothing. */
export function computeTuning(): TuningReport {
  const growth = readGrowth();
  const runs = readRuns();
  return {
    values: currentValues(),
    proposals: TUNABLES.map((tunable) => {
      const { observed, count, basis } = observationFor(tunable, growth, runs);
      return proposeMove(tunable, observed, count, basis);
    }),
    growth,
    timeExpectationSample: timeExpectationFor(Math.max(0, ...runs.healthy.map(({ chunks }) => chunks)), runs),
    recentMoves: listMoves(),
    healthyRuns: runs.healthy.length,
    overrunRuns: runs.overrun.length,
  };
}

/** Records every proposal that moves. Only the author's press leads here. */
export function applyTuning(): TuningReport {
  for (const { willMove, currentValue, proposedValue, observedValue, ...move } of computeTuning().proposals) {
    if (!willMove || proposedValue === null) continue;
    recordMove({ ...move, fromValue: currentValue, toValue: proposedValue, observedValue: observedValue ?? 0 });
  }
  return computeTuning();
}
