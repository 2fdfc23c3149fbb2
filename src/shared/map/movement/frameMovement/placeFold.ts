import { groupBy } from '../../../common/groupBy';
import { lookedUp } from '../../../common/lookedUp';
import { messageOf } from '../../../common/unknownValues';
import type { FrameWaypoint, UnplaceablePlace } from '../../../types/map/frameMovement';
import type { MapFrame, MapPlace, Point } from '../../../types/map/map';
import type { VesselLens } from '../../../types/map/movement';
import { pastDateLine } from '../../frames/anchorFit';
import {
  chainOf,
  hasNoScale,
  longitudeNear,
  resolveAcrossFrames,
  resolveFromGlobe,
  resolveToGlobe,
  withKnownScale,
} from '../../frames/frameAnchors';
import { isOnGlobe, isPositioned } from '../presenceLadder';
import { isAfloat } from '../vesselPositions';

/** Projects places into the plane of one map, from wherever they have a position. */

export interface ProjectedPlace extends Pick<FrameWaypoint, 'origin' | 'sourceFrameId'> {
  point: Point | null;
}

/** What the places of a story need to be projected into any map. */
export interface StoryPlaces {
  frames: readonly MapFrame[];
  visited: readonly MapPlace[];
  lens: VesselLens;
}

export interface ProjectedPlaces {
  byPlaceId: Map<string, ProjectedPlace>;
  /** The vessels in which this map lies, or which it is: on it they stand still. */
  vesselsAround: ReadonlySet<string>;
  unplaceableInFrame: UnplaceablePlace[];
  warnings: string[];
}

export interface TargetMap {
  frameId: string;
  /** Somebody has said where on the globe its tree lies. */
  isTreeOnGlobe: boolean;
  /** Its tree was put there with the longitudes counted on past 180. */
  liesAcrossDateLine: boolean;
  /** Where the root's coordinates are the globe's: the longitude from which every place lies the short way round. */
  meridian: number | null;
}

type Projection = (point: Point) => Point;

/** Whether points can be projected depends on the anchors alone, so one try answers for all: the projection, or why there is none. */
function tried(project: Projection): Projection | string {
  try {
    project([0, 0]);
    return project;
  } catch (failure) {
    return messageOf(failure);
  }
}

function whyUnplaceable({ frames }: MapPlace): string {
  if (frames.length === 0) return 'no frame membership and no globe position';
  return frames.every(({ frameX, frameY }) => frameX === null || frameY === null)
    ? 'a frame member with no frame-local coords, and no globe position to fold down'
    : 'not foldable into this frame, and no globe position to fold down';
}

/** On the side of the date line on which the map's tree lies. */
function fromGlobe(chain: MapFrame[], { meridian, liesAcrossDateLine }: TargetMap, [lon, lat]: Point): Point {
  if (meridian !== null) return resolveFromGlobe(chain, [longitudeNear(lon, meridian), lat]);
  return resolveFromGlobe(chain, liesAcrossDateLine ? pastDateLine([lon, lat]) : [lon, lat]);
}

/** Two maps that lie apart on a basemap have only the globe in common. */
function fromMap(source: MapFrame[], chain: MapFrame[], target: TargetMap, point: Point): Point {
  const [root, branch] = chain;
  const crossesGlobe = target.meridian !== null && source[0] === root && (!branch || source[1] !== branch);
  if (!crossesGlobe) return resolveAcrossFrames(source, chain, point);
  return fromGlobe(chain, target, resolveToGlobe(source, point));
}

