import { groupBy } from '../../../../shared/common/groupBy';
import { sum } from '../../../../shared/common/sums';
import type { ReachedFactRow, VerdictRows } from '../../../db/queries/facts/verdict/verdictRows';
import type { UnfoundedFacts } from './axes';
import { distinct, everyPair, ratio } from './counting';
import { FAB_KEYS, type Findings } from './fabrication';
import {
  type CountRange,
  floorsAllAbsent,
  type MetricFloors,
  type MetricKey,
  measureFloors,
  type Population,
  rangeOf,
} from './noiseFloors';
import { isScoredSubjectKind, namedSubjectsOf, subjectsOf } from './subjects';

/** Two readings of the same prose by the same provider never agree. This measures by how much. */

export interface ReadingEvidence {
  rows: VerdictRows;
  findings: Findings;
  unfounded: UnfoundedFacts;
}

interface Agreement {
  a: number;
  b: number;
  shared: number;
  jaccard: number;
}

interface ReadingPair {
  a: string;
  b: string;
  subjectsA: number;
  subjectsB: number;
  shared: number;
  jaccard: number;
  bySubjectKind: Record<string, Agreement>;
}

export interface RepeatabilityAssessment {
  measurable: boolean;
  /** Why it is not measurable. */
  reason: string;
  provider: string | null;
  runs: string[];
  pairs: ReadingPair[];
  /** The lowest agreement of any pair. */
  floorBySubjectKind: Record<string, number>;
  aggregateJaccard: number | null;
  subjectCountRange: CountRange | null;
  namedSubjectCountRange: CountRange | null;
  authoredTextSubjectCountRange: CountRange | null;
  /** Facts that more than one reading reached. */
  corroboratedFacts: number | null;
  factsTotal: number;
  metricFloors: MetricFloors;
}

/** A completed reading that produced a subject. */
interface Reading {
  id: string;
  provider: string;
  subjectsByKind: Map<string, Set<string>>;
}

function listMeasuredReadings({ completedReadings, reachedFacts }: VerdictRows): Reading[] {
  const factsByReading = groupBy(reachedFacts, ({ runId }) => runId);
  return completedReadings.flatMap(({ id, provider }) => {
    const facts = factsByReading.get(id);
    if (!facts) return [];
    const byKind = [...groupBy(facts, ({ kind }) => kind)];
    return { id, provider, subjectsByKind: new Map(byKind.map(([kind, ofKind]) => [kind, subjectsOf(ofKind)])) };
  });
}

const subjectsIn = ({ subjectsByKind }: Reading, counts: (kind: string) => boolean = () => true): Set<string> =>
  new Set([...subjectsByKind].flatMap(([kind, subjects]) => (counts(kind) ? [...subjects] : [])));

const providersOf = (readings: Reading[]): string[] => distinct(readings.flatMap(({ provider }) => provider || []));

function whyNotMeasurable({ missingTables, readingHashes }: VerdictRows, readings: Reading[]): string | null {
  if (missingTables.length > 0)
    return `legacy schema — no ${missingTables.join(', ')}, so no reading can be identified`;
  if (readings.length < 2) {
    return `only ${readings.length} completed reading(s) produced any subject — a noise floor needs two`;
  }
  const providers = providersOf(readings);
  if (providers.length === 0) return 'no reading names a provider, so a same-provider floor cannot be established';
  if (providers.length > 1) {
    return `these readings span ${providers.length} providers (${providers.join(', ')}) — that is the charter's SIGNAL, not a noise floor`;
  }
  const hashRows = readingHashes.filter(({ runId, hash }) => hash !== '' && readings.some(({ id }) => id === runId));
  const documents = distinct(hashRows.map(({ hash }) => hash)).length;
  return documents === 1
    ? null
    : `these readings cover ${documents} distinct source document(s) — a diff between them would measure the prose`;
}

function agreementOf(a = new Set<string>(), b = new Set<string>()): Agreement {
  const shared = [...a].filter((subject) => b.has(subject)).length;
  return { a: a.size, b: b.size, shared, jaccard: ratio(shared, a.size + b.size - shared) };
}

function compareReadings([earlier, later]: [Reading, Reading]): ReadingPair {
  const { a, b, shared, jaccard } = agreementOf(subjectsIn(earlier), subjectsIn(later));
  const kinds = distinct([...earlier.subjectsByKind.keys(), ...later.subjectsByKind.keys()]).sort();
  const bySubjectKind = Object.fromEntries(
    kinds.map((kind) => [kind, agreementOf(earlier.subjectsByKind.get(kind), later.subjectsByKind.get(kind))]),
  );
  return { a: earlier.id, b: later.id, subjectsA: a, subjectsB: b, shared, jaccard, bySubjectKind };
}

