import { messageOf } from '../../../common/unknownValues';
import type { FrameWaypoint, UnplaceablePlace } from '../../../types/map/frameMovement';
import type { MapFrame, MapPlace, Point } from '../../../types/map/map';
import { pastDateLine } from '../../frames/anchorFit';
import {
  chainOf,
  isIdentityAnchor,
  longitudeNear,
  resolveAcrossFrames,
  resolveFromGlobe,
  resolveToGlobe,
} from '../../frames/frameAnchors';
import { isOnGlobe } from '../presenceLadder';

/** Carries places into the plane of one map, from wherever they have a position. */

export interface FoldedPlace extends Pick<FrameWaypoint, 'origin' | 'sourceFrameId'> {
  point: Point | null;
}

export interface PlaceFolds {
  byPlaceId: Map<string, FoldedPlace>;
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

/** What went wrong is told in the order of `places`. */
export function foldPlaces(
  { frameId, liesAcrossDateLine, meridian }: FoldTarget,
  frames: readonly MapFrame[],
  places: readonly MapPlace[],
): PlaceFolds {
  const frameWithId = new Map(frames.map((frame) => [frame.id, frame]));
  const buildChain = (id: string) => chainOf(id, (wanted) => frameWithId.get(wanted));
  const chain = buildChain(frameId);
  const [root, branch] = chain;
  // A vessel has no spot on the globe, so the globe has none on its deck.
  const isUnderWay = root?.frameKind === 'vessel' && isIdentityAnchor(root);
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
      if (frameX === null || frameY === null) continue;
      const way = wayFrom(sourceFrameId);
      const origin = sourceFrameId === frameId ? 'in-frame' : 'nested';
      if (typeof way !== 'string') return { point: way([frameX, frameY]), origin, sourceFrameId };
      warnings.add(`place "${place.name}": frame fold unavailable (${way})`);
    }
    const sourceFrameId = ownFirst[0]?.frameId ?? null;
    if (isOnGlobe(place) && !isUnderWay) {
      if (typeof fromGlobe !== 'string')
        return { point: fromGlobe([place.lon, place.lat]), origin: 'globe', sourceFrameId };
      warnings.add(`frame "${frameId}": cannot fold globe positions (${fromGlobe})`);
    }
    return { point: null, origin: 'unresolved', sourceFrameId };
  }

  const byPlaceId = new Map<string, FoldedPlace>();
  const unplaceable = new Map<string, UnplaceablePlace>();
  for (const place of places) {
    const folded = fold(place);
    byPlaceId.set(place.id, folded);
    const isAshore = isUnderWay && isOnGlobe(place) && place.frames.every((ref) => ref.frameId !== frameId);
    if (folded.point || isAshore || unplaceable.has(place.name)) continue;
    unplaceable.set(place.name, { placeName: place.name, placeId: place.id, reason: whyUnplaceable(place) });
  }
  return { byPlaceId, unplaceableInFrame: [...unplaceable.values()], warnings: [...warnings] };
}
