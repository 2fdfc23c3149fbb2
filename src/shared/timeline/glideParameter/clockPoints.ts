import { countLeading } from '../../common/binarySearch';
import type {
  ClockEvent,
  ClockPoint,
  GlideStop,
  OrderingConflict,
  StoryClock,
  StoryTime,
} from '../../types/timeline/storyClock';
import type { AnchorKind } from '../../types/timeline/timeline';
import { DAY_MS, hasTimeOfDay, parseAnchor } from '../timeAnchors';

const GLIDE_ANCHOR_KINDS: readonly AnchorKind[] = ['absolute_date', 'solved_date'];
/** A date that we worked out ourselves is never held against the author. */
export const AUDIT_ANCHOR_KINDS: readonly AnchorKind[] = ['absolute_date'];

const bySeqIndex = (one: GlideStop, other: GlideStop): number => one.seqIndex - other.seqIndex;

interface DatedEvent extends GlideStop, ClockPoint {
  /** The last instant that the date allows: of a day without a time, its end. */
  latest: number;
}

function datedEvents(events: readonly ClockEvent[], kinds: readonly AnchorKind[]): DatedEvent[] {
  return events.flatMap(({ eventId, seqIndex, timeAnchor, anchorKind, authored }) => {
    const t = anchorKind && kinds.includes(anchorKind) ? parseAnchor(timeAnchor) : null;
    const source = anchorKind === 'solved_date' ? 'solved' : authored ? 'authored' : 'stated';
    if (t === null) return [];
    return { eventId, seqIndex, t, latest: hasTimeOfDay(timeAnchor) ? t : t + DAY_MS - 1, source };
  });
}

export function buildStoryClock(events: readonly ClockEvent[], kinds = GLIDE_ANCHOR_KINDS): StoryClock {
  const dated = datedEvents(events, kinds).sort(bySeqIndex);
  let runStart = 0;
  const forwardSince = dated.map(({ t }, at) => {
    if (t < (dated[at - 1]?.t ?? t)) runStart = at;
    return runStart;
  });
  return {
    points: dated.map(({ seqIndex, t, source }) => ({ seqIndex, t, source })),
    forwardSince,
    byEvent: new Map(dated.map(({ eventId, t, source }) => [eventId, { t, source }])),
    empty: dated.length === 0,
  };
}

// A playback asks for every mover on every frame, which is why nothing here walks the points.
const countPoints = ({ points }: StoryClock, passes: (seqIndex: number) => boolean): number =>
  countLeading(points.length, (at) => passes((points[at] as ClockPoint).seqIndex));

/** Null before the first date and after the last. */
export function timeAtSeq(clock: StoryClock, target: number): number | null {
  const reached = countPoints(clock, (seqIndex) => seqIndex <= target);
  const [prev, next] = [clock.points[reached - 1], clock.points[reached]];
  if (prev?.seqIndex === target) return prev.t;
  if (!prev || !next) return null;
  return prev.t + ((next.t - prev.t) * (target - prev.seqIndex)) / (next.seqIndex - prev.seqIndex);
}

export function timeAt(clock: StoryClock, { eventId, seqIndex }: GlideStop): StoryTime | null {
  const ownTime = clock.byEvent.get(eventId);
  if (ownTime) return ownTime;
  const t = timeAtSeq(clock, seqIndex);
  return t === null ? null : { t, source: 'interpolated' };
}

/** Whether no date from `s0` to `s1` runs backwards. */
export function spanIsCoherent(clock: StoryClock, s0: number, s1: number): boolean {
  const first = countPoints(clock, (seqIndex) => seqIndex < s0);
  const last = countPoints(clock, (seqIndex) => seqIndex <= s1) - 1;
  return (clock.forwardSince[last] ?? 0) <= first;
}

/** From the first dated event of the story to the last. */
export function sweepSpanOf(
  events: readonly ClockEvent[],
  kinds = GLIDE_ANCHOR_KINDS,
): { prev: GlideStop; next: GlideStop } | null {
  const stops = datedEvents(events, kinds)
    .map(({ eventId, seqIndex }) => ({ eventId, seqIndex }))
    .sort(bySeqIndex);
  const [prev, next] = [stops.at(0), stops.at(-1)];
  return prev && next && next.seqIndex > prev.seqIndex ? { prev, next } : null;
}

/** Takes the events in story order. */
export const orderingConflicts = (events: readonly ClockEvent[], kinds = AUDIT_ANCHOR_KINDS): OrderingConflict[] =>
  datedEvents(events, kinds).flatMap(({ eventId, latest }, at, dated) => {
    const prev = dated[at - 1];
    return prev && latest < prev.t ? { eventId, relatedEventId: prev.eventId } : [];
  });
