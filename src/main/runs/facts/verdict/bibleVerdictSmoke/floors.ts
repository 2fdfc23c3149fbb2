/*
 * Seeds small series with chosen readings and checks when the spread between readings of one book
 * withholds the winner of a comparison. checkThreeReadings measures the floors and returns its
 * verdict, which checkStrata takes as the steadier side; checkReadingsWithoutFloor covers series
 * that yield no floor, or only some. diffNamed sets altered copies of one verdict against each
 * other, so both sides carry the same floors and the gap between their counts decides.
 */
import { getRawDatabase } from '../../../../db/database';
import {
  type BibleVerdict,
  diffVerdicts,
  METRIC_FLOOR_ELIGIBILITY,
  VERDICT_METRIC_KEYS,
} from '../../../../services/facts/bibleVerdict';
import type { Expectations } from '../../../kit/expectations';
import {
  addCandidate,
  addDocument,
  addFact,
  addReading,
  addSubjects,
  deltaOn,
  says,
  variantOf,
  verdictOf,
} from './fixture';

/** The noise of reading one book twice, and the winners that it withholds. */

const MARA = { character: ['Mara'] };

/** Compares two copies of a verdict that differ in their named subjects. */
function diffNamed(verdict: BibleVerdict, a: number, b: number, change?: (copy: BibleVerdict) => unknown) {
  // variantOf clones the verdict, so `change` runs once for each side and the verdict passed in
  // keeps its figures for later checks.
  const side = (namedSubjects: number) =>
    variantOf({ ...verdict, coverage: { ...verdict.coverage, namedSubjects } }, `named-${namedSubjects}`, change);
  return diffVerdicts(side(a), side(b));
}

function outcomeOf(diff: ReturnType<typeof diffVerdicts>, metric = 'namedSubjects') {
  const delta = deltaOn(diff, metric);
  const withheld = says(diff, metric, 'WINNER WITHHELD');
  return { better: delta?.better, spread: delta?.noiseFloor?.relativeSpread, withheld };
}

const keysWith = ({ repeatability }: BibleVerdict, status: string): string[] =>
  VERDICT_METRIC_KEYS.filter((key) => repeatability.metricFloors[key]?.status === status);

/**
 * These have to stand in the order of VERDICT_METRIC_KEYS, since the checks compare them with
 * filtered lists of those keys.
 */
const STRUCTURAL = [
  'unprovenanced.withoutEvidence',
  'coverage.factsPerSubject',
  'compliance.doneAfterEveryRequestFailed',
  'compliance.candidatesCreated',
];

