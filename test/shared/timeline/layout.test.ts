import { expect, test } from 'vitest';
import {
  arrangeTimeline,
  orderLanes,
  type TimelineInputs,
  wholeSpanOf,
} from '../../../src/shared/timeline/layout/arrangement';
import {
  EVENT_ROW_Y,
  FAN_STEP,
  fannedY,
  hitTest,
  LANE_H,
  LANES_Y0,
  labelledTicks,
  REVEAL_Y,
  scrollTopShowing,
  spanAround,
  spanShowing,
  spanWithEvents,
  type Viewport,
  xOf,
} from '../../../src/shared/timeline/layout/viewport';
import type { StoryEvent } from '../../../src/shared/types/timeline/timeline';
import type { TimelineTrack } from '../../../src/shared/types/timeline/timelineModel';

const event = (id: string, seqIndex: number, more: Partial<StoryEvent> = {}) =>
  ({ id, seqIndex, title: id, timeAnchor: null, revealChapter: null, ...more }) as StoryEvent;

const track = (entityRef: string, ...appearances: TimelineTrack['appearances']): TimelineTrack => ({
  entityKind: 'character',
  entityRef,
  appearances,
});
const at = (eventId: string, seqIndex: number) => ({ eventId, seqIndex, role: null });

const STORY: TimelineInputs = {
  events: [
    event('ball', 1, { timeAnchor: ' Day 1 ', revealChapter: 2 }),
    event('trial', 3),
    event('trial (won)', 3),
    event('wreck', 9),
  ],
  tracks: [
    track('Ada'),
    track('Ivo', { ...at('wreck', 9), carriedBy: { frameId: 'petrel', frameName: 'the Petrel' } }),
    track('Mara', at('ball', 1), at('wreck', 9)),
  ],
  variantGroups: [['trial (won)', 'trial']],
};
const viewOf = (span: Viewport['span'], scrollTop = 0): Viewport => ({ span, width: 900, height: 400, scrollTop });

test.each<{ name: string; inputs: Partial<TimelineInputs>; marks: string; ticks: string }>([
  { name: 'story order', inputs: {}, marks: 'ball 1, trial 3, trial (won) 3, wreck 9', ticks: 'Day 1, #3, #4' },
  {
    name: 'a dragged event',
    inputs: { layout: { wreck: 0.5 } },
    marks: 'wreck 0.5, ball 1, trial 3, trial (won) 3',
    ticks: '#1, Day 1, #4',
  },
  {
    name: 'told order, where the unranked trail in the order in which they are drawn',
    inputs: { ordering: 'told', toldRank: new Map([['wreck', 7]]), layout: { ball: 4 } },
    marks: 'wreck 10, trial 20, trial (won) 30, ball 40',
    ticks: '#1, #2, #3, #4',
  },
  {
    name: 'filters, which leave the ticks',
    inputs: { hiddenEventIds: new Set(['trial']), filteredOutEventIds: new Set(['ball']) },
    marks: 'trial (won) 3, wreck 9',
    ticks: 'Day 1, #3, #4',
  },
])('events are placed: $name', ({ inputs, marks, ticks }) => {
  const placed = arrangeTimeline({ ...STORY, ...inputs });
  expect(placed.marks.map(({ event, pos }) => `${event.id} ${pos}`).join(', ')).toBe(marks);
  expect(placed.ticks.map(({ label }) => label).join(', ')).toBe(ticks);
});

test('a timeline of no event or one still has a width', () => {
  expect(wholeSpanOf(arrangeTimeline({ events: [], tracks: [] }))).toEqual([-0.05, 1.05]);
  expect(wholeSpanOf(arrangeTimeline({ events: [event('only', 7)], tracks: [] }))).toEqual([5.9, 8.1]);
});

test('by arrival, a lane without appearances goes last', () => {
  expect(orderLanes(STORY.tracks, 'appearance').map(({ entityRef }) => entityRef)).toEqual(['Mara', 'Ivo', 'Ada']);
});

const laneY = (place: number) => LANES_Y0 + (place + 0.5) * LANE_H;

