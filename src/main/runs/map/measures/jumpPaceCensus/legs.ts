/*
 * Defines a leg and turns it into one flat report row. `readStory` loads the lookups once per
 * series, and `describeLeg` combines them with the map's own way of measuring, the pace from the
 * story clock, a matching audit finding and the hints from `recognise`. Measures that a map cannot
 * give stay null, and so does all that is derived from them. `legKeyOf` and `classOf` also serve
 * the caller, which joins findings and counts classes with them.
 */
import { norm } from '../../../../../shared/map/movement/presenceLadder';
import { closeGroups } from '../../../../../shared/records/variantGroups';
import { buildStoryClock, readingWordOf, resolveGlide } from '../../../../../shared/timeline/glideParameter';
import { EARTH_RADIUS_KM, MIN_LEG_KM } from '../../../../../shared/timeline/travelRates';
import type { FrameFinding, SpatialFinding } from '../../../../../shared/types/audits/audit';
import type { Movement, MovementWaypoint } from '../../../../../shared/types/map/movement';
import { clockEventsOf } from '../../../../../shared/types/timeline/timeline';
import { listPlaces } from '../../../../db/queries/map/mapPlaces';
import { listLocationContainments } from '../../../../db/queries/records/locationContainments';
import { listVariantLinks } from '../../../../db/queries/records/variants/entityVariants';
import { listEventsWithChapter } from '../../../../db/queries/timeline/storyEvents';
import { openVesselLens } from '../../../../services/map/movement/vesselMovement';

/** All that the census records of one leg: two stops of a mover that follow each other on a map. */

export type Stop = Omit<MovementWaypoint, 'lat' | 'lon'> & { x: number; y: number; origin?: string };

/**
 * `before` and `after` are the stops around the leg, absent where the route begins or ends.
 */
export interface Leg {
  mover: Omit<Movement, 'waypoints'>;
  before?: Stop;
  from: Stop;
  to: Stop;
  after?: Stop;
}

/** The globe, or a local map. */
export interface WalkedMap {
  name: string;
  /**
   * Null stands for the globe. `describeLeg` takes the map kind from it and leaves frame units
   * out.
   */
  frameId: string | null;
  identityFrame: boolean;
  /**
   * In frame units. When null or zero, distances in diagonals are null.
   */
  extentDiagonal: number | null;
  /** Null on a map without kilometres. */
  kmBetween(from: Stop, to: Stop): number | null;
}

/**
 * Gives `character:Alice|s1|s2`, for example. The order and the separators must match the tail of
 * a finding's id, or `walk` joins nothing.
 */
export const legKeyOf = ({ mover, from, to }: Leg): string =>
  `${mover.entityKind}:${mover.entityRef}|${from.eventId}|${to.eventId}`;

/**
 * The scene is tested before the place, so two stops in one scene are same-scene even when they
 * share a place.
 */
export function classOf({ from, to }: Leg): 'same-scene' | 'moving' | 'stationary' {
  if (from.seqIndex === to.seqIndex) return 'same-scene';
  return from.placeId === to.placeId ? 'stationary' : 'moving';
}

/** What the rows look up, read once from the series in force. */
export function readStory(series: string) {
  // Scene numbers follow the order of this list and start at 1. `groupOf` maps each normalised
  // name to the index of its variant group, and `containments` holds child and parent joined by a
  // line break, the form in which `recognise` asks.
  const events = listEventsWithChapter();
  const groups = closeGroups(listVariantLinks('location'));
  return {
    series,
    scenes: new Map(events.map((event, index) => [event.id, { ...event, number: index + 1 }])),
    places: new Map(listPlaces().map((place) => [place.id, place])),
    groupOf: new Map(groups.flatMap((names, group) => names.map((name) => [norm(name), group] as const))),
    containments: new Set(listLocationContainments().map((one) => `${norm(one.childRef)}\n${norm(one.parentRef)}`)),
    aboard: openVesselLens().membership,
    clock: buildStoryClock(clockEventsOf(events)),
  };
}
export type Story = ReturnType<typeof readStory>;

/**
 * The glide is resolved at the arrival's seq index, so the reading is the one that holds at the
 * end of the leg.
 */
function paceOf(clock: Story['clock'], from: Stop, to: Stop) {
  const { basis, source, readingClass, note, elapsedHours } = resolveGlide(clock, from, to, to.seqIndex);
  const paceClass = readingClass ? readingWordOf(readingClass) : 'none';
  return { basis, timeSource: source, paceClass, glideNote: note, hours: elapsedHours };
}

