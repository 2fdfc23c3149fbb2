/*
 * Checks the arithmetic of distance, time and rate on one sea passage, and the rule that a
 * measured, a stated and an assumed speed stay separate readings. A few variations of a single leg
 * are read once when the module loads and are then shared by the checks, which cover solving for a
 * missing date, contradictions, summaries and the words shown to the reader. Only the check of
 * anchor kinds needs a database.
 */
import {
  crossReadingFor,
  readingClassOf,
  readingWordOf,
  voyageSpansFrom,
} from '../../../shared/timeline/glideParameter';
import { greatCircleKm, MIN_LEG_KM, RATE_KMH, solveTriangle } from '../../../shared/timeline/travelRates';
import {
  chooseRate,
  legFindings,
  legsFromWaypoints,
  readLeg,
  solveLegTime,
  summarise,
} from '../../../shared/timeline/voyageSolver';
import { CLASS_ORDER, type ReadingClass } from '../../../shared/types/timeline/storyClock';
import type { ReadingSlot, StatedRate, VoyageLeg } from '../../../shared/types/timeline/voyage';
import { getRawDatabase } from '../../db/database';
import { getEvent } from '../../db/queries/timeline/storyEvents';
import { type Recorder, sameIn, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { COUNTED_CLOSING } from './closings';

type Ok = Recorder['ok'];
type Same = ReturnType<typeof sameIn>;

const RANGOON = { id: 'fr-rangoon', name: 'Rangoon' };
const SINGAPORE = { placeName: 'Singapore', lat: 1.295, lon: 103.8539 };
const HONG_KONG = { placeName: 'Victoria Port, Hong Kong', lat: 22.3069, lon: 114.1831 };
/**
 * The two stops are neighbours in the list and share one frame, so they make a single leg from
 * place 230 to place 280.
 */
const WAYPOINTS = [
  { id: 'vw-1', eventId: 'ev-230', seqIndex: 230, ...SINGAPORE },
  { id: 'vw-2', eventId: 'ev-280', seqIndex: 280, ...HONG_KONG },
].map((stop) => ({ ...stop, frameId: RANGOON.id, placeId: `pl-${stop.id}`, note: '' }));
/**
 * Seven days apart, which is the 168 hours used below.
 */
const DATES: Record<string, string> = { 'ev-230': '1872-10-30', 'ev-280': '1872-11-06' };

/**
 * Place 250 lies between the two stops, so the quotation falls within the passage.
 */
const NINE_KNOTS: StatedRate = {
  magnitude: 9,
  unit: 'knots',
  quote: 'Between eight and nine knots the hour.',
  seqIndex: 250,
};
const HUNDRED_MPH: StatedRate = {
  magnitude: 100,
  unit: 'mph',
  quote: 'The train ran at a hundred miles an hour.',
  seqIndex: 250,
};

const legsOf = (waypoints = WAYPOINTS) => legsFromWaypoints(RANGOON, waypoints, (eventId) => DATES[eventId]);

/**
 * Starts from the one real leg and replaces only the given fields. Without a stated rate or a word
 * for the vessel, the dates are all that is left to give a speed.
 */
const read = (changes: Partial<VoyageLeg>, stated: StatedRate | null = null, vesselTypeWord: string | null = null) =>
  readLeg({ ...(legsOf()[0] as VoyageLeg), ...changes }, { stated, vesselTypeWord });

/**
 * Has all three readings: dates at both ends, nine knots in the prose, and a steamer.
 */
const full = read({}, NINE_KNOTS, 'steamer');
/**
 * Both ends have the same position, which is a distance of 0, whereas the next leg has no position
 * for its destination and so no distance at all.
 */
const colocated = read({ toLat: SINGAPORE.lat, toLon: SINGAPORE.lon }, NINE_KNOTS, 'steamer');
const unpositioned = read({ toLat: null, toLon: null });
/**
 * Without an arrival date no speed can be measured, so the nine knots are the best reading left.
 */
const openEnded = read({ toAnchor: null }, NINE_KNOTS, 'steamer');

const readingIn = (slot: ReadingSlot) => (slot.present ? slot.reading : null);
const reasonIn = (slot: ReadingSlot): string => (slot.present ? '' : slot.absent.reason);
/**
 * Absent readings are dropped, so a length of 3 proves that all are there. They are listed as
 * measured, stated and assumed, the order expected of CLASS_ORDER.
 */
const rates = [full.impliedRate, full.statedRate, full.defaultRate].flatMap((slot) => readingIn(slot) ?? []);

function checkTriangle(ok: Ok, same: Same): void {
  const distanceKm = greatCircleKm(SINGAPORE, HONG_KONG);
  const solved = solveTriangle({ distanceKm, hours: 168 });
  // 16.668 km/h is nine knots, at 1.852 km/h to the knot.
  const allThree = { distanceKm, hours: 168, rateKmh: 16.668 };
  // Compares the field names of the refusals for no side, one side and three sides. A stray number
  // on any of them would show up as an extra key.
  const refusalFields = [{}, { distanceKm }, allThree].map((sides) => Object.keys(solveTriangle(sides)).join());
  // A zero takes the place of each side in turn, so neither a division by zero nor a rate of 0 can
  // pass as a solution.
  const withZero = [
    { distanceKm: 0, hours: 168 },
    { distanceKm, rateKmh: 0 },
    { distanceKm, hours: 0 },
  ];
  ok('A1 Singapore lies 2,590 km from Hong Kong', Math.abs(distanceKm - 2589.72) < 1, distanceKm);
  same('A2 distance and time give the rate', solved.ok && solved.derived, 'rate');
  same('A3 three sides are compared, not solved', solveTriangle(allThree).ok, false);
  same('A4 a refusal carries no number', refusalFields, ['ok,reason', 'ok,reason', 'ok,reason']);
  same(
    'A5 a zero is no side',
    withZero.map(solveTriangle).filter((each) => each.ok),
    [],
  );
}

function checkReadings(ok: Ok, same: Same): void {
  const [measured, stated, assumed] = rates;
  const bare = read({});
  same('B1 all three readings are present', rates.length, 3);
  same(
    'B2 each has its own class',
    rates.map(({ readingClass }) => readingClass),
    [...CLASS_ORDER],
  );
  same('B3 and its own number', new Set(rates.map(({ kmh }) => kmh)).size, 3);
  // About 2,590 km in 168 hours is 15.4 km/h, or 8.32 knots.
  ok('B4 the dates measure 8.32 knots', Math.abs((measured?.kmh ?? 0) / RATE_KMH.knots.kmh - 8.32) < 0.05, measured);
  ok('B5 the claim quotes the prose', stated?.detail.includes('eight and nine knots') === true, stated);
  ok('B6 the assumption names its word', assumed?.detail.includes('steamer') === true, assumed);
  // Nothing was stated and no vessel named for this leg, so both readings must say why they are
  // missing.
  ok('B7 an absent reading is a reason', reasonIn(bare.statedRate) !== '' && reasonIn(bare.defaultRate) !== '', bare);
  // "Steamer" leads to an assumed speed, but "ship" is too wide a word to do so.
  same('B8 a category of craft gives no rate', read({}, null, 'ship').defaultRate.present, false);

  const [near, nowhere] = [summarise([colocated]), summarise([unpositioned])];
  same('C1 two stops at one position are 0 km apart', colocated.distanceKm, 0);
  same('C2 which is below the floor', colocated.belowFloor, true);
  ok(
    'C3 so no rate is measured',
    reasonIn(colocated.impliedRate).includes(`${MIN_LEG_KM} km floor`),
    colocated.impliedRate,
  );
  // A leg under the floor is counted as such and not as measurable, so it cannot pass for a
  // measured speed.
  same('C4 and that is counted', [near.belowFloor, near.measurable], [1, 0]);
  // Null and 0 have to stay apart: an unknown distance is counted as unpositioned, a known
  // distance of nothing as below the floor.
  same(
    'C5 no position is another state',
    [unpositioned.distanceKm, nowhere.unpositioned, nowhere.belowFloor],
    [null, 1, 0],
  );
}

function checkSolving(ok: Ok, same: Same): void {
  const solved = solveLegTime(openEnded);
  const undated = solveLegTime(read({ fromAnchor: null, toAnchor: null }, NINE_KNOTS));
  const yearless = read({ fromAnchor: '--10-30', toAnchor: null }, NINE_KNOTS);
  same('D1 a leg with both dates is not solved', solveLegTime(full).ok, false);
  same('D2 one with the first is solved forwards', solved.ok && [solved.target, solved.eventId], ['to', 'ev-280']);
  // About 2,590 km at 16.668 km/h takes 155 hours, or 6.5 days. From the 30th of October that ends
  // on the 5th of November; the half day does not carry it to the 6th.
  same('D3 nine knots take six and a half days', solved.ok && solved.timeAnchor, '1872-11-05');
  ok(
    'D4 it says what it rests on',
    solved.ok && solved.basis.readingClass === 'claim' && solved.basis.detail !== '',
    solved,
  );
  // The full leg has every reading and takes the measured one. The open-ended leg has no
  // measurement, so the claim comes before the assumption.
  same(
    'D5 measured comes before stated before assumed',
    [full, openEnded].map((leg) => chooseRate(leg)?.readingClass),
    ['measurement', 'claim'],
  );
  ok('D6 a leg without dates is refused with a reason', !undated.ok && undated.reason !== '', undated);
  // The stated speed is there, so it is the missing year alone that stops the leg from being
  // solved.
  same(
    'E1 nothing is counted from a date without a year',
    [yearless.impliedRate.present, solveLegTime(yearless).ok],
    [false, false],
  );
}

function checkAnchorKinds(same: Same): void {
  // With OR IGNORE, SQLite skips a row that breaks a constraint and does not throw, so a refused
  // kind shows as 0 changes.
  const insert = getRawDatabase().prepare(
    "INSERT OR IGNORE INTO story_events (id, seq_index, title, time_anchor, anchor_kind) VALUES (?, ?, 'solved', '1872-11-06', ?)",
  );
  // The same statement succeeds here with a listed kind, so the later refusal comes from the kind
  // and not from the shape of the row.
  insert.run('ev-solved', 10, 'solved_date');
  same('E2 a series can hold a solved date', getEvent('ev-solved')?.anchorKind, 'solved_date');
  same('E3 and no kind outside its list', insert.run('ev-bad', 20, 'guessed').changes, 0);
}

function checkFindings(ok: Ok, same: Same): void {
  const findings = legFindings(read({}, HUNDRED_MPH, 'train'));
  // Only the places in the order change, not the events, so the id must come out the same.
  const renumbered = legFindings(read({ fromSeqIndex: 9990, toSeqIndex: 9991 }, HUNDRED_MPH, 'train'));
  const id = 'rate-contradiction|ev-230|ev-280';
  same('F1 a hundred miles an hour contradict the dates', findings.length, 1);
  // A hundred miles an hour is 86.9 knots, which is 944% above the measured 8.3.
  ok(
    'F2 the finding names both readings',
    /MEASURE 8\.3 .* STATES 86\.9 .* 944%/.test(findings[0]?.detail ?? ''),
    findings,
  );
  // Nine knots against 8.32 is about 8% more, too little to count as a contradiction.
  same('F3 nine knots are loose description', legFindings(full), []);
  same('F4 its id is made of the two events', findings[0]?.id, id);
  same('F5 and survives a renumbering', renumbered[0]?.id, id);
  // The first leg has only its measurement and the second only its claim, so neither has two
  // readings to compare.
  same(
    'F6 one reading alone finds nothing',
    [read({}), read({ toAnchor: null }, HUNDRED_MPH)].flatMap(legFindings),
    [],
  );
}

function checkLegs(same: Same): void {
  const report = summarise([full, colocated, unpositioned]);
  same('G1 two waypoints make one leg', legsOf().length, 1);
  same('G2 its dates are those of the events', [full.leg.fromAnchor, full.leg.toAnchor], ['1872-10-30', '1872-11-06']);
  same('G3 one waypoint makes none', legsOf(WAYPOINTS.slice(0, 1)), []);
  // One leg of each kind goes in, and the three states add up to the three legs, so none is
  // counted twice or left out.
  same(
    'G4 each leg is in one state',
    [report.legs, report.measurable, report.belowFloor, report.unpositioned],
    [3, 1, 1, 1],
  );
}

function checkSharedWords(ok: Ok, same: Same): void {
  const spans = voyageSpansFrom([full]);
  // The passage from 250 to 290 overlaps the leg, which runs from 230 to 280. Its class is what
  // varies between the calls.
  const against = (readingClass: ReadingClass | null, some = spans) =>
    crossReadingFor(some, [{ s0: 250, s1: 290, readingClass }]);
  // The leg is measured and the passage merely assumed, so the two differ and there is something
  // to point to.
  const cross = against('assumption');
  const title = cross?.title ?? '';
  const sources = ['stated', 'authored', 'interpolated', 'none'] as const;
  same(
    "H1 a label is its class's word",
    rates.map(({ label }) => label),
    CLASS_ORDER.map(readingWordOf),
  );
  same('H2 the three words differ', new Set(CLASS_ORDER.map(readingWordOf)).size, 3);
  same(
    'H3 a solved date is measured',
    [readingClassOf('solved'), readingWordOf('measurement')],
    ['measurement', 'measured'],
  );
  // The three sources with a class are two claims and an assumption; scene order, "none", answers
  // null.
  same('H4 only scene order has no class', sources.map(readingClassOf), ['claim', 'claim', 'assumption', null]);
  same(
    'H5 a span has the best reading of its leg',
    spans.map(({ readingClass }) => readingClass),
    ['measurement'],
  );
  same('H6 a leg without readings makes no span', voyageSpansFrom([unpositioned]), []);
  same('H7 another reading of a passage is pointed to', [cross?.word, cross?.frameId], ['measured', RANGOON.id]);
  // The title must call the other reading separate, and may hold no word that ranks one above the
  // other. The pattern looks for whole words in any case.
  ok(
    'H8 without ranking the two',
    title.includes('separate reading, not a correction') &&
      !/\b(?:better|wrong|should|instead|more accurate)\b/i.test(title),
    title,
  );
  // Nothing is pointed to when the classes agree, when the passage has no class, or when there are
  // no spans to compare with.
  same(
    'H9 agreement is no news',
    [against('measurement'), against(null), against('assumption', [])],
    [null, null, null],
  );
}

const banner = 'VOYAGE smoke — distance · rate · time, and the three readings that stay apart\n';

export const runVoyageSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'VOYAGE', banner, closing: COUNTED_CLOSING }, async ({ ok }) => {
    const same = sameIn({ ok });
    checkTriangle(ok, same);
    checkReadings(ok, same);
    checkSolving(ok, same);
    // Awaited, so that the results of the database check are recorded before the next checks run
    // and before the run closes.
    await withEmptySeries(() => checkAnchorKinds(same));
    checkFindings(ok, same);
    checkLegs(same);
    checkSharedWords(ok, same);
  });
