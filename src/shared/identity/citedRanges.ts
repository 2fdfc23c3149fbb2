import { inNameOrder } from '../common/collator';
import type { CitedRange } from '../types/identity/identityActs';

/** Two names that are spoken in the same stretch of the story are seldom one person before and after a change. */

export interface CitedEvent {
  eventId: string;
  /** The event's place in story order. */
  seqIndex: number;
  sceneName: string;
}

/** Where a scene stands in its source text, with an event that is this scene. */
export interface SceneSpan extends CitedEvent {
  documentId: string;
  charStart: number;
  charEnd: number;
}

export type CitedVerdict = 'overlap' | 'disjoint' | 'indeterminate';

/** A single event is a point, too little to call a stretch. */
export const MIN_DISTINCT_EVENTS = 2;

export const emptyCitedRange = (ref: string): CitedRange => citedRangeOf(ref, [], 0);

const widthOf = (span: SceneSpan): number => span.charEnd - span.charStart;

const isCloserFit = (span: SceneSpan, rival: SceneSpan): boolean =>
  (widthOf(span) - widthOf(rival) || span.seqIndex - rival.seqIndex || (span.eventId < rival.eventId ? -1 : 1)) < 0;

/** The narrowest scene that holds the middle of a citation. Null when none does: the nearest one would be a guess. */
export function citedAtOf(
  spans: readonly SceneSpan[],
  documentId: string | null,
  charStart: number,
  charEnd?: number | null,
): CitedEvent | null {
  const point = Math.floor((charStart + (charEnd ?? charStart)) / 2);
  let best: SceneSpan | null = null;
  for (const span of spans) {
    if (point < span.charStart || point > span.charEnd || span.documentId !== documentId) continue;
    if (!best || isCloserFit(span, best)) best = span;
  }
  return best && { eventId: best.eventId, seqIndex: best.seqIndex, sceneName: best.sceneName };
}

export function citedRangeOf(ref: string, hits: readonly CitedEvent[], unresolved: number): CitedRange {
  const inStoryOrder = [...hits].sort((a, b) => a.seqIndex - b.seqIndex || inNameOrder(a.eventId, b.eventId));
  const [first, last] = [inStoryOrder.at(0), inStoryOrder.at(-1)];
  return {
    ref,
    citations: hits.length + unresolved,
    resolved: hits.length,
    unresolved,
    distinctEvents: new Set(hits.map(({ eventId }) => eventId)).size,
    firstEventId: first?.eventId ?? null,
    lastEventId: last?.eventId ?? null,
    firstSceneName: first?.sceneName ?? null,
    firstSeq: first?.seqIndex ?? null,
    lastSeq: last?.seqIndex ?? null,
  };
}

export function citedVerdict(ranges: readonly CitedRange[]): CitedVerdict {
  const stretches = ranges.flatMap(({ distinctEvents, firstSeq, lastSeq }) =>
    distinctEvents >= MIN_DISTINCT_EVENTS && firstSeq !== null && lastSeq !== null ? { firstSeq, lastSeq } : [],
  );
  if (stretches.length < 2) return 'indeterminate';
  const overlaps = stretches.some((stretch, at) =>
    stretches.slice(at + 1).some((other) => stretch.firstSeq <= other.lastSeq && other.firstSeq <= stretch.lastSeq),
  );
  return overlaps ? 'overlap' : 'disjoint';
}