function lowestAgreementByKind(pairs: ReadingPair[]): Record<string, number> {
  const lowest = new Map<string, number>();
  for (const [kind, { jaccard }] of pairs.flatMap(({ bySubjectKind }) => Object.entries(bySubjectKind))) {
    lowest.set(kind, Math.min(jaccard, lowest.get(kind) ?? 1));
  }
  return Object.fromEntries(lowest);
}

/** By fact, the readings that reached it, in whatever state they are. */
const readingsByFact = (reachedFacts: ReachedFactRow[]): Map<string, string[]> =>
  new Map(
    [...groupBy(reachedFacts, ({ factId }) => factId)].map(([factId, ways]) => [
      factId,
      distinct(ways.map(({ runId }) => runId)),
    ]),
  );

const NO_READING = '';

/** Charges every item that a metric counts to the reading that produced it. */
function splitByReading(
  { rows, findings, unfounded }: ReadingEvidence,
  readings: Reading[],
  reachedBy: Map<string, string[]>,
): (key: MetricKey) => Population {
  const counts = new Map<MetricKey, Map<string, number>>();
  function noteReading(key: MetricKey, reading: string, count = 1): void {
    const byReading = counts.get(key) ?? new Map<string, number>();
    counts.set(key, byReading.set(reading, (byReading.get(reading) ?? 0) + count));
  }

  const readingOfCandidate = new Map(rows.reachedFacts.map(({ candidateId, runId }) => [candidateId, runId]));
  for (const finding of FAB_KEYS) {
    for (const { candidateId } of findings.get(finding) ?? []) {
      noteReading(`fabrication.${finding}`, readingOfCandidate.get(candidateId) ?? NO_READING);
    }
  }
  for (const metric of ['onlyContext', 'inferredWithoutReasoning'] as const) {
    for (const reading of unfounded[metric].flatMap(({ id }) => reachedBy.get(id) ?? NO_READING)) {
      noteReading(`unprovenanced.${metric}`, reading);
    }
  }
  for (const { runId, promoted, approvedUnpromoted } of rows.candidateStatuses) {
    noteReading('honesty.promoted', runId, promoted);
    noteReading('honesty.approvedUnpromoted', runId, approvedUnpromoted);
  }
  const unreached = namedSubjectsOf(rows.facts);
  for (const reading of readings) {
    const subjects = subjectsIn(reading, isScoredSubjectKind);
    noteReading('coverage.namedSubjects', reading.id, subjects.size);
    for (const subject of subjects) unreached.delete(subject);
  }
  noteReading('coverage.namedSubjects', NO_READING, unreached.size);

  return (key) => ({
    perReading: readings.map(({ id }) => counts.get(key)?.get(id) ?? 0),
    unattributed: counts.get(key)?.get(NO_READING) ?? 0,
  });
}

const notMeasurable = (reason: string, factsTotal: number): RepeatabilityAssessment => ({
  measurable: false,
  reason,
  provider: null,
  runs: [],
  pairs: [],
  floorBySubjectKind: {},
  aggregateJaccard: null,
  subjectCountRange: null,
  namedSubjectCountRange: null,
  authoredTextSubjectCountRange: null,
  corroboratedFacts: null,
  factsTotal,
  metricFloors: floorsAllAbsent(reason),
});

export function assessRepeatability(evidence: ReadingEvidence): RepeatabilityAssessment {
  const { rows } = evidence;
  const readings = listMeasuredReadings(rows);
  const reason = whyNotMeasurable(rows, readings);
  if (reason) return notMeasurable(reason, rows.facts.length);

  const pairs = everyPair(readings).map(compareReadings);
  const reachedBy = readingsByFact(rows.reachedFacts);
  const rangeOver = (counts?: (kind: string) => boolean) =>
    rangeOf(readings.map((reading) => subjectsIn(reading, counts).size));
  return {
    measurable: true,
    reason: '',
    provider: providersOf(readings)[0] ?? null,
    runs: readings.map(({ id }) => id),
    pairs,
    floorBySubjectKind: lowestAgreementByKind(pairs),
    aggregateJaccard: ratio(sum(pairs.map(({ jaccard }) => jaccard)), pairs.length),
    subjectCountRange: rangeOver(),
    namedSubjectCountRange: rangeOver(isScoredSubjectKind),
    authoredTextSubjectCountRange: rangeOver((kind) => !isScoredSubjectKind(kind)),
    corroboratedFacts: [...reachedBy.values()].filter((reached) => reached.length > 1).length,
    factsTotal: rows.facts.length,
    metricFloors: measureFloors(splitByReading(evidence, readings, reachedBy)),
  };
}
