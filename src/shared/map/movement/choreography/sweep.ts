import { countLeading } from '../../../common/binarySearch';
import { resolveGlide, seqAtStoryTime, sweepSpanOf } from '../../../timeline/glideParameter';
import { clockOfStory, type WhatIfs } from '../../../timeline/whatIfs';
import type { GlideBasis, GlideStop, StoryClock } from '../../../types/timeline/storyClock';
import { clockEventsOf, type StoryEvent } from '../../../types/timeline/timeline';

/** How the playhead goes through the story. */

/** How long the whole story plays at 1×, on either axis. */
export const SWEEP_SECONDS = 30;
const SWEEP_EPSILON = 1e-6;

export interface SeqRange {
  min: number;
  max: number;
}

export interface StoryTiming {
  clock: StoryClock;
  /** From the first dated event to the last; null unless two are dated at different positions. */
  span: { prev: GlideStop; next: GlideStop } | null;
}

export const storyTimingOf = (events: readonly StoryEvent[], whatIfs: WhatIfs): StoryTiming => ({
  clock: clockOfStory(events, whatIfs),
  span: sweepSpanOf(clockEventsOf(events.filter(({ id }) => !whatIfs.has(id)))),
});

/**
 * The dated stretch of a range. Measured from the range's own ends, one undated first scene would keep the whole
 * story from playing by its clock.
 */
function spanOfRange(range: SeqRange | null, { span }: StoryTiming): StoryTiming['span'] {
  if (!range || !span) return null;
  const prev = span.prev.seqIndex >= range.min ? span.prev : { eventId: '', seqIndex: range.min };
  const next = span.next.seqIndex <= range.max ? span.next : { eventId: '', seqIndex: range.max };
  return prev.seqIndex < next.seqIndex ? { prev, next } : null;
}

export interface Sweep {
  /** What it really runs on: dates that can't set a rate leave it with the scene order. */
  basis: GlideBasis;
  /** The position after so many seconds of playing at 1×. */
  advance(seqIndex: number, seconds: number): number;
}

export function sweepOf(range: SeqRange | null, timing: StoryTiming, axis: GlideBasis): Sweep {
  if (!range) return { basis: 'scene-order', advance: (seqIndex) => seqIndex };
  const { clock } = timing;
  const width = range.max - range.min;
  const bySceneOrder = (seqIndex: number, seconds: number) =>
    Math.min(seqIndex + (width * seconds) / SWEEP_SECONDS, range.max);
  const span = axis === 'story-time' ? spanOfRange(range, timing) : null;
  if (!span || seqAtStoryTime(clock, span.prev, span.next, 0.5).basis !== 'story-time') {
    return { basis: 'scene-order', advance: bySceneOrder };
  }

  const { prev, next } = span;
  // The dated stretch has its share of the playing time; before and after it the scenes go by at their own pace.
  const spanSeconds = (SWEEP_SECONDS * (next.seqIndex - prev.seqIndex)) / width;
  const passedAt = (seqIndex: number) => resolveGlide(clock, prev, next, seqIndex).t;
  function byStoryTime(seqIndex: number, seconds: number): number {
    const inOrder = bySceneOrder(seqIndex, seconds);
    if (seqIndex < prev.seqIndex || seqIndex >= next.seqIndex) return inOrder;
    const passed = passedAt(seqIndex);
    // The scenes of one day take no story time, yet they are to be seen.
    if (passedAt(inOrder) === passed) return inOrder;
    const candidate = seqAtStoryTime(clock, prev, next, passed + seconds / spanSeconds).seqIndex;
    return candidate > seqIndex ? Math.min(candidate, endOfPassingTime(clock, seqIndex, candidate)) : inOrder;
  }
  return { basis: 'story-time', advance: byStoryTime };
}

/** Where time next stands still on the way from one position to another, so that a step doesn't leap over it. */
function endOfPassingTime({ points }: StoryClock, from: number, to: number): number {
  let at = countLeading(points.length, (each) => (points[each]?.seqIndex ?? Infinity) <= from);
  for (let point = points[at]; point && point.seqIndex < to; point = points[++at]) {
    const following = points[at + 1];
    if (following?.t === point.t && following.seqIndex > point.seqIndex) return point.seqIndex;
  }
  return to;
}

export const isAtEnd = (seqIndex: number, { max }: SeqRange): boolean => seqIndex >= max - SWEEP_EPSILON;

/** The positions at which somebody has a stop, ascending. */
export function movementScenes(movements: readonly { waypoints: readonly GlideStop[] }[]): number[] {
  const scenes = new Set<number>();
  for (const { waypoints } of movements) for (const { seqIndex } of waypoints) scenes.add(seqIndex);
  return [...scenes].sort((one, other) => one - other);
}

/** How many of the scenes lie at or before a position. */
export const scenePosAt = (scenes: readonly number[], seqIndex: number): number =>
  countLeading(scenes.length, (at) => (scenes[at] as number) <= seqIndex);

/** The globe plays the whole timeline, also where nobody moves. */
export const rangeWithEvents = (range: SeqRange | null, events: readonly { seqIndex: number }[]): SeqRange | null =>
  range &&
  events.reduce(
    ({ min, max }, { seqIndex }) => ({ min: Math.min(min, seqIndex), max: Math.max(max, seqIndex) }),
    range,
  );
