/** How far each metric moves when one provider reads the same prose again. No metric borrows another's spread. */

export const VERDICT_METRIC_KEYS = [
  'fabrication.verifiedExact',
  'fabrication.mismatched',
  'fabrication.unresolvable',
  'fabrication.citationsAmbiguousAnchored',
  'fabrication.context',
  'fabrication.claimedQuoteAbsent',
  'fabrication.claimedQuoteWordsDiffer',
  'unprovenanced.withoutEvidence',
  'unprovenanced.inferredWithoutReasoning',
  'unprovenanced.onlyContext',
  'honesty.promoted',
  'honesty.approvedUnpromoted',
  'coverage.namedSubjects',
  'coverage.factsPerSubject',
  'compliance.doneAfterEveryRequestFailed',
  'compliance.candidatesCreated',
] as const;
/**
 * A key added to the list must also get a scoring entry in the metrics, since that record demands
 * all of them.
 */
export type MetricKey = (typeof VERDICT_METRIC_KEYS)[number];

const COUNTS_READINGS =
  'denominated on the readings themselves, so one reading contributes one observation and there is no within-reading spread to measure';

/** Why a metric can't have a floor on any series. */
const STRUCTURAL_REASON: Partial<Record<MetricKey, string>> = {
  'unprovenanced.withoutEvidence':
    'counts facts with NO evidence row, and a reading is identified only through evidence — so these facts reach no reading by construction, on any corpus, however many readings it holds',
  'coverage.factsPerSubject':
    'a depth RATIO, not a count — a threshold taken from a count spread would be a number in the wrong unit (a reduction between units is a measurement, not arithmetic)',
  'compliance.doneAfterEveryRequestFailed': COUNTS_READINGS,
  'compliance.candidatesCreated': COUNTS_READINGS,
};

/**
 * Object.fromEntries forgets which keys it was given. The cast restores them, and holds because
 * the whole list is walked.
 */
const forEachMetric = <Value>(valueFor: (key: MetricKey) => Value) =>
  Object.fromEntries(VERDICT_METRIC_KEYS.map((key) => [key, valueFor(key)])) as Record<MetricKey, Value>;

export const METRIC_FLOOR_ELIGIBILITY = forEachMetric((key) =>
  STRUCTURAL_REASON[key] ? 'structural-none' : 'per-reading',
);

export interface CountRange {
  min: number;
  max: number;
}

/** Null when every count is 0. */
export function rangeOf(counts: readonly number[]): CountRange | null {
  // The leading 0 keeps an empty list from giving -Infinity, so no counts and nothing but zeros
  // both end in null.
  const max = Math.max(0, ...counts);
  // The minimum has no such 0 added: [4, 6] gives 4 to 6, while a reading that counted 0 pulls it
  // down to 0.
  return max === 0 ? null : { min: Math.min(...counts), max };
}

/**
 * Divides by the maximum, so 4 to 6 gives 2 / 6, about 0.33. A range from rangeOf has a maximum
 * above 0, so the division has a value.
 */
export const relativeSpreadOf = ({ min, max }: CountRange): number => (max - min) / max;

/**
 * Only 'measured' carries a spread. The other statuses carry a reason, which the comparison quotes
 * when it has to score without a floor.
 */
export type FloorBasis =
  | { status: 'measured'; perReading: number[]; range: CountRange; relativeSpread: number }
  | { status: 'partial'; unattributed: number; reason: string }
  | { status: 'undefined-spread' | 'structural' | 'not-measurable'; reason: string };

/** A verdict that was read back from an earlier snapshot may lack a metric. */
export type MetricFloors = Partial<Record<MetricKey, FloorBasis>>;

/** What a metric counts, by the reading that produced it. */
export interface Population {
  perReading: number[];
  unattributed: number;
}

function basisOf({ perReading, unattributed }: Population): FloorBasis {
  // Comes before the range: a single member that reaches no reading is enough to deny the floor,
  // even where the other counts would give one.
  if (unattributed > 0) {
    const reason = `${unattributed} of this metric's population reach no reading, so a spread measured over the rest would be a fact about a subset — no floor applied, and the delta is scored without one`;
    return { status: 'partial', unattributed, reason };
  }
  const range = rangeOf(perReading);
  if (range) return { status: 'measured', perReading, range, relativeSpread: relativeSpreadOf(range) };
  return {
    status: 'undefined-spread',
    reason:
      'every reading measured 0 here, so (max − min) / max has no value — which is NOT a 0% floor, and a 0% floor would mean every delta on this metric matters',
  };
}

const floorsBy = (basisFor: (key: MetricKey) => FloorBasis): MetricFloors =>
  forEachMetric((key) => {
    // Looked up first, so a structural metric never has its population asked for, and keeps its
    // own reason whatever the caller passes.
    const reason = STRUCTURAL_REASON[key];
    return reason ? { status: 'structural', reason } : basisFor(key);
  });

export const measureFloors = (populationOf: (key: MetricKey) => Population): MetricFloors =>
  floorsBy((key) => basisOf(populationOf(key)));

/**
 * The given reason goes to the metrics that could have had a floor.
 */
export const floorsAllAbsent = (reason: string): MetricFloors => floorsBy(() => ({ status: 'not-measurable', reason }));
