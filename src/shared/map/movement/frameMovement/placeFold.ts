import { messageOf } from '../../../common/unknownValues';
import type { FrameWaypoint, UnplaceablePlace } from '../../../types/map/frameMovement';
import type { MapFrame, MapPlace, Point } from '../../../types/map/map';
import type { VesselLens } from '../../../types/map/movement';
import { pastDateLine } from '../../frames/anchorFit';
import {
  chainOf,
  isIdentityAnchor,
  longitudeNear,
  resolveAcrossFrames,
  resolveFromGlobe,
  resolveToGlobe,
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
  /** Its tree was put on the globe with the longitudes counted on past 180. */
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
  { frameId, liesAcrossDateLine, meridian }: FoldTarget,
  { frames, visited, lens }: StoryPlaces,
): PlaceFolds {
  const frameWithId = new Map(frames.map((frame) => [frame.id, frame]));
  const buildChain = (id: string) => chainOf(id, (wanted) => frameWithId.get(wanted));
  const chain = buildChain(frameId);
  const [root, branch] = chain;
  const vessels = new Set(chain.filter(({ frameKind }) => frameKind === 'vessel').map(({ id }) => id));
  /** What is around a vessel changes with every stop, so it has no spot on the deck. */
  const isUnderWay = (frame: MapFrame): boolean =>
    vessels.has(frame.id) &&
    ((frame.parentFrameId === null && isIdentityAnchor(frame)) || (lens.voyages.get(frame.id)?.length ?? 0) > 0);
  const shell = chain.findLast(isUnderWay);
  const isInside = (id: string): boolean => !shell || buildChain(id).includes(shell);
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
    for (const { frameId: sourceFrameId, frameX, frameY } of ownFirst) {
      if (frameX === null || frameY === null || !isInside(sourceFrameId)) continue;
      const way = wayFrom(sourceFrameId);
      const origin = sourceFrameId === frameId ? 'in-frame' : 'nested';
      if (typeof way !== 'string') return { point: way([frameX, frameY]), origin, sourceFrameId };
      if (!sailsPast(place)) warnings.add(`place "${place.name}": frame fold unavailable (${way})`);
    }
    const sourceFrameId = ownFirst[0]?.frameId ?? null;
    if (isOnGlobe(place) && !shell && !sailsPast(place)) {
      if (typeof fromGlobe !== 'string')
        return { point: fromGlobe([place.lon, place.lat]), origin: 'globe', sourceFrameId };
      warnings.add(`frame "${frameId}": cannot fold globe positions (${fromGlobe})`);
    }
    return { point: null, origin: 'unresolved', sourceFrameId };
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