export async function checkThreeReadings({ ok, equal }: Expectations): Promise<BibleVerdict> {
  // The readings bring 4, 3 and 5 subjects. `found-nothing` is just as complete but brings none,
  // and has to stay out or the lowest count would be 0.
  const verdict = await verdictOf('repeatability', () => {
    addDocument();
    addSubjects(addReading('run-1'), { character: ['Mara', 'Bell', 'Cass'], role: ['courier'] });
    addSubjects(addReading('run-2'), { character: ['Mara', 'Bell'], role: ['runner'] });
    addReading('found-nothing');
    addSubjects(addReading('run-3'), {
      character: ['Mara', 'Dov'],
      role: ['envoy'],
      lexicon: ['reach-cant', 'fen-speech'],
    });
  });
  const { pairs, metricFloors, aggregateJaccard: _, ...assessment } = verdict.repeatability;
  // Character is 0.25 because run-1 and run-3 share Mara alone out of Mara, Bell, Cass and Dov; no
  // role recurs, which gives 0. The 12 facts are 4 + 3 + 5, as a recurring subject gets a new fact
  // from each reading.
  equal('9a. ★★ the readings that produced subjects are measured, each kind by its worst pair', assessment, {
    measurable: true,
    reason: '',
    provider: 'anthropic',
    runs: ['run-1', 'run-2', 'run-3'],
    floorBySubjectKind: { character: 0.25, role: 0, lexicon: 0 },
    subjectCountRange: { min: 3, max: 5 },
    namedSubjectCountRange: { min: 3, max: 5 },
    authoredTextSubjectCountRange: null,
    corroboratedFacts: 0,
    factsTotal: 12,
  });
  // Shared subjects are divided by all distinct ones: run-1 and run-2 share Mara and Bell out of
  // Mara, Bell, Cass, courier and runner, so 2 / 5.
  equal(
    '9b. every two readings are a pair',
    pairs.map(({ a, b, jaccard, bySubjectKind }) => [a, b, jaccard, bySubjectKind.character?.jaccard]),
    [
      ['run-1', 'run-2', 2 / 5, 2 / 3],
      ['run-1', 'run-3', 1 / 8, 1 / 4],
      ['run-2', 'run-3', 1 / 7, 1 / 3],
    ],
  );

  // The spread is the range over the highest count, (5 - 3) / 5 = 0.4. Three metrics get the same
  // counts because addSubjects gives each subject one promoted candidate and one mismatched
  // citation.
  const measured = { status: 'measured', perReading: [4, 3, 5], range: { min: 3, max: 5 }, relativeSpread: 0.4 };
  equal(
    '11g. ★★★ a floor is measured over the counts of its own metric',
    Object.entries(metricFloors).filter(([, { status }]) => status === 'measured'),
    ['fabrication.mismatched', 'honesty.promoted', 'coverage.namedSubjects'].map((key) => [key, measured]),
  );
  // Here the spread would be 0 / 0, and a floor of 0 in its place would let the smallest gap name
  // a winner.
  ok(
    '11b. ★★★ what every reading counted 0 has no floor, and not one of 0%',
    keysWith(verdict, 'undefined-spread').includes('fabrication.claimedQuoteWordsDiffer'),
  );
  equal(
    '11c. ★★★ four metrics can never have one',
    [
      keysWith(verdict, 'structural'),
      VERDICT_METRIC_KEYS.filter((key) => METRIC_FLOOR_ELIGIBILITY[key] !== 'per-reading'),
    ],
    [STRUCTURAL, STRUCTURAL],
  );

  // From 100 to 120 is a gap of at most 20%, below the floor of 0.4; from 100 to 200 it is at
  // least 50%, whichever count it is measured against.
  const inside = diffNamed(verdict, 100, 120);
  equal('9j. ★★★ a gap inside the floor has no winner', outcomeOf(inside), {
    better: 'tie',
    spread: 0.4,
    withheld: true,
  });
  equal('9k. ★★★ one outside has', outcomeOf(diffNamed(verdict, 100, 200)), {
    better: 'b',
    spread: 0.4,
    withheld: false,
  });
  const aggregatesChanged = diffNamed(verdict, 100, 120, ({ repeatability }) =>
    Object.assign(repeatability, { aggregateJaccard: 999, subjectCountRange: { min: 0, max: 1_000_000 } }),
  );
  equal('9m. ★★ no aggregate is consulted', aggregatesChanged.deltas, inside.deltas);
  // The same gap of 20 was a tie above. The floors of the two other measured metrics are still
  // there, and either would withhold the winner if it were borrowed.
  const stripped = diffNamed(
    verdict,
    100,
    120,
    (copy) => delete copy.repeatability.metricFloors['coverage.namedSubjects'],
  );
  ok(
    "11f. ★★★ a metric without a floor doesn't borrow another's",
    outcomeOf(stripped).better === 'b' && says(stripped, 'WITHOUT a noise floor', 'no floor recorded'),
    stripped.incomparableReasons,
  );
  return verdict;
}