/** The map with what lies around it, and the ways on which points come into it. */
function readTargetMap(target: TargetMap, { frames, lens }: StoryPlaces) {
  const scaledFrames = frames.map((frame) => ({ ...withKnownScale(frame), isUnscaled: hasNoScale(frame) }));
  const frameWithId = new Map(scaledFrames.map((frame) => [frame.id, frame]));
  const chainTo = (id: string) => chainOf(id, (wanted) => frameWithId.get(wanted));
  const chain = chainTo(target.frameId);
  const vessels = new Set(chain.filter(({ frameKind }) => frameKind === 'vessel').map(({ id }) => id));
  /** The innermost map around the target beyond which nothing has a spot on it: one without a scale, or a ship, which lies elsewhere at every stop. */
  const barrier = chain.findLast(
    ({ id, isUnscaled }, depth) => isUnscaled || (depth === 0 && !target.isTreeOnGlobe) || lens.voyages.get(id)?.length,
  );
  /** Null for a map beyond that. All of a town without a scale comes to one spot. */
  const wayFrom = lookedUp((sourceId: string) => {
    const source = chainTo(sourceId);
    if (barrier && !source.includes(barrier)) return null;
    const toOneSpot = source.some((frame) => frame.isUnscaled && !chain.includes(frame));
    return { toOneSpot, project: tried((point) => fromMap(source, chain, target, point)) };
  });
  const projectFromGlobe = barrier ? null : tried((point) => fromGlobe(chain, target, point));
  const isAboardAnotherShip = ({ id }: MapPlace) =>
    isAfloat(lens, id) && !vessels.has(lens.membership.get(id)?.frameId ?? '');
  return {
    frameId: target.frameId,
    vessels,
    wayFrom,
    projectFromGlobe,
    isAboardAnotherShip,
  };
}

/** From a map, its own first; else from the globe; else to the spot that it shares with all of its town. */
function projectPlace(
  place: MapPlace,
  targetMap: ReturnType<typeof readTargetMap>,
): { projected: ProjectedPlace; warnings: string[] } {
  const { frameId, isAboardAnotherShip, wayFrom, projectFromGlobe } = targetMap;
  const refs = place.frames.toSorted((a, b) => Number(b.frameId === frameId) - Number(a.frameId === frameId));
  const warnings: string[] = [];
  let spot: ProjectedPlace | null = null;
  for (const { frameId: sourceFrameId, frameX, frameY } of refs) {
    const way = wayFrom(sourceFrameId);
    if (!way || frameX === null || frameY === null) continue;
    if (typeof way.project === 'string') {
      warnings.push(`place "${place.name}": frame fold unavailable (${way.project})`);
      continue;
    }
    const origin = sourceFrameId === frameId ? 'in-frame' : 'nested';
    const projected: ProjectedPlace = { point: way.project([frameX, frameY]), origin, sourceFrameId };
    if (!way.toOneSpot) return { projected, warnings };
    spot ??= projected;
  }
  const sourceFrameId = refs[0]?.frameId ?? null;
  if (projectFromGlobe && isOnGlobe(place) && !isAboardAnotherShip(place)) {
    if (typeof projectFromGlobe !== 'string')
      return {
        projected: { point: projectFromGlobe([place.lon, place.lat]), origin: 'globe', sourceFrameId },
        warnings,
      };
    warnings.push(`frame "${frameId}": cannot fold globe positions (${projectFromGlobe})`);
  }
  return { projected: spot ?? { point: null, origin: 'unresolved', sourceFrameId }, warnings };
}

/** Projects each place that a story visits onto one map. What went wrong is told in the order of the visits. */
export function projectPlaces(target: TargetMap, story: StoryPlaces): ProjectedPlaces {
  const targetMap = readTargetMap(target, story);
  const projections = story.visited.map((place) => ({ place, ...projectPlace(place, targetMap) }));
  const placesToReport = projections.filter(({ place }) => !targetMap.isAboardAnotherShip(place));
  const isOutside = (place: MapPlace): boolean =>
    !targetMap.projectFromGlobe && isPositioned(place) && !place.frames.some((ref) => targetMap.wayFrom(ref.frameId));
  const unplaceable = placesToReport
    .filter(({ place, projected }) => !projected.point && !isOutside(place))
    .map(({ place }) => ({ placeName: place.name, placeId: place.id, reason: whyUnplaceable(place) }));
  const byName = groupBy(unplaceable, ({ placeName }) => placeName);
  return {
    byPlaceId: new Map(projections.map(({ place, projected }) => [place.id, projected])),
    vesselsAround: targetMap.vessels,
    unplaceableInFrame: [...byName.values()].flatMap(([first]) => first ?? []),
    warnings: [...new Set(placesToReport.flatMap(({ warnings }) => warnings))],
  };
}
