import type { GlideBasis, GlideResult, GlideStop, StoryClock, StoryTime } from '../../types/timeline/storyClock';
import { DAY_MS, HOUR_MS } from '../timeAnchors';
import { spanIsCoherent, timeAt, timeAtSeq } from './clockPoints';
import { readingClassOf } from './readingClasses';

const DAYS_A_MONTH = 30.44;
const MONTHS_FROM_DAYS = 45;

const clampToUnit = (value: number): number => Math.min(Math.max(value, 0), 1);

const ordinalT = (current: number, s0: number, s1: number): number => (current - s0) / (s1 - s0);

function elapsedPhrase(ms: number): string {
  const days = ms / DAY_MS;
  const about = (amount: number, singular: string, plural: string) =>
    Math.round(amount) <= 1 ? singular : `about ${Math.round(amount)} ${plural}`;
  if (days < 1) return about(ms / HOUR_MS, 'under an hour', 'hours');
  if (days < MONTHS_FROM_DAYS) return about(days, 'about a day', 'days');
  return about(days / DAYS_A_MONTH, 'about a month', 'months');
}

/** The times at the two ends of a stretch, or the note that says why the dates can't time it. */
function timeStretch(clock: StoryClock, prev: GlideStop, next: GlideStop): [StoryTime, StoryTime] | string {
  if (clock.empty || next.seqIndex <= prev.seqIndex) return 'Moving by scene order.';
  const [from, to] = [timeAt(clock, prev), timeAt(clock, next)];
  if (!from || !to) return 'Moving by scene order — the story gives no date near this stretch.';
  if (!spanIsCoherent(clock, prev.seqIndex, next.seqIndex)) {
    return 'Moving by scene order — the dates across this stretch run backwards against the story order, so they cannot set a rate.';
  }
  if (to.t < from.t) {
    return 'Moving by scene order — the dates around this stretch run backwards, so they cannot set a rate.';
  }
  if (to.t === from.t) {
    return 'Moving by scene order — no time passes between these two points, so there is no rate to show.';
  }
  return [from, to];
}

/** A stretch takes the first of these that either of its ends has, and else is stated. */
const SOURCE_PRECEDENCE = ['interpolated', 'solved', 'authored'] as const;

const NOTE_ENDINGS = {
  interpolated: 'worked out from the nearest dates the story gives.',
  solved: 'from a date worked out from the voyage.',
  authored: 'as you set it.',
  stated: 'as the story states it.',
};

/** The glide from one stop to the next: all that holds for the whole way, and how much of it lies behind at a place. */
export type Glide = Omit<GlideResult, 't'> & { tAt(current: number): number };

export function glideBetween(clock: StoryClock, prev: GlideStop, next: GlideStop): Glide {
  const [s0, s1] = [prev.seqIndex, next.seqIndex];
  const bySceneOrder = (current: number) =>
    s0 === s1 ? Number(current >= s1) : clampToUnit(ordinalT(current, s0, s1));
  const stretch = timeStretch(clock, prev, next);
  if (typeof stretch === 'string') {
    return {
      tAt: bySceneOrder,
      basis: 'scene-order',
      source: 'none',
      readingClass: null,
      note: stretch,
      elapsedHours: null,
    };
  }
  const [from, to] = stretch;
  const elapsed = to.t - from.t;
  const source = SOURCE_PRECEDENCE.find((each) => from.source === each || to.source === each) ?? 'stated';
  return {
    tAt(current) {
      const time = current > s0 && current < s1 ? timeAtSeq(clock, current) : null;
      return time === null ? bySceneOrder(current) : clampToUnit((time - from.t) / elapsed);
    },
    basis: 'story-time',
    source,
    readingClass: readingClassOf(source),
    note: `Moving by story time — ${elapsedPhrase(elapsed)}, ${NOTE_ENDINGS[source]}`,
    elapsedHours: elapsed / HOUR_MS,
  };
}

/** How far from one stop to the next a mover has come at the place `current` of the story. */
export function resolveGlide(clock: StoryClock, prev: GlideStop, next: GlideStop, current: number): GlideResult {
  const { tAt, ...reading } = glideBetween(clock, prev, next);
  return { t: tAt(current), ...reading };
}

/** The inverse of the glide: the place in the story at which a fraction of the time between two stops has passed. */
export function seqAtStoryTime(
  clock: StoryClock,
  prev: GlideStop,
  next: GlideStop,
  fraction: number,
): { seqIndex: number; basis: GlideBasis } {
  const [s0, s1, part] = [prev.seqIndex, next.seqIndex, clampToUnit(fraction)];
  const bySceneOrder = { seqIndex: s0 + (s1 - s0) * part, basis: 'scene-order' } as const;
  const stretch = timeStretch(clock, prev, next);
  if (typeof stretch === 'string') return bySceneOrder;
  if (part === 0 || part === 1) return { seqIndex: part === 0 ? s0 : s1, basis: 'story-time' };
  const [from, to] = stretch;
  const target = from.t + (to.t - from.t) * part;
  const { points } = clock;
  const at = points.findIndex(({ t }, each) => t <= target && target <= (points[each + 1]?.t ?? -Infinity));
  const [lower, upper] = [points[at], points[at + 1]];
  if (!lower || !upper) return bySceneOrder;
  const between = upper.t === lower.t ? 0 : (target - lower.t) / (upper.t - lower.t);
  const seqIndex = lower.seqIndex + (upper.seqIndex - lower.seqIndex) * between;
  return { seqIndex: Math.min(Math.max(seqIndex, s0), s1), basis: 'story-time' };
}