export async function checkReadingsWithoutFloor({ ok, equal }: Expectations, v: BibleVerdict): Promise<void> {
  const secondReading = (seed: () => void, first = {}) =>
    verdictOf('read-twice', () => {
      addDocument();
      addSubjects(addReading('first', first), MARA);
      seed();
    });
  const refusals = [
    ['9g. one reading', v, 'only 1 completed reading(s)'],
    [
      '9i. ★★★ two providers',
      await secondReading(() => addSubjects(addReading('second', { provider: 'ollama' }), MARA)),
      "2 providers (anthropic, ollama) — that is the charter's SIGNAL",
    ],
    [
      '9i2. ★★ two documents',
      await secondReading(() => addSubjects(addReading('second'), MARA, addDocument('book-two', 'hash-two'))),
      '2 distinct source document(s)',
    ],
    [
      '9i3. no provider',
      await secondReading(() => addSubjects(addReading('second', { provider: '' }), MARA), { provider: '' }),
      'no reading names a provider',
    ],
  ] as const;
  for (const [label, { repeatability }, reason] of refusals) {
    ok(`${label}: no floor`, !repeatability.measurable && repeatability.reason.includes(reason), repeatability.reason);
  }
  equal(
    '11h. ★★ every metric has a basis even then',
    [keysWith(v, 'structural'), keysWith(v, 'not-measurable')],
    [STRUCTURAL, VERDICT_METRIC_KEYS.filter((key) => !STRUCTURAL.includes(key))],
  );

  // The fact made by hand has evidence but no candidate, so it can't be credited to a reading. It
  // adds to the mismatched citations, the inferences without reasoning and the named subjects, and
  // just these three turn partial.
  const partial = await secondReading(() => {
    addSubjects(addReading('second'), MARA);
    addFact({ subject_ref: 'Made by hand', origin: 'inferred' }, {});
  });
  equal('11i. ★★ what reaches no reading leaves its metrics without a floor', keysWith(partial, 'partial'), [
    'fabrication.mismatched',
    'unprovenanced.inferredWithoutReasoning',
    'coverage.namedSubjects',
  ]);

  // The second reading cites by context alone, so the mismatched citations are 1 and 0, a spread
  // of (1 - 0) / 1 = 1. Both readings name Mara, a spread of 0, which a single extra subject
  // exceeds.
  const silenced = await secondReading(() =>
    addFact({}, { candidate_id: addCandidate(addReading('second')), quote: '', locator: 'context' }),
  );
  const worse = variantOf(silenced, 'silenced-b', (copy) => {
    copy.fabrication.mismatched = 999_999;
    copy.coverage.namedSubjects += 1;
  });
  equal(
    '11e. ★★★ counts of 1 and 0 silence their own metric, and no other',
    ['mismatched', 'namedSubjects'].map((metric) => outcomeOf(diffVerdicts(silenced, worse), metric)),
    [
      { better: 'tie', spread: 1, withheld: true },
      { better: 'b', spread: 0, withheld: false },
    ],
  );
}

export async function checkStrata({ equal }: Expectations, steadier: BibleVerdict): Promise<void> {
  // The two strata move in opposite directions, from 2 to 6 characters and from 5 to 2 scenes, so
  // the totals are 7 and 8. A floor over all subjects would be 1 / 8 and hide how unsteady the
  // named ones are.
  const strata = await verdictOf('strata', () => {
    addDocument();
    addSubjects(addReading('s-run-1'), { character: ['Mara', 'Bell'], scene: ['t1', 't2', 't3', 't4', 't5'] });
    addSubjects(addReading('s-run-2'), {
      character: ['Mara', 'Bell', 'Cass', 'Dov', 'Enna', 'Fira'],
      scene: ['u1', 'u2'],
    });
  });
  const { subjectCountRange, namedSubjectCountRange, authoredTextSubjectCountRange } = strata.repeatability;
  equal(
    '10c. ★★★ all subjects together move less than either stratum',
    [subjectCountRange, namedSubjectCountRange, authoredTextSubjectCountRange],
    [
      { min: 7, max: 8 },
      { min: 2, max: 6 },
      { min: 2, max: 5 },
    ],
  );
  // The named floor is (6 - 2) / 6, which a gap of 30 doesn't reach, though it would pass 1 / 8.
  const between = diffNamed(strata, 100, 130);
  equal('10d. ★★★ so the floor is that of the named ones', outcomeOf(between), {
    better: 'tie',
    spread: 4 / 6,
    withheld: true,
  });
  equal('10e. ★★★ which a wide gap still exceeds', outcomeOf(diffNamed(strata, 100, 400)).better, 'b');
  equal(
    '10f. of two floors the wider counts',
    deltaOn(diffVerdicts(steadier, strata), 'namedSubjects')?.noiseFloor?.from,
    'strata',
  );
  equal(
    '10g. ★★ subjects that a model titled are shown beside the named ones, and never scored',
    [between.unscored.map(({ reason: _, ...entry }) => entry), deltaOn(between, 'authoredTextSubjects')],
    [
      [
        {
          axis: 'coverage',
          metric: 'authoredTextSubjects',
          companionTo: 'coverage.namedSubjects',
          a: 7,
          b: 7,
          delta: 0,
        },
      ],
      undefined,
    ],
  );

  const { coverage } = await verdictOf('alien-kind', () => {
    // The table's own constraint would refuse the unknown kind, so SQLite has to be told to ignore
    // it before the insert.
    getRawDatabase().pragma('ignore_check_constraints = ON');
    addFact({ subject_kind: 'quantum_mcguffin' });
  });
  equal(
    '10j. ★★★ a kind that this build does not know is named, and kept out of the scored half',
    [coverage.namedSubjects, coverage.authoredTextSubjects, coverage.unclassifiedSubjectKinds],
    [0, 1, ['quantum_mcguffin']],
  );
}
