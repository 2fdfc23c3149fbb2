/*
 * Gives the stage reader the answers in which the globe and a local map differ. For each mover the
 * reader asks canShow about its stops, then calls drawMover, and afterwards pairs movers with
 * glyphs by comparing their spots before it calls drawGlyph. Both stagings accept null and then
 * yield no movements and no carriers.
 */
import type { FrameMovement, FrameWaypoint } from '../../../types/map/frameMovement';
import type { Point } from '../../../types/map/map';
import type { AssembledMovement, MovementWaypoint } from '../../../types/map/movement';
import { glyphLabel } from '../carrierRoster';
import { pointKey } from '../moverStops';
import type { MoverOnLeg, Staging } from './stage';

/** The globe knows its movers by places, a local map by points. */

export interface DrawnMover extends MoverOnLeg {
  fromPlaceName: string;
  fromPlaceId: string;
  /** Both null at rest. */
  toPlaceName: string | null;
  toPlaceId: string | null;
}

export interface DrawnGlyph {
  key: string;
  label: string;
  total: number;
  /** How many of the drawn movers it holds. */
  movers: number;
  placeId: string;
  anchor: DrawnMover | null;
}

export const globeStaging = (
  movement: AssembledMovement | null,
): Staging<MovementWaypoint, DrawnMover, DrawnGlyph> => ({
  movements: movement?.movements ?? [],
  carriers: movement?.carriers,
  canShow: ({ lat, lon }) => lat !== null && lon !== null,
  // Writes into the leg itself, which followMovers builds anew for each mover at every position. A
  // berth goes before the place, because fromPlaceId is what gets compared with a glyph's placeId.
  drawMover: (leg, last, next) =>
    Object.assign(leg, {
      fromPlaceName: last.placeName,
      fromPlaceId: last.berthId ?? last.placeId,
      toPlaceName: next?.placeName ?? null,
      toPlaceId: next && (next.berthId ?? next.placeId),
    }),
  spotOfMover: ({ fromPlaceId }) => fromPlaceId,
  spotOfGlyph: ({ placeId }) => placeId,
  drawGlyph: (glyph, movers) => ({
    key: glyph.placeId,
    label: glyphLabel(glyph),
    total: glyph.total,
    movers: movers.length,
    placeId: glyph.placeId,
    anchor: movers[0] ?? null,
  }),
});

export interface FrameMover extends MoverOnLeg {
  from: Point;
  /** Null at rest. */
  to: Point | null;
  inExtent: boolean;
}

export interface FrameGlyph {
  key: string;
  label: string;
  total: number;
  /** Null where its place has no point on this map. */
  at: Point | null;
  anchor: FrameMover | null;
}

/**
 * drawMover gets only stops that canShow let through, so NaN never reaches a mover.
 */
const pointOf = ({ frameX, frameY }: Pick<FrameWaypoint, 'frameX' | 'frameY'>): Point => [
  frameX ?? Number.NaN,
  frameY ?? Number.NaN,
];

export function frameStaging(movement: FrameMovement | null): Staging<FrameWaypoint, FrameMover, FrameGlyph> {
  const points = new Map(movement?.carriers?.placeCoords.map((place) => [place.placeId, pointOf(place)]));
  return {
    movements: movement?.movements ?? [],
    carriers: movement?.carriers,
    canShow: ({ frameX, frameY }) => frameX !== null && frameY !== null,
    // inExtent comes from the last stop, so it holds for the whole glide and changes only once the
    // next stop is reached.
    drawMover: (leg, last, next) =>
      Object.assign(leg, { from: pointOf(last), to: next && pointOf(next), inExtent: last.inExtent }),
    spotOfMover: ({ from }) => pointKey(from),
    spotOfGlyph({ placeId }) {
      const point = points.get(placeId);
      // A null spot equals no mover's key: such a glyph is still drawn, but without a point or an
      // anchor.
      return point ? pointKey(point) : null;
    },
    drawGlyph: (glyph, movers) => ({
      key: glyph.placeId,
      label: glyphLabel(glyph),
      total: glyph.total,
      at: points.get(glyph.placeId) ?? null,
      anchor: movers[0] ?? null,
    }),
  };
}
