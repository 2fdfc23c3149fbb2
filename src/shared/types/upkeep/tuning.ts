/** A tunable changes what the application says or predicts, never what is deleted or what a run does. */
export const TUNABLE_EFFECTS = ['advice', 'expectation'] as const;
export type TunableEffect = (typeof TUNABLE_EFFECTS)[number];

/** A number that each series adjusts from its own measurements. */
export interface Tunable {
  id: string;
  label: string;
  unit: string;
  effect: TunableEffect;
  defaultValue: number;
  floor: number;
  ceiling: number;
  /** The share of the gap to the observation that one move travels. */
  stepFraction: number;
  /** The relative gap inside which nothing moves. */
  deadbandFraction: number;
  minSamples: number;
  consequence: string;
}

export const GROWTH_NOTICE = 'growth-notice-mb';
export const RUN_OVERRUN = 'run-overrun-minutes';

const REGISTRY: readonly Tunable[] = [
  {
    id: GROWTH_NOTICE,
    label: 'When to mention that a series is getting large',
    unit: 'MB',
    effect: 'advice',
    defaultValue: 500,
    floor: 50,
    ceiling: 20_000,
    stepFraction: 0.34,
    deadbandFraction: 0.1,
    minSamples: 2,
    consequence:
      'Only changes when Taleweft mentions that a series is getting large. Nothing is deleted, moved or stopped at this size — it is the point at which you are told.',
  },
  {
    id: RUN_OVERRUN,
    label: 'When to call a reading run long',
    unit: 'minutes',
    effect: 'expectation',
    defaultValue: 20,
    floor: 5,
    ceiling: 120,
    stepFraction: 0.34,
    deadbandFraction: 0.1,
    minSamples: 3,
    consequence:
      'Only changes when the pre-flight warns you that a run may take a while. It never changes what a run does, how much it reads, or what it costs.',
  },
];

function faultOf(tunable: Tunable): string | null {
  const { effect, defaultValue, floor, ceiling, stepFraction, deadbandFraction, minSamples } = tunable;
  if (!TUNABLE_EFFECTS.includes(effect)) {
    return `declares effect "${effect}", which is outside the closed set [${TUNABLE_EFFECTS.join(', ')}]. A tunable may change what the app SAYS or PREDICTS. It may never change what is deleted — see 28-04's RETENTION_DEFAULTS.`;
  }
  if (floor >= ceiling) return 'has floor >= ceiling';
  if (defaultValue < floor || defaultValue > ceiling) return 'has a default outside its own bounds';
  if (stepFraction <= 0 || stepFraction >= 1) {
    return 'has stepFraction outside (0, 1) — a move must be a step, not a jump';
  }
  if (deadbandFraction < 0 || deadbandFraction >= 1) return 'has deadbandFraction outside [0, 1)';
  return minSamples < 1 ? 'would move on no evidence at all' : null;
}

export function registerTunables(entries: readonly Tunable[] = REGISTRY): readonly Tunable[] {
  for (const tunable of entries) {
    const fault = faultOf(tunable);
    if (fault) throw new Error(`tunable "${tunable.id}" ${fault}`);
  }
  return entries;
}

export const TUNABLES = registerTunables();

export const findTunable = (id: string): Tunable | undefined => TUNABLES.find((tunable) => tunable.id === id);

export function requireTunable(id: string): Tunable {
  const tunable = findTunable(id);
  if (!tunable) throw new Error(`unknown tunable "${id}"`);
  return tunable;
}

/** The bound at which a move stopped; empty when it reached none. */
export type TuningClamp = '' | 'floor' | 'ceiling';

export interface TuningMove {
  id: string;
  tunableId: string;
  fromValue: number;
  toValue: number;
  reason: string;
  evidenceCount: number;
  observedValue: number;
  clampedTo: TuningClamp;
  movedAt: string;
}

export interface TunableValue {
  tunableId: string;
  value: number;
  basis: 'default' | 'measured';
  evidenceCount: number;
  lastMovedAt: string | null;
}

export type GrowthReading =
  | { available: false; reason: string; have: number; need: number }
  | {
      available: true;
      /** Negative when the series shrank. */
      bytesPerDay: number;
      currentBytes: number;
      projectedBytes90d: number;
      samples: number;
      firstObservedAt: string;
      lastObservedAt: string;
    };

export interface RunTiming {
  runId: string;
  chunks: number;
  seconds: number;
  startedAt: string;
}

/** The runs that ended, newest first: those that finished cleanly, and all others. */
export interface RunEvidence {
  healthy: RunTiming[];
  overrun: RunTiming[];
}

export interface TimeExpectation {
  basis: 'none' | 'measured';
  nearestRun: RunTiming | null;
  overrunLikely: boolean;
  note: string;
}

export interface TuningProposal {
  tunableId: string;
  currentValue: number;
  observedValue: number | null;
  evidenceCount: number;
  proposedValue: number | null;
  willMove: boolean;
  clampedTo: TuningClamp;
  /** Why it moves, or why it doesn't. */
  reason: string;
}

export interface TuningReport {
  values: TunableValue[];
  proposals: TuningProposal[];
  growth: GrowthReading;
  timeExpectationSample: TimeExpectation;
  /** Newest first. */
  recentMoves: TuningMove[];
  healthyRuns: number;
  overrunRuns: number;
}
