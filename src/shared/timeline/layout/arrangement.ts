import { variantLabelOf } from '../../records/variantNames';
import { coResidentOffsets, type StoryEvent, type TimelineLayout } from '../../types/timeline/timeline';
import type { TimelineTrack } from '../../types/timeline/timelineModel';

/** Where events and lanes stand on the timeline, whatever part of it is in view. */

/** The order in which things happen, or that in which the reader is told of them. */
export type TimelineOrdering = 'fabula' | 'told';
export type LaneOrder = 'type' | 'appearance';

export interface TimelineInputs {
  events: readonly StoryEvent[];
  tracks: readonly TimelineTrack[];
  layout?: TimelineLayout | undefined;
  /** An entry wins over the event's own chapter, also a null one. */
  reveal?: Readonly<Record<string, number | null>> | undefined;
  ordering?: TimelineOrdering | undefined;
  toldRank?: ReadonlyMap<string, number> | undefined;
  /** Each is one scene in several realities. */
  variantGroups?: readonly (readonly string[])[] | undefined;
  hiddenEventIds?: ReadonlySet<string> | undefined;
  filteredOutEventIds?: ReadonlySet<string> | undefined;
  hiddenTrackKeys?: ReadonlySet<string> | undefined;
}

export interface Mark {
  event: StoryEvent;
  pos: number;
  /** Steps above or below its row, among the events at the same position. */
  fan: number;
  variant: { index: number; total: number; label: string } | null;
  revealChapter: number | null;
}

export interface Dot {
  mark: Mark;
  pos: number;
  carrier: string | null;
}

export interface Tick {
  pos: number;
  label: string;
  /** Its label is when something happens, and no mere number. */
  isDated: boolean;
}

/** Its ticks and marks rise by position. */
export interface Arrangement {
  ticks: Tick[];
  /** Of the events that are shown. */
  marks: Mark[];
  markOf: ReadonlyMap<string, Mark>;
  /** Of the hidden ones too. */
  positions: ReadonlyMap<string, number>;
  lanes: readonly TimelineTrack[];
}

export type Span = readonly [from: number, to: number];

const TOLD_STEP = 10;
/** As far as a fan reaches without covering the first lane. One of more events is drawn closer. */
const WIDEST_FAN = 1.75;

export const laneKey = ({ entityKind, entityRef }: Pick<TimelineTrack, 'entityKind' | 'entityRef'>): string =>
  `${entityKind}:${entityRef}`;

export const laneNameOf = ({ knownName, entityRef }: TimelineTrack): string => knownName ?? entityRef;

export function orderLanes(tracks: readonly TimelineTrack[], order: LaneOrder): readonly TimelineTrack[] {
  const arrival = ({ appearances }: TimelineTrack) => appearances[0]?.seqIndex ?? Number.MAX_VALUE;
  return order === 'type' ? tracks : tracks.toSorted((a, b) => arrival(a) - arrival(b));
}

const indexVariantGroups = (groups: readonly (readonly string[])[]) =>
  new Map(groups.flatMap((ids) => ids.toSorted().map((id, index) => [id, { index, total: ids.length }] as const)));

export function revealChapterOf(event: StoryEvent, reveal: TimelineInputs['reveal']): number | null {
  const entry = reveal?.[event.id];
  return entry === undefined ? event.revealChapter : entry;
}

function inPositionOrder({ events, layout, ordering, toldRank }: TimelineInputs) {
  const inStoryOrder = events
    .map((event) => ({ event, id: event.id, pos: layout?.[event.id] ?? event.seqIndex }))
    .sort((a, b) => a.pos - b.pos);
  if (ordering !== 'told') return inStoryOrder;
  const rank = (id: string) => toldRank?.get(id) ?? Number.MAX_SAFE_INTEGER;
  return inStoryOrder
    .sort((a, b) => rank(a.id) - rank(b.id))
    .map((placed, place) => ({ ...placed, pos: (place + 1) * TOLD_STEP }));
}

function fansOf(placed: readonly { id: string; pos: number }[]): Map<string, number> {
  const offsets = coResidentOffsets(placed);
  const reach = new Map<number, number>();
  for (const { id, pos } of placed) reach.set(pos, Math.max(reach.get(pos) ?? WIDEST_FAN, offsets.get(id) ?? 0));
  return new Map(placed.map(({ id, pos }) => [id, ((offsets.get(id) ?? 0) * WIDEST_FAN) / (reach.get(pos) ?? 1)]));
}

/** A hidden event keeps its tick and its place in a fan, so that a filter moves nothing. */
export function arrangeTimeline(inputs: TimelineInputs): Arrangement {
  const placed = inPositionOrder(inputs);
  const fans = fansOf(placed);
  const variants = indexVariantGroups(inputs.variantGroups ?? []);

  const ticks = new Map(
    placed.map(({ event, pos }, place) => {
      const anchor = inputs.ordering === 'told' ? '' : event.timeAnchor?.trim();
      return [pos, { pos, label: anchor || `#${place + 1}`, isDated: Boolean(anchor) }];
    }),
  );
  const marks = placed
    .filter(({ id }) => !inputs.hiddenEventIds?.has(id) && !inputs.filteredOutEventIds?.has(id))
    .map(({ event, id, pos }): Mark => {
      const among = variants.get(id);
      const variant = among && { ...among, label: variantLabelOf(event.title) || `${among.index + 1}/${among.total}` };
      const revealChapter = revealChapterOf(event, inputs.reveal);
      return { event, pos, fan: fans.get(id) ?? 0, variant: variant ?? null, revealChapter };
    });
  return {
    ticks: [...ticks.values()],
    marks,
    markOf: new Map(marks.map((mark) => [mark.event.id, mark])),
    positions: new Map(placed.map(({ id, pos }) => [id, pos])),
    lanes: inputs.tracks.filter((track) => !inputs.hiddenTrackKeys?.has(laneKey(track))),
  };
}

/** Worked out only for the lanes in view: a long series has thousands. */
export function dotsOf({ markOf }: Arrangement, { appearances }: TimelineTrack): Dot[] {
  const dots: Dot[] = [];
  for (const { eventId, carriedBy } of appearances) {
    const mark = markOf.get(eventId);
    if (mark) dots.push({ mark, pos: mark.pos, carrier: carriedBy?.frameName ?? null });
  }
  return dots.sort((a, b) => a.pos - b.pos);
}

export const tickSpan = ({ ticks }: Arrangement): Span => [ticks[0]?.pos ?? 0, ticks.at(-1)?.pos ?? 1];

/** What is in view before any zoom. */
export function wholeSpanOf(arrangement: Arrangement): Span {
  const [first, last] = tickSpan(arrangement);
  const [from, to] = first === last ? [first - 1, last + 1] : [first, last];
  const pad = (to - from) * 0.05;
  return [from - pad, to + pad];
}
