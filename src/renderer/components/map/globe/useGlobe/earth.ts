import { type GeoPermissibleObjects, geoGraticule10, geoOrthographic, geoPath } from 'd3-geo';
import { feature } from 'topojson-client';
import coarseAtlas from 'world-atlas/land-110m.json?raw';
import {
  type Camera,
  type Disc,
  greatCircleArc,
  type Rotation,
  toVector,
} from '../../../../../shared/map/drawing/globeGeometry';
import type { Point } from '../../../../../shared/types/map/map';
import type { Room } from '../../drawing/fit';
import { REST_MS } from '../../drawing/lines';
import { addSheet, addSvg, setAttributes } from '../../drawing/surface';

function decodeLand(atlasText: string): GeoPermissibleObjects {
  const atlas = JSON.parse(atlasText);
  return feature(atlas, atlas.objects.land);
}

let fineLand: Promise<GeoPermissibleObjects> | undefined;
function loadFineLand(): Promise<GeoPermissibleObjects> {
  fineLand ??= import('world-atlas/land-50m.json?raw').then((atlas) => decodeLand(atlas.default));
  return fineLand;
}

export interface Earth {
  draw(view: { rotation: Rotation; disc: Disc; room: Room; camera: Camera; showsLand: boolean }): void;
  stop(): void;
}

/** The sea, the land and the graticule. */
export function addEarth(surface: HTMLElement): Earth {
  const coarseLand = decodeLand(coarseAtlas);
  const graticuleLines = geoGraticule10().coordinates.map(withPointsBetween);
  const sheet = addSheet(surface, 'earth');
  const light = addSvg(sheet, 'radialGradient', { id: 'map-sea-light', cx: 0.4, cy: 0.35, r: 0.7 });
  addSvg(light, 'stop', { offset: 0, 'stop-color': 'var(--map-sea-lit)' });
  addSvg(light, 'stop', { offset: 1, 'stop-color': 'var(--map-sea)' });
  const sphere = addSvg(sheet, 'circle', { class: 'map-sphere', fill: 'url(#map-sea-light)' });
  const land = addSvg(sheet, 'path', { class: 'map-land' });
  const graticule = addSvg(sheet, 'path', { class: 'map-graticule' });
  let resting: number | undefined;

  function stop(): void {
    clearTimeout(resting);
    resting = undefined;
  }

  return {
    draw({ rotation, disc, room, camera, showsLand }) {
      stop();
      const projection = geoOrthographic()
        .rotate(rotation)
        .translate([disc.cx, disc.cy])
        .scale(disc.r)
        .clipExtent([
          [-2, -2],
          [room.width + 2, room.height + 2],
        ]);
      const drawLand = (outline: GeoPermissibleObjects) =>
        land.setAttribute('d', geoPath(projection).digits(1)(outline) ?? '');
      setAttributes(sphere, { ...disc });
      graticule.setAttribute('d', camera.path(graticuleLines));
      if (!showsLand) return land.removeAttribute('d');
      drawLand(coarseLand);
      const timer = window.setTimeout(() => {
        // The coarse coast stays if the fine one can't be read.
        loadFineLand().then((fine) => resting === timer && drawLand(fine), console.error);
      }, REST_MS);
      resting = timer;
    },
    stop,
  };
}

/** A meridian comes as little more than its two ends. */
function withPointsBetween(line: number[][]) {
  const points = (line as Point[]).map(toVector);
  return points.flatMap((point, index) => {
    const previous = points[index - 1];
    return previous ? greatCircleArc(previous, point).slice(1) : [point];
  });
}
