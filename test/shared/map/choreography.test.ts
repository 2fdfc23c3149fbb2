import { expect, test } from 'vitest';
import { flattenRoster, glyphsAt, rosterAt, searchRoster } from '../../../src/shared/map/movement/carrierRoster';
import {
  createStageReader,
  frameStaging,
  globeStaging,
  SWEEP_SECONDS,
  storyTimingOf,
  sweepOf,
} from '../../../src/shared/map/movement/choreography';
import type { FrameMovement } from '../../../src/shared/types/map/frameMovement';
import type { AssembledMovement, CarrierRoster, MemberKind } from '../../../src/shared/types/map/movement';
import type { StoryEvent } from '../../../src/shared/types/timeline/timeline';

type Carried = [carrier: string, kind: MemberKind, ref: string, fromSeq?: number, toSeq?: number];

/** Every carrier stands at the harbour in scene 1. */
function rosterOf(carried: Carried[]): CarrierRoster {
  const ids = [...new Set(carried.flatMap(([carrier, kind, ref]) => (kind === 'frame' ? [carrier, ref] : carrier)))];
  return {
    frames: ids.map((id) => ({ id, name: id, kind: 'vessel' })),
    members: carried.map(([frameId, subjectKind, subjectRef, fromSeq = null, toSeq = null]) => ({
      frameId,
      subjectKind,
      subjectRef,
      fromSeq,
      toSeq,
    })),
    places: ids.map((frameId) => ({ frameId, seqIndex: 1, placeId: 'harbour' })),
    scenes: [1],
  };
}

const rowsOf = (carried: Carried[]) => flattenRoster(rosterAt(rosterOf(carried), 1));
const outline = (rows: ReturnType<typeof rowsOf>) =>
  rows.map((row) => `${row.depth}${row.type === 'member' ? row.ref : row.name + (row.truncated ? '!' : '')}`).join(' ');

test.each<[string, Carried[], string]>([
  [
    'only those aboard now, each once',
    [
      ['A', 'character', 'z', 1],
      ['A', 'character', 'z'],
      ['A', 'prop', 'b', 0, 1],
      ['A', 'character', 'gone', 0, 0],
    ],
    '0A 1b 1z',
  ],
  [
    'a loop under a root is cut',
    [
      ['R', 'frame', 'B'],
      ['A', 'frame', 'B'],
      ['B', 'frame', 'A'],
    ],
    '0R 1B 2A!',
  ],
  [
    'a loop without a root is not listed',
    [
      ['A', 'frame', 'B'],
      ['B', 'frame', 'A'],
    ],
    '',
  ],
])('roster: %s', (_, carried, expected) => {
  expect(outline(rowsOf(carried))).toBe(expected);
});

test('a chain of eighteen carriers is cut at depth 16', () => {
  const rows = rowsOf(Array.from({ length: 17 }, (_, at): Carried => [`c${at}`, 'frame', `c${at + 1}`]));
  expect(outline(rows.slice(-2))).toBe('15c15 16c16!');
});

test('two carriers at one place count a shared member once, and a search keeps what is above and beneath a match', () => {
  const carried: Carried[] = [
    ['Ship', 'frame', 'Boat'],
    ['Boat', 'character', 'Ann'],
    ['Ship', 'character', 'Bo'],
    ['Wagon', 'character', 'Ann'],
  ];
  expect(glyphsAt(rosterOf(carried), 1)).toMatchObject([{ placeId: 'harbour', total: 2 }]);
  const found = (name: string) =>
    searchRoster(rowsOf(carried), (row) => (row.type === 'member' ? row.ref : row.name) === name);
  expect([outline(found('Boat').rows), outline(found('Bo').rows)]).toEqual(['0Ship 1Boat 2Ann', '0Ship 1Bo']);
  expect(found('Ann')).toMatchObject({ matched: 2, total: 3 });
});

const timingOf = (dates: Record<number, string>) =>
  storyTimingOf(
    Object.entries(dates).map(
      ([at, timeAnchor]) =>
        ({ id: `s${at}`, seqIndex: Number(at), timeAnchor, anchorKind: 'absolute_date' }) as StoryEvent,
    ),
    new Map(),
  );

