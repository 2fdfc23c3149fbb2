/*
 * Feeds a local map's movers and carrier glyphs to the mover layer and turns clicks and drops on
 * them back into places. A draw reads the feed, finds where each mover stands on its leg, projects
 * that point and passes what could be projected to the layer. The layer in turn calls back for
 * screen positions, leg paths, descriptions and landings. Options are read through the ref at each
 * call, so a callback replaced by a render takes effect without building the layer again.
 */
import type { RefObject } from 'react';
import { dashedPath } from '../../../../../shared/map/drawing/dashedPath';
import {
  type NamedAnchor,
  placePointUnder,
  type ZoomTransform,
  zoomed,
} from '../../../../../shared/map/drawing/mapPointer';
import { longitudeNear } from '../../../../../shared/map/frames/frameAnchors';
import { moverKeyOf } from '../../../../../shared/map/movement/moverKeys';
import type { Point } from '../../../../../shared/types/map/map';
import type { LabelSpace } from '../../drawing/labelSpace';
import { addMoverLayer, type PlacedGlyph, type PlacedMover } from '../../drawing/moverLayer';
import { type FrameProjection, isGeographic } from '../frameProjection';
import type { GlyphOnFrame, LocalMapOptions, MoverOnFrame } from './options';

/** A dash and a gap, as in the style sheet. */
const LEG_PATTERN_PX = 5;

interface Ground {
  projection(): FrameProjection;
  placeLabels(): LabelSpace;
  toScreen(): ZoomTransform;
  placeAnchors(): (NamedAnchor & { id: string })[];
}

/** The movers and carriers on a local map. */
export function addFrameMovers(surface: HTMLElement, ground: Ground, optionsRef: RefObject<LocalMapOptions>) {
  const toScreen = (point: Readonly<Point>) => zoomed(point as Point, ground.toScreen());
  const landingAt = (xy: Point) => placePointUnder(xy, ground.placeAnchors(), ground.toScreen());

  const layer = addMoverLayer<PlacedMover>(surface, {
    options: () => optionsRef.current,
    toScreen,
    placeLabels: ground.placeLabels,
    // Both ends are zoomed before the dashes are laid, so the 5 pixel pattern is measured on the
    // screen and does not grow with the map.
    legsPath: (legs, room) =>
      legs.map(([from, to]) => dashedPath(toScreen(from), toScreen(to), LEG_PATTERN_PX, room)).join(''),
    describe(members) {
      const names = members.map(({ name }) => name).join(', ');
      const off = members[0].isOffMap ? ' — off this map (drawn at its true position)' : '';
      return members.length === 1 ? `${names}${off}` : `${members.length} here: ${names}${off}`;
    },
    landingAt,
    // The result says whether a move was armed, not whether a place was hit: an armed click on
    // open ground returns true without calling back.
    takeArmedDrop(xy) {
      const { moverMoveArmed = false, onArmedPlaceClick } = optionsRef.current;
      const landing = moverMoveArmed && landingAt(xy);
      if (landing) onArmedPlaceClick?.(landing.names);
      return moverMoveArmed;
    },
    selectPlaceAt(xy) {
      const [placeName] = landingAt(xy)?.names ?? [];
      const place = ground.placeAnchors().find(({ name }) => name === placeName);
      if (place) optionsRef.current.onSelect({ kind: 'place', id: place.id });
      return place !== undefined;
    },
  });

  function framePointOf({ from, to, t }: MoverOnFrame): Readonly<Point> {
    // Written as `!(t > 0)` so that NaN also falls back to the start, which `t <= 0` would let
    // through.
    if (!to || !(t > 0)) return from;
    if (t >= 1) return to;
    // Across the 180th meridian the short way is the one that the map shows.
    const toX = isGeographic(optionsRef.current.coordinateSpace) ? longitudeNear(to[0], from[0]) : to[0];
    // From longitude 170 to -170, a target taken as 190 puts the halfway point at 180; the stored
    // values would put it at 0.
    return [from[0] + t * (toX - from[0]), from[1] + t * (to[1] - from[1])];
  }

  function placeMover(mover: MoverOnFrame): PlacedMover | null {
    const { project } = ground.projection();
    const point = project(framePointOf(mover));
    const to = mover.to && project(mover.to);
    const from = to && project(mover.from);
    const key = moverKeyOf(mover);
    // A mover whose own point has no projection becomes null and is filtered out in draw. A leg
    // needs both ends, and spans the whole way whatever `t` is.
    return point && { key, name: mover.entityRef, point, leg: from && to && [from, to], isOffMap: !mover.inExtent };
  }

  function placeGlyph(glyph: GlyphOnFrame): PlacedGlyph | null {
    // The glyph's own spot is used when it has no anchor, and also when its anchor cannot be
    // projected.
    const point =
      (glyph.anchor && placeMover(glyph.anchor)?.point) ?? (glyph.at && ground.projection().project(glyph.at));
    return point && { ...glyph, point };
  }

  return {
    follow: layer.follow,
    draw(): void {
      const { movers = [], carrierGlyphs = [] } = optionsRef.current.moverFeed?.read() ?? {};
      layer.show(
        movers.map(placeMover).filter((mover) => mover !== null),
        carrierGlyphs.map(placeGlyph).filter((glyph) => glyph !== null),
      );
    },
  };
}
