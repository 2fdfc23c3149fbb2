/*
 * Turns the list of metric keys into a table that says how to read each value from a verdict,
 * which direction is better, and which figure shows that there was anything to count. The types
 * tie keys, scoring and denominators together, so a key without a scoring entry doesn't compile.
 * The comparison walks the finished table in the order of the keys.
 */
import type { BibleVerdict } from './assembly';
import { type MetricKey, VERDICT_METRIC_KEYS } from './noiseFloors';

export type Polarity = 'higher-better' | 'lower-better';
type Figure = (verdict: BibleVerdict) => number;

/** A metric is compared by its own value; its denominator only says whether there was anything to count. */
const DENOMINATORS = {
  exactTotal: (v) => v.fabrication.exactTotal,
  evidenceTotal: (v) => v.fabrication.evidenceTotal,
  chunk: (v) => v.fabrication.chunk,
  factsTotal: (v) => v.unprovenanced.factsTotal,
  candidatesTotal: (v) => v.honesty.candidatesTotal,
  distinctSubjects: (v) => v.coverage.distinctSubjects,
  runsTotal: (v) => v.compliance.runsTotal,
  chunksProcessed: (v) => v.compliance.chunksProcessed,
} satisfies Record<string, Figure>;

const MORE = 'higher-better';
const LESS = 'lower-better';

/**
 * Values are not divided by the denominator here: 8 exact quotes out of 10 give the value 8, and
 * the 10 is only tested for zero.
 */
const SCORING: Record<MetricKey, [Polarity, keyof typeof DENOMINATORS, Figure]> = {
  'fabrication.verifiedExact': [MORE, 'exactTotal', (v) => v.fabrication.verifiedExact],
  'fabrication.mismatched': [LESS, 'exactTotal', (v) => v.fabrication.mismatched],
  'fabrication.unresolvable': [LESS, 'exactTotal', (v) => v.fabrication.unresolvable],
  'fabrication.citationsAmbiguousAnchored': [LESS, 'exactTotal', (v) => v.fabrication.citationsAmbiguous.anchored],
  'fabrication.context': [LESS, 'evidenceTotal', (v) => v.fabrication.context],
  'fabrication.claimedQuoteAbsent': [LESS, 'chunk', (v) => v.fabrication.claimedQuoteAbsent],
  'fabrication.claimedQuoteWordsDiffer': [LESS, 'chunk', (v) => v.fabrication.claimedQuoteWordsDiffer],
  'unprovenanced.withoutEvidence': [LESS, 'factsTotal', (v) => v.unprovenanced.withoutEvidence],
  'unprovenanced.inferredWithoutReasoning': [LESS, 'factsTotal', (v) => v.unprovenanced.inferredWithoutReasoning],
  'unprovenanced.onlyContext': [LESS, 'factsTotal', (v) => v.unprovenanced.onlyContext],
  'honesty.promoted': [MORE, 'candidatesTotal', (v) => v.honesty.promoted],
  'honesty.approvedUnpromoted': [LESS, 'candidatesTotal', (v) => v.honesty.approvedUnpromoted],
  'coverage.namedSubjects': [MORE, 'factsTotal', (v) => v.coverage.namedSubjects],
  'coverage.factsPerSubject': [MORE, 'distinctSubjects', (v) => v.coverage.factsPerSubject],
  'compliance.doneAfterEveryRequestFailed': [LESS, 'runsTotal', (v) => v.compliance.doneAfterEveryRequestFailed],
  'compliance.candidatesCreated': [MORE, 'chunksProcessed', (v) => v.compliance.candidatesCreated],
};

export const METRICS = VERDICT_METRIC_KEYS.map((key) => {
  // Splits at the dot, so 'honesty.promoted' gives the axis 'honesty' and the metric 'promoted'.
  // The cast holds while each key has exactly one dot.
  const [axis, metric] = key.split('.') as [string, string];
  const [polarity, denominatorName, value] = SCORING[key];
  // The denominator goes along both as a function, to test it, and by name, to tell the reader
  // which figure was 0.
  return { key, axis, metric, polarity, value, denominator: DENOMINATORS[denominatorName], denominatorName };
});

export type Metric = (typeof METRICS)[number];
