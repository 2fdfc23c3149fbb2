/*
 * Compares the census of the seeded series with fixed expectations, in three parts: the anchors
 * and their fill, the groups by stamps and contested fields, and the citations. Each part takes
 * the finished `TimeCensus` and reads nothing from the series itself. The expected numbers follow
 * from the rows in `./fixture`, so a change there has to be carried over here.
 */
import { sumOf } from '../../../../../shared/common/sums';
import { emptyCitedRange } from '../../../../../shared/identity/citedRanges';
import { type Recorder, sameIn } from '../../../kit/selfCheck';
import { classTally } from '../censusKit';
import type { ColumnFill } from './anchors';
import type { GroupTime, TimeCensus } from './census';
import { SCENE_EVENT } from './fixture';
import { VOCABULARY_LEDGER } from './vocabulary';

/** The census of the fixture against what was worked out by hand. */

function groupOf({ groups }: TimeCensus, name: string): GroupTime {
  // The fixture labels its groups with the first name and 'Grp'. A missing group throws, since the
  // checks that need it could not say anything useful.
  const group = groups.find(({ label }) => label === `${name}Grp`);
  if (!group) throw new Error(`The census has no group for ${name}.`);
  return group;
}

/**
 * Gives for example 'ok:1/7', one filled of seven rows. A column that was not measured gives
 * undefined, which matches no expected text.
 */
function fillOf(measures: readonly ColumnFill[], place: string): string | undefined {
  const found = measures.find(({ table, column }) => `${table}.${column}` === place);
  return found && `${found.status}:${found.filled}/${found.rows}`;
}

export function checkAnchors(recorder: Recorder, { anchors, variantsByKind }: TimeCensus): void {
  const same = sameIn(recorder);
  const fills = (...places: string[]) => places.map((place) => fillOf(anchors, place));
  // The expected number is the length of `ANCHOR_INVENTORY`, so an entry added there has to raise
  // it here.
  same(
    '1. every anchor is measured',
    anchors.filter(({ table, column, shape }) => table && column && shape).length,
    19,
  );
  same('2. time is stored in seven shapes', new Set(anchors.map(({ shape }) => shape)).size, 7);
  same('3. an empty table does not look like an absent one', fills('chapters.number'), ['ok:0/0']);
  // Both columns read 0/0, as the fixture has no props. The status alone tells the missing column
  // from the empty one.
  same(
    '4. an absent column is reported as absent',
    fills('prop_profiles.first_appearance_seq', 'prop_profiles.first_appearance'),
    ['absent-column:0/0', 'ok:0/0'],
  );
  // Four plain events and three made for scenes come to seven. Of these, 'e1' alone has a stated
  // time.
  same(
    '5. every event has a place in the order, and one a stated time',
    fills('story_events.seq_index', 'story_events.time_anchor'),
    ['ok:7/7', 'ok:1/7'],
  );
  // The one payoff is seeded without a chapter, so it has to count as a row but not as filled.
  same('6. a payoff in chapter 0 reads as unset', fills('setup_payoffs.payoff_chapter'), ['ok:0/1']);
  same('7. variant links are counted by kind', variantsByKind, { location: 1 });
}

export function checkGroups(recorder: Recorder, census: TimeCensus): void {
  const same = sameIn(recorder);
  const group = (name: string) => groupOf(census, name);
  const [alpha, delta, zeta, sigma] = [group('Alpha'), group('Delta'), group('Zeta'), group('Sigma')];
  const contest = ({ contested }: GroupTime, name: string) => contested.find(({ field }) => field === name);
  const spread = ({ verdict, members }: GroupTime) => [verdict, ...members.map(({ min, max }) => `${min}..${max}`)];
  const natures = Object.fromEntries(alpha.contested.map(({ field, nature }) => [field, nature]));
  // Occupation is missing here because both Alphas are gardeners, and a field on which the rows
  // agree is not contested.
  same('8. contested fields are sorted by nature', natures, {
    age: 'temporal',
    role: 'temporal',
    build: 'atemporal',
    moral_code: 'unclassified',
  });
  same(
    '9. a guess at an age is hedged',
    delta.contested.map(({ field, nature, hedged }) => [field, nature, hedged]),
    [['age', 'temporal', true]],
  );
  same('10. a field of neither prior stays unclassified', natures.moral_code, 'unclassified');
  // Alpha is stamped on events 1 and 2 and Alpha Beta on 5 and 6, so neither range reaches the
  // other.
  same('11. a name worn for a stretch is disjoint from the next', spread(alpha), ['disjoint', '1..2', '5..6']);
  // Delta runs from 1 to 5, and Delta Echo's single event at 2 falls inside that stretch.
  same('12. one standing name spelled twice overlaps', spread(delta), ['overlap', '1..5', '2..2']);
  same(
    '13. names without stamps are indeterminate, never disjoint',
    [zeta.verdict, zeta.unstamped],
    ['indeterminate', ['Zeta', 'Zeta Theta']],
  );
  // A word is accounted for when it is free or has an owner, and when its parts, if it lists any,
  // add up to its count.
  const accounted = VOCABULARY_LEDGER.filter(
    ({ verdict, owner, count, parts }) =>
      (verdict === 'FREE' || owner) && (!parts || sumOf(Object.values(parts), Number) === count),
  );
  const spent = VOCABULARY_LEDGER.filter(({ verdict }) => verdict === 'SPENT').map(({ word }) => word);
  recorder.ok(
    '14. every spent word has an owner, its parts add up, and "span" is spent',
    accounted.length === VOCABULARY_LEDGER.length && spent.includes('span'),
    spent,
  );
  // `speech_patterns` differs between the two Alphas but holds lists. It appears under
  // `arrayFields` and in the class count, and is not found among the four contested fields.
  same(
    '15. lists are counted apart from the contested fields',
    [alpha.arrayFields, alpha.classCounts.array, alpha.contested.length, contest(alpha, 'speech_patterns')],
    [['speech_patterns'], 1, 4, undefined],
  );
  // 'gardener and miller' contains 'gardener', so the longer value restates the shorter one and
  // adds to it.
  same('16. a restatement is no rival', contest(sigma, 'occupation')?.klass, 'subsumption');
  // 'none indicated' is text, but it claims nothing against 'loyal'.
  same('17. a value that asserts nothing is no counter-claim', contest(sigma, 'moral_code')?.klass, 'null-in-prose');
  same('17b. real disagreements are not settled mechanically', classTally(alpha.classCounts), 'array=1 genuine=4');
  same(
    '18. nature and class are two axes',
    delta.contested.map(({ nature, hedged, klass }) => [nature, hedged, klass]),
    [['temporal', true, 'hedged']],
  );
}

