/*
 * Compares verdicts two at a time. The prose of both sides is matched by content hash, then each
 * metric goes its own way: skipped where a side has nothing to measure, otherwise scored and held
 * against the wider noise floor of the two. A mismatch of prose doesn't stop the scoring, so
 * callers must look at comparable before they take the deltas as a result. The reasons gather what
 * was refused, skipped or withheld along the way.
 */
import type { BibleVerdict } from './assembly';
import { distinct, everyPair } from './counting';
import { METRICS, type Metric, type Polarity } from './metrics';

/** Says which of two verdicts did better, metric by metric, and only where that can be true. There is no overall winner. */

interface Difference {
  axis: string;
  metric: string;
  a: number;
  b: number;
  /** b − a */
  delta: number;
}

export interface VerdictDelta extends Difference {
  polarity: Polarity;
  /**
   * A tie is either equal values or a gap inside the noise. The delta tells them apart, being 0
   * only in the first case.
   */
  better: 'a' | 'b' | 'tie';
  /**
   * Absent when neither side has a measured floor for the metric.
   */
  noiseFloor?: { relativeSpread: number; threshold: number; from: string; runs: string[]; withinNoise: boolean };
}

/** Shown beside a scored metric. */
export interface UnscoredDifference extends Difference {
  companionTo: string;
  reason: string;
}

export interface VerdictDiff {
  /** Both cover exactly the same prose. The deltas are worked out either way. */
  comparable: boolean;
  /** Every refusal, skip, note and withheld winner. */
  incomparableReasons: string[];
  deltas: VerdictDelta[];
  unscored: UnscoredDifference[];
  a: string;
  b: string;
}

type Sides = [BibleVerdict, BibleVerdict];

const quotedId = ({ seriesId }: BibleVerdict): string => `'${seriesId}'`;
/**
 * Without empty hashes and repeats, the lengths can be compared as sizes of sets: the same text
 * stored twice counts once.
 */
const hashesOf = ({ documentHashes }: BibleVerdict): string[] => distinct(documentHashes.filter(Boolean));

function matchCorpora([a, b]: Sides): { comparable: boolean; reason?: string } {
  const [ofA, ofB] = [hashesOf(a), hashesOf(b)];
  const shared = ofA.filter((hash) => ofB.includes(hash)).length;
  const names = `${quotedId(a)} and ${quotedId(b)}`;
  const refuse = (reason: string) => ({ comparable: false, reason });
  // Must come before the test for shared prose, because an empty side also shares nothing and
  // would get the wrong reason. When both are empty, the first is named.
  if (ofA.length === 0 || ofB.length === 0) {
    return refuse(
      `${names} cannot be matched — ${quotedId(ofA.length === 0 ? a : b)} records no source prose to compare`,
    );
  }
  if (shared === 0)
    return refuse(`${names} share no source prose — a diff would measure the corpora, not the providers`);
  // Either side having more is enough: 3 documents against 4 with 3 shared is still partial. Past
  // this point both sets of hashes are equal.
  if (shared < ofA.length || shared < ofB.length) {
    return refuse(
      `${quotedId(a)} (${ofA.length} document(s)) and ${quotedId(b)} (${ofB.length}) share only ${shared} — a PARTIAL overlap is not the same corpus, and a diff would measure the difference between them`,
    );
  }
  // One common row id is enough to leave out the note.
  if (a.documentIds.some((id) => b.documentIds.includes(id))) return { comparable: true };
  return {
    comparable: true,
    reason: `note: ${names} share ${shared} source document(s) by content but no row id — the same prose ingested separately, which is the expected shape for a provider comparison`,
  };
}

function whySkipped({ key, denominator, denominatorName }: Metric, sides: Sides): string | null {
  const lackingSides = sides.flatMap((side) => {
    // Asked before the denominators, since a figure that could not be read is not the same as a
    // count of 0 and needs its own reason.
    const column = side.schemaCurrency.unmeasured[key];
    return column ? `${quotedId(side)} (no column ${column})` : [];
  });
  if (lackingSides.length > 0) {
    return `${key} skipped — not measurable on ${lackingSides.join(' and ')}; open the corpus in the app once to migrate it`;
  }
  // A zero on one side is enough to skip the metric, as the other side would then be compared with
  // nothing.
  const emptySides = sides.filter((side) => denominator(side) === 0).map(quotedId);
  return emptySides.length > 0 ? `${key} skipped — ${denominatorName} is 0 on ${emptySides.join(' and ')}` : null;
}

/** The wider of the two sides' floors; the first side's when they are equal. */
function widestFloor({ key }: Metric, sides: Sides) {
  const measured = sides.flatMap(({ seriesId, repeatability: { metricFloors, runs } }) => {
    const basis = metricFloors[key];
    return basis?.status === 'measured' ? { relativeSpread: basis.relativeSpread, from: seriesId, runs } : [];
  });
  // Undefined when no side has a measured floor. Sorting in place is harmless here because flatMap
  // has just built the array.
  return measured.sort((one, other) => other.relativeSpread - one.relativeSpread)[0];
}

