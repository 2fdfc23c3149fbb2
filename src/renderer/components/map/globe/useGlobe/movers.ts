import {
  alongGreatCircle,
  type Camera,
  greatCircleArc,
  toCoordinate,
  toVector,
} from '../../../../../shared/map/drawing/globeGeometry';
import { moverKeyOf } from '../../../../../shared/map/movement/moverKeys';
import type { Point } from '../../../../../shared/types/map/map';
import type { Room } from '../../drawing/fit';
import { addMoverLayer, type PlacedGlyph, type PlacedMover } from '../../drawing/moverLayer';
import { type Markers, namesUnder } from './markers';
import type { GlobePage, GlyphOnGlobe, MoverOnGlobe } from './options';

interface PlacedOnGlobe extends PlacedMover {
  fromName: string;
  toName: string | undefined;
}

/** The movers and carriers on the globe, and the count of those behind it. */
export function addGlobeMovers(surface: HTMLElement, markers: Markers, camera: () => Camera, page: GlobePage) {
  const { optionsRef, dropArmedRef, onPlaceDropRef } = page;
  const toScreen = (point: Readonly<Point>) => camera().project(toVector(point));
  let counted: { point: Readonly<Point>; movers: number }[] = [];
  let reported = '';

  function takeArmedDrop(xy: Point): boolean {
    if (!dropArmedRef.current) return false;
    const under = markers.markerAt(xy);
    if (under) onPlaceDropRef.current?.(namesUnder(under.marker));
    return true;
  }

  const layer = addMoverLayer<PlacedOnGlobe>(surface, {
    options: () => optionsRef.current,
    toScreen,
    placeLabels: markers.labels,
    legsPath: (legs) => camera().path(legs.map(([from, to]) => greatCircleArc(toVector(from), toVector(to)))),
    describe(members) {
      const [{ name, fromName, toName }] = members;
      if (members.length === 1) return `${name} — ${fromName}${toName === undefined ? '' : ` → ${toName}`}`;
      return `${members.length} here at ${fromName}: ${members.map((member) => member.name).join(', ')}`;
    },
    landingAt(xy) {
      const under = markers.markerAt(xy);
      return under && { names: namesUnder(under.marker), xy: under.xy };
    },
    takeArmedDrop,
    selectPlaceAt(xy) {
      const under = markers.markerAt(xy);
      if (under) optionsRef.current.onSelect(under.marker.site.place.id);
      return under !== null;
    },
  });

  function placeMover(mover: MoverOnGlobe): PlacedOnGlobe | null {
    const from = markers.findSite(mover.fromPlaceId, mover.fromPlaceName);
    if (!from) return null;
    const next = markers.findSite(mover.toPlaceId, mover.toPlaceName);
    const to = next === from ? undefined : next;
    const { t = 0 } = mover;
    // The ends are taken as they are: a mover who has arrived must stack with those who wait there.
    let point = from.coordinate;
    if (to && t > 0) point = t >= 1 ? to.coordinate : toCoordinate(alongGreatCircle(from.vector, to.vector, t));
    return {
      key: moverKeyOf(mover),
      name: mover.entityRef,
      point,
      leg: to ? [from.coordinate, to.coordinate] : null,
      fromName: from.place.name,
      toName: to?.place.name,
    };
  }

  function placeGlyph(glyph: GlyphOnGlobe): (GlyphOnGlobe & PlacedGlyph) | null {
    const point = (glyph.anchor && placeMover(glyph.anchor)?.point) ?? markers.findSite(glyph.placeId)?.coordinate;
    return point ? { ...glyph, point } : null;
  }

  function reportClipped(): void {
    const count = { hidden: 0, total: 0 };
    for (const { point, movers } of counted) {
      count.total += movers;
      if (!toScreen(point)) count.hidden += movers;
    }
    const report = `${count.hidden}/${count.total}`;
    if (report !== reported) optionsRef.current.onMoversClipped?.(count);
    reported = report;
  }

  return {
    element: layer.element,
    takeArmedDrop,
    draw(): void {
      const { movers = [], carrierGlyphs = [] } = optionsRef.current.moverFeed?.read() ?? {};
      const placed = movers.map(placeMover).filter((mover) => mover !== null);
      const glyphs = carrierGlyphs.map(placeGlyph).filter((glyph) => glyph !== null);
      layer.show(placed, glyphs);
      counted = [...placed.map(({ point }) => ({ point, movers: 1 })), ...glyphs];
      reportClipped();
    },
    follow(room: Room): void {
      layer.follow(room);
      reportClipped();
    },
  };
}
