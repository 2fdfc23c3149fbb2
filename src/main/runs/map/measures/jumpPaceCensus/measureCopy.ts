/*
 * Opens a copied series and walks the mover routes on the globe and on each local map. Waypoints
 * become points, points become legs, and `walk` matches the legs with the audit's findings, counts
 * them and picks those worth a row. Both kinds of map pass through `walk` and differ in their
 * coordinates, their audit and whether they can give kilometres. The story lookups are read once
 * and shared by all maps.
 */
import { messageOf } from '../../../../../shared/common/unknownValues';
import { isIdentityAnchor } from '../../../../../shared/map/frames/frameAnchors';
import { stepsOf } from '../../../../../shared/map/movement/asideStops';
import { greatCircleKm } from '../../../../../shared/timeline/travelRates';
import type { FrameFinding, SpatialFinding } from '../../../../../shared/types/audits/audit';
import type { MapFrame } from '../../../../../shared/types/map/map';
import { listFrames } from '../../../../db/queries/map/mapFrames';
import { assembleFrameContinuityAudit, assembleSpatialAudit } from '../../../../services/audits/movementAudits';
import { assembleFrame } from '../../../../services/map/frames/frameGraph';
import { assembleFrameMovement } from '../../../../services/map/movement/frameMovement';
import { assembleMovement, resolvePresences } from '../../../../services/map/movement/movementGraph';
import { tally, withOpenedSeries } from '../../../kit/realSeries';
import {
  classOf,
  describeLeg,
  type Leg,
  type LegRow,
  legKeyOf,
  readStory,
  type Stop,
  type Story,
  type WalkedMap,
} from './legs';

/** The legs of one series on one map. */
export interface MapTally extends Record<'pairs' | 'moving' | 'stationary' | 'sameScene', number> {
  series: string;
  map: string;
  /**
   * What the audit reported, against the number of legs below that found one of these. The two
   * differ when a finding fits no leg.
   */
  findings: number;
  findingsJoined: number;
  /** These two on the globe only. */
  unplaced?: Record<string, number>;
  namedOnly?: number;
}

export interface Census {
  tallies: MapTally[];
  rows: LegRow[];
}

/** A mover's stops that have a point on the map. A leg may bridge those that have none. */
type Route = { mover: Leg['mover']; stops: Stop[] };

/**
 * A list of one or none, so that `flatMap` drops stops without a point. The test is for null,
 * which keeps a coordinate of 0.
 */
const placed = (stop: Omit<Stop, 'x' | 'y'>, x: number | null, y: number | null): Stop[] =>
  x === null || y === null ? [] : [{ ...stop, x, y }];

/**
 * A leg's `after` is the arrival of the next step, undefined for the last one.
 */
const legsOf = ({ mover, stops }: Route): Leg[] =>
  stepsOf(stops).map((step, at, steps) => ({ mover, ...step, after: steps[at + 1]?.to }));

/**
 * Here x is the longitude and y the latitude, so routes must be placed in that order.
 */
const kmBetween = (from: Stop, to: Stop): number =>
  greatCircleKm({ lat: from.y, lon: from.x }, { lat: to.y, lon: to.x });

function walk(story: Story, map: WalkedMap, routes: Route[], findings: (SpatialFinding | FrameFinding)[]) {
  // Cuts the id after its first bar, so `kind|character:Alice|s1|s2` is filed under the key that
  // `legKeyOf` builds. If two findings shared a key, the last would win and the joined count would
  // fall short.
  const byLeg = new Map(findings.map((finding) => [finding.id.slice(finding.id.indexOf('|') + 1), finding]));
  const legs = routes.flatMap(legsOf).map((leg) => ({ leg, kind: classOf(leg), finding: byLeg.get(legKeyOf(leg)) }));
  const countOf = (wanted: string) => legs.filter(({ kind }) => kind === wanted).length;
  const counts: MapTally = {
    series: story.series,
    map: map.name,
    pairs: legs.length,
    moving: countOf('moving'),
    stationary: countOf('stationary'),
    sameScene: countOf('same-scene'),
    findings: findings.length,
    findingsJoined: legs.filter(({ finding }) => finding).length,
  };
  // Legs between different places get a row, and a same-scene leg at one place gets one only with
  // a finding. Stationary legs appear in the counts alone.
  const rows = legs
    .filter(({ leg, kind, finding }) => leg.from.placeId !== leg.to.placeId || (kind === 'same-scene' && finding))
    .map(({ leg, finding }) => describeLeg(story, map, leg, finding));
  return { counts, rows };
}

function walkGlobe(story: Story) {
  const { movements, unplaced } = assembleMovement();
  const routes = movements.map((mover) => ({
    mover,
    stops: mover.waypoints.flatMap((at) => placed(at, at.lon, at.lat)),
  }));
  // The null frame and diagonal keep every frame measure in the globe's rows null.
  const globe = { name: 'globe', frameId: null, identityFrame: false, extentDiagonal: null, kmBetween };
  const { counts, rows } = walk(story, globe, routes, assembleSpatialAudit().findings);
  const reasons = Object.fromEntries(tally(unplaced.map(({ reason }) => reason)));
  return { counts: { ...counts, unplaced: reasons, namedOnly: resolvePresences().namedOnly.length }, rows };
}

/** Its points are longitudes and latitudes. */
const isIdentityFrame = (frame: MapFrame): boolean =>
  frame.parentFrameId === null && isIdentityAnchor(frame) && assembleFrame(frame.id).coordinateSpace === 'geographic';

/**
 * A map that cannot be assembled is logged and skipped, so the others are still measured. It
 * leaves no tally behind.
 */
function assembleOn({ id, name }: MapFrame, series: string) {
  try {
    return { ...assembleFrameContinuityAudit(id), movements: assembleFrameMovement(id).movements };
  } catch (failure) {
    console.log(`  ⚠ ${series} / ${name}: ${messageOf(failure)}`);
    return null;
  }
}

/** Nothing for a map on which nobody stands. */
function walkFrame(story: Story, frame: MapFrame) {
  const assembled = assembleOn(frame, story.series);
  if (!assembled) return [];
  const { movements, findings, extentDiagonal } = assembled;
  const routes = movements.map((mover) => ({
    mover,
    stops: mover.waypoints.flatMap((at) => placed(at, at.frameX, at.frameY)),
  }));
  // Also true when there are no movements at all.
  if (routes.every(({ stops }) => stops.length === 0)) return [];
  const identityFrame = isIdentityFrame(frame);
  const map = { name: frame.name, frameId: frame.id, identityFrame, extentDiagonal };
  // Only on an identity frame do x and y work as degrees. Elsewhere the distance is null, and with
  // it the arc and the speed.
  return [walk(story, { ...map, kmBetween: identityFrame ? kmBetween : () => null }, routes, findings)];
}

/** Opens the copy as the series in force: the globe first, then each local map. */
export const measureCopy = (series: string, copyPath: string): Promise<Census> =>
  withOpenedSeries(copyPath, () => {
    // Read inside the callback, while the copy is the series in force.
    const story = readStory(series);
    const maps = [walkGlobe(story), ...listFrames().flatMap((frame) => walkFrame(story, frame))];
    return { tallies: maps.map(({ counts }) => counts), rows: maps.flatMap(({ rows }) => rows) };
  });
