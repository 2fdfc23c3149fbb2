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

/** Carries places into the plane of one map, from wherever they have a position. */

export interface FoldedPlace extends Pick<FrameWaypoint, 'origin' | 'sourceFrameId'> {
  point: Point | null;
}

/** What the places of a story need to be carried into any map. */
export interface StoryPlaces {
  frames: readonly MapFrame[];
  visited: readonly MapPlace[];
  lens: VesselLens;
}

export interface PlaceFolds {
  byPlaceId: Map<string, FoldedPlace>;
  /** The vessels in which this map lies, or which it is: on it they stand still. */
  vessels: ReadonlySet<string>;
  unplaceableInFrame: UnplaceablePlace[];
  warnings: string[];
}

export interface FoldTarget {
  frameId: string;
  /** Somebody has said where on the globe its tree lies. */
  isTreeOnGlobe: boolean;
  /** Its tree was put there with the longitudes counted on past 180. */
  liesAcrossDateLine: boolean;
  /** Where the root's coordinates are the globe's: the longitude from which every place lies the short way round. */
  meridian: number | null;
}

type Carry = (point: Point) => Point;

/** Whether a point can be carried depends on the anchors alone, so one try answers for all: the way, or why not. */
function tried(carry: Carry): Carry | string {
  try {
    carry([0, 0]);
    return carry;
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

/** What went wrong is told in the order of `visited`. */
export function foldPlaces(
  { frameId, isTreeOnGlobe, liesAcrossDateLine, meridian }: FoldTarget,
  { frames, visited, lens }: StoryPlaces,
): PlaceFolds {
  const frameWithId = new Map(frames.map((frame) => [frame.id, withKnownScale(frame)]));
  const unscaled = new Set(frames.filter(hasNoScale).map(({ id }) => id));
  const chains = new Map<string, MapFrame[]>();
  function buildChain(id: string): MapFrame[] {
    const chain = chains.get(id) ?? chainOf(id, (wanted) => frameWithId.get(wanted));
    chains.set(id, chain);
    return chain;
  }
  const chain = buildChain(frameId);
  const [root, branch] = chain;
  const vessels = new Set(chain.filter(({ frameKind }) => frameKind === 'vessel').map(({ id }) => id));
  /** Whether what is around it has no spot on it. Around a ship that changes with every stop. */
  const isClosed = (frame: MapFrame): boolean =>
    unscaled.has(frame.id) || (frame === root && !isTreeOnGlobe) || (lens.voyages.get(frame.id)?.length ?? 0) > 0;
  const shell = chain.findLast(isClosed);
  const isInside = (id: string): boolean => !shell || buildChain(id).includes(shell);
  const isOneSpot = (id: string): boolean =>
    buildChain(id).some((frame) => unscaled.has(frame.id) && !chain.includes(frame));
  const sailsPast = ({ id }: MapPlace): boolean =>
    isAfloat(lens, id) && !vessels.has(lens.membership.get(id)?.frameId ?? '');
  function shortWay([lon, lat]: Point): Point {
    if (meridian !== null) return [longitudeNear(lon, meridian), lat];
    return liesAcrossDateLine ? pastDateLine([lon, lat]) : [lon, lat];
  }
  const fromGlobe = tried((point) => resolveFromGlobe(chain, shortWay(point)));
  const ways = new Map<string, Carry | string>();
  const warnings = new Set<string>();

  function wayFrom(sourceId: string): Carry | string {
    const known = ways.get(sourceId);
    if (known) return known;
    const source = buildChain(sourceId);
    const crossesGlobe = meridian !== null && source[0] === root && (!branch || source[1] !== branch);
    const way = tried((point) =>
      crossesGlobe
        ? resolveFromGlobe(chain, shortWay(resolveToGlobe(source, point)))
        : resolveAcrossFrames(source, chain, point),
    );
    ways.set(sourceId, way);
    return way;
  }

  function fold(place: MapPlace): FoldedPlace {
    const ownFirst = place.frames.toSorted(
      (one, other) => Number(other.frameId === frameId) - Number(one.frameId === frameId),
    );
    let spot: FoldedPlace | null = null;
    for (const { frameId: sourceFrameId, frameX, frameY } of ownFirst) {
      if (frameX === null || frameY === null || !isInside(sourceFrameId)) continue;
      const way = wayFrom(sourceFrameId);
      const origin = sourceFrameId === frameId ? 'in-frame' : 'nested';
      if (typeof way === 'string') {
        if (!sailsPast(place)) warnings.add(`place "${place.name}": frame fold unavailable (${way})`);
        continue;
      }
      const folded: FoldedPlace = { point: way([frameX, frameY]), origin, sourceFrameId };
      if (!isOneSpot(sourceFrameId)) return folded;
      spot ??= folded;
    }
    const sourceFrameId = ownFirst[0]?.frameId ?? null;
    if (isOnGlobe(place) && !shell && !sailsPast(place)) {
      if (typeof fromGlobe !== 'string')
        return { point: fromGlobe([place.lon, place.lat]), origin: 'globe', sourceFrameId };
      warnings.add(`frame "${frameId}": cannot fold globe positions (${fromGlobe})`);
    }
    return spot ?? { point: null, origin: 'unresolved', sourceFrameId };
  }

  const byPlaceId = new Map<string, FoldedPlace>();
  const unplaceable = new Map<string, UnplaceablePlace>();
  for (const place of visited) {
    const folded = fold(place);
    byPlaceId.set(place.id, folded);
    const isOutside = shell && isPositioned(place) && place.frames.every((ref) => !isInside(ref.frameId));
    if (folded.point || isOutside || sailsPast(place) || unplaceable.has(place.name)) continue;
    unplaceable.set(place.name, { placeName: place.name, placeId: place.id, reason: whyUnplaceable(place) });
  }
  return { byPlaceId, vessels, unplaceableInFrame: [...unplaceable.values()], warnings: [...warnings] };
}