function withoutFloor({ key }: Metric, sides: Sides): string {
  const whys = sides.map((side) => {
    const basis = side.repeatability.metricFloors[key];
    // The key may be missing altogether in a verdict from an earlier snapshot, hence the second
    // wording.
    return basis && 'reason' in basis
      ? `${quotedId(side)} — ${basis.status}: ${basis.reason}`
      : `${quotedId(side)} (no floor recorded for this metric)`;
  });
  return `${key} scored WITHOUT a noise floor — how much this metric moves on a re-read is UNKNOWN. ${whys.join('; ')}`;
}

/** Whole counts meet their floor exactly when the readings themselves are compared; rounding must not crown one. */
const ROUNDING = 1e-9;

function compareMetric(scored: Metric, sides: Sides): { delta?: VerdictDelta; reason?: string } {
  const skipped = whySkipped(scored, sides);
  if (skipped) return { reason: skipped };

  const { key, axis, metric, polarity, value } = scored;
  const [a, b] = [value(sides[0]), value(sides[1])];
  const delta = b - a;
  // For a metric where less is better, going from 5 to 3 gives a delta of -2, so false === false
  // and b wins. With a delta of 0 the name picked here means nothing, and the next line replaces
  // it with 'tie'.
  const winner = delta > 0 === (polarity === 'higher-better') ? 'b' : 'a';
  const verdictDelta: VerdictDelta = { axis, metric, a, b, delta, polarity, better: delta === 0 ? 'tie' : winner };
  const floor = widestFloor(scored, sides);
  // Equal values crown nobody, so the lack of a floor is only reported when there is a gap.
  if (!floor) return { delta: verdictDelta, reason: delta === 0 ? undefined : withoutFloor(scored, sides) };

  const { relativeSpread, from, runs } = floor;
  // The spread was taken relative to a maximum, so it is scaled by the larger value here. Readings
  // of 8 and 10 give 0.2; for 10 against 8 the threshold is 2, and the gap of 2 is still noise.
  const threshold = relativeSpread * Math.max(a, b);
  // Equal values are kept out, as they are a tie already and have no winner to withhold.
  const withinNoise = delta !== 0 && Math.abs(delta) <= threshold + ROUNDING;
  const noiseFloor = { relativeSpread, threshold, from, runs, withinNoise };
  if (!withinNoise) return { delta: { ...verdictDelta, noiseFloor } };
  return {
    delta: { ...verdictDelta, better: 'tie', noiseFloor },
    reason: `${key} — WINNER WITHHELD: ${a} vs ${b} (delta ${delta > 0 ? '+' : ''}${delta}) is inside the ${(100 * relativeSpread).toFixed(1)}% re-reading noise floor measured on '${from}' (readings ${runs.join(', ')}); a gap this size is what the SAME provider produces reading the SAME prose twice`,
  };
}

const AUTHORED_TEXT_IS_UNSCORED =
  'shown, never scored: these subjects are keyed by text the model composed (a coined scene or reference title, or the setup_payoff sentence itself), so two readings phrase the same finding differently — measured agreement between same-provider readings is 0.003-0.020, against 0.19-0.29 for name-keyed subjects. Counting them measures phrasing at least as much as coverage.';

function unscoredOf([first, second]: Sides): UnscoredDifference[] {
  const [a, b] = [first.coverage.authoredTextSubjects, second.coverage.authoredTextSubjects];
  // With no such subjects on either side there is no difference worth showing.
  if (a === 0 && b === 0) return [];
  const metric = { axis: 'coverage', metric: 'authoredTextSubjects', companionTo: 'coverage.namedSubjects' };
  return [{ ...metric, a, b, delta: b - a, reason: AUTHORED_TEXT_IS_UNSCORED }];
}

export function diffVerdicts(...sides: Sides): VerdictDiff {
  const corpora = matchCorpora(sides);
  const compared = METRICS.map((metric) => compareMetric(metric, sides));
  return {
    comparable: corpora.comparable,
    incomparableReasons: [corpora, ...compared].flatMap(({ reason }) => reason ?? []),
    deltas: compared.flatMap(({ delta }) => delta ?? []),
    unscored: unscoredOf(sides),
    a: sides[0].seriesId,
    b: sides[1].seriesId,
  };
}

/**
 * Takes what a reader needs to tell the sides apart, including whether figures by provider mean
 * anything for that series.
 */
function labelOf({ seriesId, attribution }: BibleVerdict) {
  const { providers, models, attributionCoverage, perProviderMeaningful } = attribution;
  return { seriesId, providers, models, attributionCoverage, perProviderMeaningful };
}

export type VerdictLabel = ReturnType<typeof labelOf>;

export interface VerdictDiffSet {
  labels: VerdictLabel[];
  pairs: VerdictDiff[];
}

/** Pair by pair, so that a series of other prose spoils only its own pairs. None is compared with itself. */
export function diffVerdictSet(verdicts: readonly BibleVerdict[]): VerdictDiffSet {
  // Keeps the first verdict of each series. Labels are still made for all that were given, so four
  // verdicts with one series repeated give 4 labels and 3 pairs.
  const distinctVerdicts = verdicts.filter(
    (verdict, at) => at === verdicts.findIndex((each) => each.seriesId === verdict.seriesId),
  );
  return { labels: verdicts.map(labelOf), pairs: everyPair(distinctVerdicts).map((sides) => diffVerdicts(...sides)) };
}
