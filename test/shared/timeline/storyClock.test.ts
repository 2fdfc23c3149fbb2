/*
 * Checks how dates in story events become a clock, and how that clock times a move between two
 * stops. Text anchors are parsed to instants, the dated events are built into a clock, and the
 * clock is read both ways: from a scene position to elapsed time, and from a fraction of story
 * time back to a scene position. Where the dates give no usable span, both readings fall back to
 * scene order.
 */
import { expect, test } from 'vitest';
import {
  buildStoryClock,
  orderingConflicts,
  parseAnchor,
  rateReadingPhrase,
  resolveGlide,
  seqAtStoryTime,
  sweepSpanOf,
} from '../../../src/shared/timeline/glideParameter';
import { isReadableDate } from '../../../src/shared/timeline/timeAnchors';
import type { ClockEvent } from '../../../src/shared/types/timeline/storyClock';

// A bare date means midnight UTC, and an offset is subtracted, so 01:00:30.5+02:30 lands on the
// evening before. 1872 is a leap year and 1900 is not, hence the different fate of 29 February.
// The year 999999 lies beyond what a Date can hold.
test.each([
  ['1872-10-02', '1872-10-02T00:00:00.000Z'],
  ['1872-02-29T20:45', '1872-02-29T20:45:00.000Z'],
  ['1872-10-02T01:00:30.5+02:30', '1872-10-01T22:30:30.500Z'],
  ['0045-03-01', '0045-03-01T00:00:00.000Z'],
  ['12024-01-31', '+012024-01-31T00:00:00.000Z'],
  ['412-01-04', '0412-01-04T00:00:00.000Z'],
  ...[
    '--06-12',
    'Chapter 3',
    '2023-02-30',
    '1900-02-29',
    '1872-13-01',
    '1872',
    '412',
    '12-10-02',
    '1872-10-02T25:00',
    '999999-01-01',
    '',
  ].map((anchor) => [anchor, null]),
])('the anchor "%s" is %s', (anchor, instant) => {
  expect(parseAnchor(anchor)).toBe(instant && Date.parse(instant));
  // It waits for its year, and is no mistake.
  expect(isReadableDate(anchor ?? '')).toBe(instant !== null || anchor === '--06-12');
});

const stop = (seqIndex: number) => ({ eventId: `e${seqIndex}`, seqIndex });
const dated = (seqIndex: number, day: string, more: Partial<ClockEvent> = {}): ClockEvent => ({
  ...stop(seqIndex),
  timeAnchor: `1872-${day}`,
  anchorKind: 'absolute_date',
  ...more,
});
const [LEAVES, ARRIVES] = [dated(10, '10-02'), dated(20, '11-01')];

// With dates, t is the share of time passed: 5 October is 3 days into the 30 from LEAVES to
// ARRIVES, so 0.1 at the middle scene. Without a usable span it is the share of scenes, (15 - 10)
// / (20 - 10). In the row worked out from the nearest dates, 10 of 100 positions take a tenth of
// 30 days, 72 hours.
test.each<[string, ClockEvent[], number, number | null]>([
  ['Moving by scene order.', [dated(10, '10-02', { anchorKind: 'relative_label' })], 0.5, null],
  ['no date near this stretch', [LEAVES], 0.5, null],
  ['against the story order', [LEAVES, dated(12, '12-21'), ARRIVES], 0.5, null],
  ['around this stretch run backwards', [dated(0, '12-21'), dated(30, '10-02')], 0.5, null],
  ['no time passes', [LEAVES, dated(20, '10-02')], 0.5, null],
  [
    'about 30 days, as the story states it.',
    [dated(0, '12-21'), LEAVES, dated(15, '10-05'), ARRIVES, dated(30, '01-01')],
    0.1,
    720,
  ],
  ['about 3 days, worked out from the nearest dates', [LEAVES, dated(110, '11-01')], 0.5, 72],
  ['about a month, as you set it.', [LEAVES, dated(20, '11-16', { authored: true })], 0.5, 1080],
  [
    'about 2 hours, from a date worked out',
    [LEAVES, dated(20, '10-02T01:30', { anchorKind: 'solved_date' })],
    0.5,
    1.5,
  ],
])('halfway through the scenes: %s', (note, events, t, elapsedHours) => {
  const glide = resolveGlide(buildStoryClock(events), stop(10), stop(20), 15);
  expect(glide).toMatchObject({ note: expect.stringContaining(note), t, elapsedHours });
  expect(rateReadingPhrase([glide.readingClass]) === null).toBe(elapsedHours === null);
});

test('a playback by story time hurries through the scenes of a short while', () => {
  const events = [ARRIVES, dated(15, '10-05'), LEAVES];
  const at = (fraction: number, some = events) => seqAtStoryTime(buildStoryClock(some), stop(10), stop(20), fraction);
  expect(sweepSpanOf(events)).toEqual({ prev: stop(10), next: stop(20) });
  expect(sweepSpanOf([LEAVES])).toBeNull();
  // Story time 0.55 is day 16.5 of 30. Position 15 is day 3, so 13.5 of the remaining 27 days have
  // passed and the result is 15 + 2.5. A fraction above 1 stops at the last scene.
  expect([0, 0.1, 0.55, 1.7].map((fraction) => at(fraction).seqIndex)).toEqual([10, 15, 17.5, 20]);
  expect(at(0.25, [])).toEqual({ seqIndex: 12.5, basis: 'scene-order' });
});

test('only a stated date that runs backwards is a conflict', () => {
  const solved = dated(15, '01-01', { anchorKind: 'solved_date' });
  // The solved date and the impossible 30 February are passed over, so e30 is held against e20.
  // The event e40 shares its day with e30 and is no conflict, though it too is earlier than e20.
  const events = [LEAVES, solved, ARRIVES, dated(25, '02-30'), dated(30, '10-30'), dated(40, '10-30')];
  expect(orderingConflicts(events)).toEqual([{ eventId: 'e30', relatedEventId: 'e20' }]);
});