export function checkCitations(recorder: Recorder, census: TimeCensus): void {
  const same = sameIn(recorder);
  const { inputs, anchors, spans } = census;
  const ranges = census.groups.flatMap(({ citedRanges }) => citedRanges);
  // A name the census did not return falls back to an empty range, so its check fails on the
  // numbers and the remaining checks still run.
  const range = (name: string) => ranges.find(({ ref }) => ref === name) ?? emptyCitedRange(name);
  const stretch = (name: string) => `${range(name).distinctEvents} in ${range(name).firstSeq}..${range(name).lastSeq}`;
  const [psi, iota] = [range('Omega Psi'), groupOf(census, 'Iota')];
  // The citation at 450 lies in the outer scene, 0 to 1000, and in the inner one, 400 to 500. The
  // inner one is shorter, so the range starts at 20; the outer would have made it 10.
  same(
    '19. of two scenes around a citation the narrower wins',
    [psi.firstEventId, psi.firstSeq],
    [`${SCENE_EVENT}inner`, 20],
  );
  // The citations at 1500 and 1600 fall in the gap between the scenes that end at 1000 and start
  // at 2000.
  same('20. a citation between scenes is not placed at the nearest', range('Zeta'), {
    ...emptyCitedRange('Zeta'),
    citations: 2,
    unresolved: 2,
  });
  // Iota's two citations share one scene, and so do Iota Kappa's three. Their ranges do not meet,
  // but one event each is too little to call them disjoint.
  same(
    '21. two single events are sparse, not disjoint',
    [iota.citedSpread, stretch('Iota'), stretch('Iota Kappa')],
    ['indeterminate', '1 in 10..10', '1 in 40..40'],
  );
  // Omega is cited at 300 and 2500, which gives 10..40. Omega Psi's 20..40 lies within it.
  same(
    '22. names spoken over one stretch overlap',
    [groupOf(census, 'Omega').citedSpread, stretch('Omega')],
    ['overlap', '2 in 10..40'],
  );
  // Iota and Iota Kappa have no stamps at all, yet both of Iota's citations find a scene.
  same(
    '23. the two axes are independent',
    [iota.verdict, iota.unstamped.length, range('Iota').resolved],
    ['indeterminate', 2, 2],
  );
  // Of the four scenes, 'the ford' has no place in the text. The outer scene starts at 0 and still
  // counts as filled, because inputs are measured without `zeroIsEmpty`.
  same(
    '24. every input of the citation axis is there and has a writer',
    [
      inputs.filter(({ status, writer }) => status === 'ok' && writer).length,
      fillOf(inputs, 'bible_fact_evidence.char_start'),
      fillOf(inputs, 'scene_profiles.char_start'),
      fillOf(anchors, 'story_events.time_anchor'),
    ],
    [7, 'ok:11/11', 'ok:3/4', 'ok:1/7'],
  );
  // Eleven citations are seeded. Zeta's two find no scene, which leaves nine.
  same(
    '25. every citation is resolved or unresolved',
    [
      ranges.every(({ citations, resolved, unresolved }) => resolved + unresolved === citations),
      sumOf(ranges, ({ resolved }) => resolved),
      sumOf(ranges, ({ unresolved }) => unresolved),
    ],
    [true, 9, 2],
  );
  // Sorted before comparing, so the order in which the spans are read does not matter.
  same(
    '26. only a scene with a place in the text and an event has a span',
    spans.map(({ sceneName, eventId }) => `${sceneName}:${eventId}`).sort(),
    [
      `the inner moment:${SCENE_EVENT}inner`,
      `the outer stretch:${SCENE_EVENT}outer`,
      `the second stretch:${SCENE_EVENT}second`,
    ],
  );
}
