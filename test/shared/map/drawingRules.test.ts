import { geoOrthographic } from 'd3-geo';
import { expect, test } from 'vitest';
import {
  alongGreatCircle,
  cameraOf,
  type Rotation,
  toCoordinate,
  toVector,
  turnOnto,
} from '../../../src/shared/map/drawing/globeGeometry';
import {
  clusterMarkerView,
  clusterPlaces,
  markerCensus,
  markerRadius,
} from '../../../src/shared/map/drawing/globeMarkers';
import { placesUnder } from '../../../src/shared/map/drawing/mapPointer';
import { placementGrid } from '../../../src/shared/map/frames/placementGrid';
import { outlineOf } from '../../../src/shared/map/terrain/outline';
import type { MapPlace, Point } from '../../../src/shared/types/map/map';

const near = (point: readonly number[]) => point.map((value) => expect.closeTo(value, 6));
const points = (written: string) => written.split(' ').map((pair) => pair.split(',').map(Number) as Point);

test.each([
  { drop: 'exactly at the reach', x: 22, k: 1, names: ['Inn', 'Cellar'] },
  { drop: 'just beyond it', x: 22.1, k: 1, names: [] },
  { drop: 'between two: the later', x: 0, k: 1, names: ['Mill'] },
  { drop: 'zoomed in', x: 30, k: 2, names: ['Inn', 'Cellar'] },
])('a drop $drop', ({ x, k, names }) => {
  const anchors = Object.entries({ Inn: 10, Cellar: 10, Mill: -10 }).map(([name, at]) => ({
    name,
    at: [at, 0] as Point,
  }));
  expect(placesUnder([x, 0], anchors, { k, x: 0, y: 0 })).toEqual(names);
});

test('places within a millionth of a degree share a marker, which grows with them and is named from near', () => {
  const places = Object.entries({ b: 1.0000001, A: 1, c: 2, d: null }).map(
    ([name, lon]) => ({ id: name, name, lon, lat: 0 }) as MapPlace,
  );
  const clusters = clusterPlaces(places);
  expect(markerCensus(clusters)).toEqual({
    markerCount: 2,
    placeCount: 3,
    clusters: [{ representativeId: 'A', memberIds: ['A', 'b'] }],
  });
  expect([1, 2, 12, 500].map(markerRadius)).toEqual([4, 4.65, 6.35, 7]);
  const views = [{ zoom: 2.4 }, { zoom: 2.5 }, { hoveredId: 'b' }];
  expect(views.map((view) => clusterMarkerView(clusters[0] ?? [], 'c', view).labelled)).toEqual([false, true, true]);
});

const ROLLED: Rotation = [40, -25, 15];
const camera = (rotation: Rotation) => cameraOf(rotation, { cx: 300, cy: 200, r: 150 }, { width: 600, height: 400 });

test('markers stand where the land is drawn, and a grabbed point stays under the pointer', () => {
  const land = geoOrthographic().rotate(ROLLED).translate([300, 200]).scale(150);
  expect(camera(ROLLED).project(toVector([-10, 50]))).toEqual(near(land([-10, 50]) ?? []));
  expect(camera(ROLLED).project(toVector([140, -25]))).toBeNull();

  const grabbed = camera(ROLLED).invert([250, 150]);
  const turned = turnOnto(ROLLED, grabbed, camera(ROLLED).invert([390, 260]));
  expect(camera(turned).project(grabbed)).toEqual(near([390, 260]));
});

test('a leg takes the short way, and between antipodes some way', () => {
  const halfway = (from: Point, to: Point) => toCoordinate(alongGreatCircle(toVector(from), toVector(to), 0.5));
  expect(halfway([160, 0], [-170, 0])).toEqual(near([175, 0]));
  expect(halfway([0, 90], [0, -90])[1]).toBeCloseTo(0);
});

test('free spots are found ring by ring, clear of what is there', () => {
  const extent = { minX: -100, minY: -50, maxX: 100, maxY: 50 };
  expect(placementGrid(extent, [], 1)).toEqual([[0, 0]]);
  expect(placementGrid(extent, points('0,0 0,8.7'), 5)).toEqual(points('-5,5 5,5 -5,0 5,0 -5,-5'));
});

test('the border between two cells of land is no coast', () => {
  const cells = [points('0,0 1,0 1,1 0,0'), points('1,1 1,0 2,0 1,1')];
  expect(outlineOf(cells)).toEqual([points('0,0 1,0'), points('1,1 0,0'), points('1,0 2,0 1,1')]);
});
