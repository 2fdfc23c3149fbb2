/*
 * Checks when a rate stated in the story is doubted against the dates of a journey. Two waypoints
 * on the equator become one leg, the leg is read together with the stated rate and the vessel, and
 * the findings are counted. A date without an hour leaves room for the whole day, which can excuse
 * a rate.
 */
import { expect, test } from 'vitest';
import { legFindings, legsFromWaypoints, readLeg } from '../../../src/shared/timeline/voyageSolver';
import type { RateUnit } from '../../../src/shared/types/timeline/storyClock';

/** A degree along the equator is 111 km. */
const stop = (id: string, seqIndex: number, lon: number) => ({
  ...{ id, eventId: id, seqIndex, placeId: id, placeName: id, frameId: 'craft', note: '' },
  ...{ lat: 0, lon },
});

// In the third row 4 degrees are about 276 miles. Arriving at midnight would mean 46 mph, but
// arriving late that day means about 9, so 20 mph is possible. The first train needs some 30 hours
// and takes 69 without a finding, whereas a steamer that takes 10 days for 5 is doubted.
test.each<[string, string, number, RateUnit, [degrees: number, left: string, arrived: string], number]>([
  ['that waits for buffaloes', 'train', 20, 'mph', [8.6, '1872-12-03T17:45', '1872-12-06T15:00'], 0],
  ['that leaps a bridge', 'train', 100, 'mph', [5.5, '1872-12-07', '1872-12-08'], 0],
  ['that arrives at some hour of the next day', 'train', 20, 'mph', [4, '1872-12-07T18:00', '1872-12-08'], 0],
  ['at thrice its rate', 'train', 20, 'mph', [8.6, '1872-12-07T18:00', '1872-12-08T04:00'], 1],
  ['that takes a week for an hour', 'train', 100, 'mph', [1.5, '1872-12-07', '1872-12-14'], 1],
  ['that crosses an ocean', 'steamer', 12, 'knots', [48, '1872-12-12', '1872-12-21'], 0],
  ['that crosses it in a day', 'steamer', 12, 'knots', [48, '1872-12-12', '1872-12-13'], 1],
  ['that is at sea for twice as long', 'steamer', 24, 'knots', [48, '1872-12-12', '1872-12-22'], 1],
])('a stated rate is doubted only where the dates leave no such journey: one %s', (...row) => {
  const [, vesselTypeWord, magnitude, unit, [degrees, ...dates], findings] = row;
  const waypoints = [stop('left', 1, 0), stop('arrived', 3, degrees)];
  const legs = legsFromWaypoints({ id: 'craft', name: 'Craft' }, waypoints, (id) => dates[id === 'left' ? 0 : 1]);
  // The rate is stated at position 2, between the departure at 1 and the arrival at 3.
  const stated = { magnitude, unit, quote: '', seqIndex: 2 };
  expect(legs.flatMap((leg) => legFindings(readLeg(leg, { stated, vesselTypeWord })))).toHaveLength(findings);
});