/** What may explain a leg that looks like a jump. */
function recognise({ places, groupOf, containments, aboard }: Story, leg: Leg, sameCoordinate: boolean) {
  // On a route A, B, A the leg A to B is `thereAndBackOut`, since the next stop is A again, and
  // the leg B to A is `thereAndBackReturn`.
  const { before, from, to, after } = leg;
  // The stop's own name and that of its place row may differ, so both count. Empty ones are
  // dropped, or two nameless stops would match.
  const namesOf = ({ placeName, placeId }: Stop) =>
    [placeName, places.get(placeId)?.name ?? ''].map(norm).filter(Boolean);
  // One fitting combination is enough. For linked rows a name must first have a group, because two
  // names without one would compare as undefined to undefined and pass.
  const anyNames = (holds: (one: string, other: string) => boolean) =>
    namesOf(from).some((one) => namesOf(to).some((other) => holds(one, other)));
  const vessel = aboard.get(from.placeId);
  return {
    sameCoordinate,
    linkedRows: anyNames((one, other) => groupOf.has(one) && groupOf.get(one) === groupOf.get(other)),
    contained: anyNames((one, other) => containments.has(`${one}\n${other}`) || containments.has(`${other}\n${one}`)),
    sameVessel: vessel && vessel.frameId === aboard.get(to.placeId)?.frameId ? vessel.frameName : null,
    thereAndBackOut: after?.placeId === from.placeId,
    thereAndBackReturn: before?.placeId === to.placeId,
  };
}

/**
 * A zero or negative divisor gives null instead of infinity or a reversed rate: 30 over 3 is 10,
 * 30 over 0 is null. A same-scene leg therefore has no value per step.
 */
const per = (amount: number | null, divisor: number | null): number | null =>
  amount !== null && divisor !== null && divisor > 0 ? amount / divisor : null;

/**
 * Missing names leave no stray separator, and when none is left the result is null, not an empty
 * string.
 */
const joined = (names: (string | null | undefined)[], separator: string): string | null =>
  names.filter(Boolean).join(separator) || null;

/** The fields stand in the order of the report. */
export function describeLeg(story: Story, map: WalkedMap, leg: Leg, finding?: SpatialFinding | FrameFinding) {
  const { mover, from, to } = leg;
  const [left, reached] = [story.scenes.get(from.eventId), story.scenes.get(to.eventId)];
  const kindOf = ({ placeId }: Stop) => story.places.get(placeId)?.placeKind ?? null;
  // Scene steps count scenes, the delta counts seq indices: neighbouring scenes at 10 and 40 give
  // 1 and 30. An unknown event counts as scene 0 here, though its row shows -1.
  const [sceneSteps, seqDelta] = [(reached?.number ?? 0) - (left?.number ?? 0), to.seqIndex - from.seqIndex];
  const pace = paceOf(story.clock, from, to);
  const km = map.kmBetween(from, to);
  // Distance over radius is the angle in radians, turned into degrees here. A quarter of the way
  // round the globe gives 90.
  const arcDeg = km === null ? null : ((km / EARTH_RADIUS_KM) * 180) / Math.PI;
  // Straight-line distance in the frame's own units. With an extent diagonal of 200, a leg of 50
  // units is 0.25 diagonals.
  const frameUnits = map.frameId === null ? null : Math.hypot(to.x - from.x, to.y - from.y);
  const extentDiagonals = per(frameUnits, map.extentDiagonal);
  // Two stops share a coordinate when they are less than `MIN_LEG_KM` apart, or, on a map without
  // kilometres, when their points are exactly equal.
  return {
    series: story.series,
    map: map.name,
    mapKind: map.frameId === null ? 'globe' : 'frame',
    frameId: map.frameId,
    pairClass: classOf(leg),
    legKey: legKeyOf(leg),
    who: mover.entityRef,
    entityKind: mover.entityKind,
    fromPlace: from.placeName,
    toPlace: to.placeName,
    fromPlaceId: from.placeId,
    toPlaceId: to.placeId,
    fromKind: kindOf(from),
    toKind: kindOf(to),
    fromEventId: from.eventId,
    toEventId: to.eventId,
    fromScene: left?.number ?? -1,
    toScene: reached?.number ?? -1,
    fromTitle: left?.title ?? '',
    toTitle: reached?.title ?? '',
    fromDescription: left?.description ?? '',
    toDescription: reached?.description ?? '',
    fromChapter: left?.chapterTitle ?? null,
    toChapter: reached?.chapterTitle ?? null,
    sceneSteps,
    seqDelta,
    ...pace,
    fromAnchor: from.timeAnchor,
    toAnchor: to.timeAnchor,
    carriedBy: joined([from.carriedBy?.frameName, to.carriedBy?.frameName], ' → '),
    positionInheritedFrom: joined([from.positionInheritedFrom, to.positionInheritedFrom], ' / '),
    km,
    arcDeg,
    arcPerSeqStep: per(arcDeg, seqDelta),
    arcPerScene: per(arcDeg, sceneSteps),
    frameUnits,
    extentDiagonals,
    diagonalsPerSeqStep: per(extentDiagonals, seqDelta),
    diagonalsPerScene: per(extentDiagonals, sceneSteps),
    fromOrigin: from.origin ?? null,
    toOrigin: to.origin ?? null,
    kmh: per(km, pace.hours),
    findingId: finding?.id ?? null,
    findingKind: finding?.kind ?? null,
    findingSameVessel: finding && 'sameVessel' in finding ? (finding.sameVessel?.frameName ?? null) : null,
    findingReason: finding?.judgement.reason ?? null,
    findingBasis: finding?.judgement.basis ?? null,
    identityFrame: map.identityFrame,
    recognisers: recognise(story, leg, km === null ? frameUnits === 0 : km < MIN_LEG_KM),
  };
}
export type LegRow = ReturnType<typeof describeLeg>;