const stop = (seqIndex: number, placeId: string, frameX: number | null) => ({
  eventId: `s${seqIndex}`,
  seqIndex,
  placeId,
  placeName: placeId,
  frameX,
  frameY: frameX,
  lat: placeId === 'nowhere' ? null : 0,
  lon: 0,
});
const movement = {
  movements: [
    { entityKind: 'character', entityRef: 'Ann', waypoints: [stop(1, 'harbour', 0), stop(3, 'isle', 9)] },
    { entityKind: 'item', entityRef: 'Chest', waypoints: [stop(1, 'harbour', 0), stop(4, 'moon', null)] },
    { entityKind: 'character', entityRef: 'Bo', waypoints: [stop(1, 'quay', 1)] },
    { entityKind: 'character', entityRef: 'Late', waypoints: [stop(9, 'isle', 9)] },
  ],
  carriers: {
    ...rosterOf([
      ['Ship', 'prop', 'Chest'],
      ['Ship', 'character', 'Bo'],
    ]),
    placeCoords: [{ placeId: 'harbour', frameX: 0, frameY: 0 }],
  },
};
const { clock } = timingOf({ 1: '1872-10-01', 2: '1872-10-02', 3: '1872-10-05' });

test('on the globe a mover keeps the pace of the dates, and a carrier holds only its members on its own spot', () => {
  const stage = createStageReader(globeStaging(movement as unknown as AssembledMovement), clock, []).stageAt(2);
  expect(stage.dots).toMatchObject([
    { entityRef: 'Ann', t: 0.25, toPlaceId: 'isle' },
    { entityRef: 'Bo', t: 0, toPlaceId: null },
  ]);
  expect(stage.carrierGlyphs).toMatchObject([{ label: 'Ship', total: 2, movers: 1, anchor: { entityRef: 'Chest' } }]);
  expect(stage.glideNote).toMatch(/^2 readings in play — Moving by story time — about 4 days/);
});

test('a group is drawn until the scene after its last, and then whoever is still in it', () => {
  const roster = rosterOf([
    ['Party', 'character', 'Ann', 1, 1],
    ['Party', 'character', 'Bo', 1, 3],
  ]);
  const { carriersAt } = createStageReader(
    globeStaging({ ...movement, carriers: roster } as unknown as AssembledMovement),
    clock,
    [],
  );
  expect([1, 2.9, 3, 4].map((at) => carriersAt(at).glyphs.map(({ total }) => total))).toEqual([[2], [2], [1], []]);
});

test('a mover at a place without a position does not count as one on the globe', () => {
  const movements = [{ entityKind: 'item', entityRef: 'Lost', waypoints: [stop(1, 'quay', 1), stop(2, 'nowhere', 1)] }];
  const { stageAt } = createStageReader(globeStaging({ movements } as unknown as AssembledMovement), clock, []);
  expect([1, 2].map((at) => stageAt(at).movers.length)).toEqual([1, 0]);
});

test('on a local map nobody glides to a place that it cannot show, and whoever is there is off stage', () => {
  const { stageAt } = createStageReader(frameStaging(movement as unknown as FrameMovement), clock, []);
  expect(stageAt(2)).toMatchObject({
    offStage: 1,
    carrierGlyphs: [{ at: [0, 0], anchor: { entityRef: 'Chest', to: null } }],
  });
  expect(stageAt(4)).toMatchObject({ offStage: 2, carrierGlyphs: [{ anchor: null }] });
});

/** The seconds at which a playhead that sets out from 0 passes each tenth position up to 40. */
function passings(dates: Record<number, string>): number[] {
  const { advance } = sweepOf({ min: 0, max: 40 }, timingOf(dates), 'story-time');
  let [seqIndex, seconds] = [0, 0];
  return [10, 20, 30, 40].map((mark) => {
    for (; seqIndex < mark && seconds < 3 * SWEEP_SECONDS; seconds += 0.01) seqIndex = advance(seqIndex, 0.01);
    return Math.round((40 * seconds) / SWEEP_SECONDS);
  });
}

test.each([
  ['undated ends go by scene order', { 10: '1872-10-01', 20: '1872-10-02', 30: '1872-10-05' }, [10, 15, 30, 40]],
  [
    'a day that stands still is not leapt over',
    { 10: '1872-10-01', 20: '1872-10-02', 30: '1872-10-02' },
    [10, 30, 40, 50],
  ],
  ['nor in the middle', { 0: '1872-10-01', 10: '1872-10-02', 20: '1872-10-02', 40: '1872-10-05' }, [10, 20, 35, 50]],
  ['dates that run backwards set no pace', { 10: '1872-10-09', 20: '1872-10-02', 30: '1872-10-20' }, [10, 20, 30, 40]],
])('playing by story time: %s', (_, dates, expected) => {
  expect(passings(dates)).toEqual(expected);
});
