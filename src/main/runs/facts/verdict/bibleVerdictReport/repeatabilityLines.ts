/*
 * Prints how far repeated readings of the same prose by one provider drift apart. A measurable
 * assessment yields ranges of subject counts, a floor line per metric, a line per pair of readings
 * and the Jaccard figures; any other yields the reason and the metrics that can't have a floor.
 * Most figures arrive finished in the assessment, while the spreads of the three count ranges are
 * worked out here.
 */
import { inNameOrder } from '../../../../../shared/common/collator';
import {
  type CountRange,
  type FloorBasis,
  type RepeatabilityAssessment,
  relativeSpreadOf,
} from '../../../../services/facts/bibleVerdict';
import { percent, when } from '../../../kit/realSeries';

type Floor = [key: string, basis: FloorBasis];

/**
 * The position in this list is the sort rank. A status that is not in it would get -1 from indexOf
 * and sort ahead of the measured floors.
 */
const STATUS_ORDER: FloorBasis['status'][] = [
  'measured',
  'partial',
  'undefined-spread',
  'structural',
  'not-measurable',
];

/**
 * Floors that were not measured count as 0, so among equals in status the name decides.
 */
const spreadOf = (basis: FloorBasis): number => (basis.status === 'measured' ? basis.relativeSpread : 0);

/**
 * Orders by status, then by spread from wide to narrow, then by name; each step is reached only
 * when the one before gives 0. For measured spreads 0.4 and 0.1 the second step gives 0.1 - 0.4 =
 * -0.3, which puts 0.4 first.
 */
const widestFirst = ([oneKey, one]: Floor, [otherKey, other]: Floor): number =>
  STATUS_ORDER.indexOf(one.status) - STATUS_ORDER.indexOf(other.status) ||
  spreadOf(other) - spreadOf(one) ||
  inNameOrder(oneKey, otherKey);

function floorLine([key, basis]: Floor): string {
  const start = (counts: string) => `       ${key.padEnd(42)}${counts.padEnd(22)}`;
  // Past this return the basis is a measured one, which is what gives the lines below perReading
  // and relativeSpread.
  if (basis.status !== 'measured') return `${start('—')}${basis.status}: ${basis.reason}`;
  const warning = basis.relativeSpread >= 1 ? '  ⚠ 100% — this SILENCES the metric: no delta can ever exceed it' : '';
  return `${start(basis.perReading.join(' / '))}⇒ ${percent(basis.relativeSpread).padStart(6)}${warning}`;
}

/**
 * The parentheses make the padding apply to the dash as well, so the arrows line up when a range
 * is null.
 */
const rangeText = (range: CountRange | null): string => (range ? `${range.min} … ${range.max}` : '—').padEnd(14);
const floorText = (range: CountRange | null): string => (range ? percent(relativeSpreadOf(range)) : '—');

function measuredLines(assessment: RepeatabilityAssessment): string[] {
  const { namedSubjectCountRange: named, authoredTextSubjectCountRange: authored, subjectCountRange: all } = assessment;
  // Ascending Jaccard puts the kinds on which readings agree least in front; equal values fall
  // back to name order, so the output stays the same from run to run.
  const kinds = Object.entries(assessment.floorBySubjectKind)
    .sort(([oneKind, one], [otherKind, other]) => one - other || inNameOrder(oneKind, otherKind))
    .map(([kind, jaccard]) => `${kind} ${jaccard.toFixed(3)}`);
  return [
    `     ${assessment.runs.length} readings by ${assessment.provider} · subjects per reading:`,
    `       named          ${rangeText(named)}⇒ NOISE FLOOR ${floorText(named)}  ← CONSULTED, on coverage.namedSubjects`,
    `       authored-text  ${rangeText(authored)}⇒ noise floor ${floorText(authored)}  (reported — nothing scores this stratum)`,
    `       all subjects   ${rangeText(all)}⇒ noise floor ${floorText(all)}  (REPORTED, NEVER CONSULTED — it blends two strata that move in opposite directions, so it understates both)`,
    "     PER-METRIC NOISE FLOORS — each measured over that metric's OWN per-reading counts, never borrowed from another",
    ...Object.entries(assessment.metricFloors).sort(widestFirst).map(floorLine),
    ...assessment.pairs.map(
      ({ a, b, subjectsA, subjectsB, shared, jaccard }) =>
        `       ${a.slice(0, 8)} (${subjectsA}) × ${b.slice(0, 8)} (${subjectsB})   shared ${shared}   Jaccard ${jaccard.toFixed(3)}`,
    ),
    `       per subject_kind, worst first: ${kinds.join(' · ')}`,
    `       aggregate Jaccard ${assessment.aggregateJaccard?.toFixed(3) ?? '—'} (REPORTED, NEVER SCORED — it averages ${kinds.length} different questions)   corroborated by >1 reading: ${assessment.corroboratedFacts ?? '—'} / ${assessment.factsTotal} facts`,
  ];
}

function unmeasuredLines({ reason, metricFloors }: RepeatabilityAssessment): string[] {
  // Filters and maps in one pass: flatMap keeps a key that is returned and drops an empty array.
  const never = Object.entries(metricFloors).flatMap(([key, { status }]) => (status === 'structural' ? key : []));
  return [
    `     — not measurable: ${reason}`,
    ...when(
      never.length > 0,
      `       (and ${never.length} metric(s) could never carry one on any corpus: ${never.join(', ')})`,
    ),
  ];
}

export const repeatabilityLines = (assessment: RepeatabilityAssessment): string[] => [
  '  REPEATABILITY how far apart two readings of the SAME prose by the SAME provider land',
  ...(assessment.measurable ? measuredLines(assessment) : unmeasuredLines(assessment)),
];