test.each<{ inputs?: Partial<TimelineInputs>; scrollTop?: number; pos: number; y: number; tooltip?: string }>([
  { pos: 3, y: EVENT_ROW_Y + FAN_STEP / 2, tooltip: 'trial (won)\n◆ one scene in 2 realities (this is 2)' },
  { pos: 1, y: REVEAL_Y, tooltip: 'Revealed in chapter 2' },
  { pos: 1, y: REVEAL_Y, inputs: { reveal: { ball: null } } },
  { pos: 9, y: laneY(1), tooltip: 'Ivo — wreck\nNot named in this event — carried by the Petrel' },
  { pos: 9, y: laneY(1), scrollTop: LANE_H, tooltip: 'Mara — wreck' },
  { pos: 9, y: laneY(1), inputs: { hiddenTrackKeys: new Set(['character:Ada']) }, tooltip: 'Mara — wreck' },
  { pos: 5, y: laneY(2), inputs: { layout: { ball: 5 } }, tooltip: 'Mara — ball' },
  { pos: 1, y: laneY(2), inputs: { hiddenEventIds: new Set(['ball']) } },
  { pos: -1, y: laneY(2), inputs: { layout: { ball: -1 } } },
])('under the pointer at $pos, $y: $tooltip', ({ inputs, scrollTop, pos, y, tooltip }) => {
  const view = viewOf([0, 10], scrollTop);
  expect(hitTest(view, arrangeTimeline({ ...STORY, ...inputs }), xOf(view, pos), y)?.tooltip).toBe(tooltip);
});

test('of thousands of ticks a few round ones are labelled, and they stay during a pan', () => {
  const events = Array.from({ length: 5000 }, (_, place) => event(`scene ${place}`, place + 1));
  const labelsIn = (span: Viewport['span']) =>
    labelledTicks(viewOf(span), arrangeTimeline({ events, tracks: [] }), () => 30).map(({ label }) => label);
  expect(labelsIn([990, 3990])).toEqual(Array.from({ length: 15 }, (_, place) => `#${1000 + place * 200}`));
  expect(labelsIn([993, 3993])).toEqual(labelsIn([990, 3990]));
});

test('a date is labelled before the numbers around it, and no two labels touch', () => {
  const dates = new Map([
    [52, '1872-10-02'],
    [54, '1872-10-03'],
    [77, '1872-10-20'],
  ]);
  const events = Array.from({ length: 100 }, (_, at) =>
    event(`${at}`, at + 1, { timeAnchor: dates.get(at + 1) ?? null }),
  );
  const labels = labelledTicks(viewOf([0, 100]), arrangeTimeline({ events, tracks: [] }), (label) => label.length * 6);
  expect(labels.map(({ label }) => label)).toEqual(expect.arrayContaining(['1872-10-02', '1872-10-20', '#20']));
  const inOrder = labels.toSorted((one, other) => one.x - other.x);
  for (const [place, { x, half }] of inOrder.entries()) {
    const next = inOrder[place + 1];
    if (next) expect(x + half).toBeLessThan(next.x - next.half);
  }
});

test('however many events share a position, each can be clicked and none covers a lane', () => {
  const events = Array.from({ length: 20 }, (_, place) => event(`stop ${place}`, 5));
  const [view, placed] = [viewOf([0, 10]), arrangeTimeline({ events, tracks: [] })];
  for (const mark of placed.marks) {
    const y = fannedY(EVENT_ROW_Y, mark);
    expect(Math.abs(y - EVENT_ROW_Y)).toBeLessThan(LANES_Y0 - EVENT_ROW_Y);
    expect(hitTest(view, placed, xOf(view, 5), y)?.mark).toBe(mark);
  }
});

test('a focus keeps the zoom and the lanes in view, unless the event could not be seen in them', () => {
  expect(spanAround(viewOf([0, 10]), arrangeTimeline(STORY), 9)).toEqual([4, 14]);
  expect([9, 12].map((pos) => spanShowing(viewOf([0, 10]), arrangeTimeline(STORY), pos))).toEqual([
    [0, 10],
    [7, 17],
  ]);
  const events = Array.from({ length: 5000 }, (_, place) => event(`scene ${place}`, place));
  const long = arrangeTimeline({ events, tracks: events.map(({ id }) => track(id)) });
  const view = viewOf(spanAround(viewOf([0, 5000]), long, 35));
  expect(xOf(view, 36) - xOf(view, 35)).toBeGreaterThan(10);
  expect(scrollTopShowing(view, long, ['character:scene 900'])).toBe(899 * LANE_H);
  expect(scrollTopShowing(view, long, ['character:scene 900', 'character:scene 3'])).toBe(0);
});

test.each<{ drawn: Viewport['span']; kept: Viewport['span'] }>([
  { drawn: [-4, 2], kept: [-4, 2] },
  { drawn: [-20, -10], kept: [-9, 1] },
  { drawn: [30, 34], kept: [9, 13] },
])('a pan to $drawn stops at $kept, where there is still an event to see', ({ drawn, kept }) => {
  expect(spanWithEvents(drawn, arrangeTimeline(STORY))).toEqual(kept);
});
