import { expect, test } from 'vitest';
import { finishAtOnce } from '../../../../src/shared/common/steps';
import { parseBurgsCsv, parseCsvRows } from '../../../../src/shared/map/terrain/burgsCsv';
import { normalizeGeoJsonLayers } from '../../../../src/shared/map/terrain/geoJsonLayers';

const RING = JSON.parse('[[0,0],[1,0],[1,1]]');
const COORDINATES: Record<string, unknown> = {
  Point: [1, 2],
  LineString: RING,
  Polygon: [RING],
  MultiPolygon: [[RING]],
};

const feature = (type: string, properties?: unknown, coordinates = COORDINATES[type]) => ({
  geometry: { type, coordinates },
  properties,
});
const read = (layer: string, features: unknown, profile?: string) =>
  finishAtOnce(normalizeGeoJsonLayers([{ layer, collection: { features } }], profile));

test.each([
  ['markers_routes', 'LineString', {}, 'azgaar', 'route'],
  ['Rivers and roads', 'LineString', {}, 'azgaar', 'river'],
  ['rivers', 'LineString', {}, 'plain', 'other'],
  ['World Cells', 'Polygon', { type: 'island' }, 'azgaar', 'landmass'],
  ['cells', 'Polygon', { type: 'ocean' }, 'azgaar', ''],
  ['cells', 'Polygon', { type: 'lake' }, 'azgaar', ''],
  ['biomes', 'MultiPolygon', { type: 'lake' }, 'azgaar', 'zone'],
  ['markers', 'Point', { Name: ' Ur ', type: 'Capital City' }, 'azgaar', 'Ur settlement'],
  ['markers', 'Point', { name: 'Ur', type: 'city' }, 'plain', 'Ur landmark'],
  ['markers', 'Point', { name: ' ', note: 'Etna\nIt smokes.' }, 'azgaar', 'Etna landmark'],
  ['markers', 'Point', { note: 'Etna' }, 'plain', ''],
  ['markers', 'Point', { note: 'e'.repeat(61) }, 'azgaar', ''],
])('in %s a %s with %j, read as %s, is "%s"', (layer, type, properties, profile, expected) => {
  const { features, places, warnings } = read(layer, [feature(type, properties)], profile);
  const found = [...features.map(({ featureKind }) => featureKind), ...places.map((p) => `${p.name} ${p.placeKind}`)];
  expect(found.join()).toBe(expected);
  expect(warnings).toHaveLength(expected === '' ? 1 : 0);
});

test.each([
  [null, 'missing geometry'],
  [{ geometry: { type: 7 } }, 'missing geometry'],
  [feature('MultiLineString'), 'unsupported geometry "MultiLineString"'],
  [feature('Point', {}, ['1', '2']), 'empty/malformed coordinates'],
  [
    feature('LineString', {}, [
      [0, 0],
      [Infinity, 0],
    ]),
    'empty/malformed coordinates',
  ],
  [feature('Polygon', {}, [RING.slice(1)]), 'empty/malformed coordinates'],
  [feature('MultiPolygon', {}, [[]]), 'empty/malformed coordinates'],
])('%j is skipped, and what follows is read', (bad, problem) => {
  const { features, warnings } = read('a', [bad, feature('LineString', { id: { toString: 1 } })]);
  expect(warnings).toEqual([`layer "a" feature 0: ${problem} — skipped`]);
  expect(features).toMatchObject([{ sourceId: 'a:1' }]);
});

test('a repeated id is made unique, and stays short however often it comes', () => {
  const ids = read('rivers', Array(20_000).fill(feature('LineString', { id: 7 }))).features.map((one) => one.sourceId);
  expect([...ids.slice(0, 3), ids.at(-1)]).toEqual(['rivers:7', 'rivers:7+', 'rivers:7++', 'rivers:7+19999']);
});

test.each([
  [
    'a,b\r\n , \r\nc,\n',
    [
      ['a', 'b'],
      ['c', ''],
    ],
  ],
  ['"a, ""b""",c"\r\n"d', [['a, "b"', 'c\r\nd']]],
  ['a,"b\nc', [['a', 'b\nc']]],
])('the rows of %j', (text, rows) => expect([...parseCsvRows(text)]).toEqual(rows));

const HEADER = ' BURG ,LATITUDE,longitude,State,Population,Capital,Port\n';

test.each([
  ['Ur,0,-2.5,Sumer,800,x,yes', 'Capital of Sumer · pop ≈ 800 · port'],
  ['Ur,0,-2.5,,1234.5,1,FALSE', 'pop ≈ 1235'],
  ['Ur,0,-2.5,Sumer,many,no,0', undefined],
  ['Ur,0,-2.5', undefined],
])('the settlement %s', (row, description) => {
  const { places } = finishAtOnce(parseBurgsCsv(HEADER + row));
  expect(places).toMatchObject([{ name: 'Ur', importX: -2.5, importY: 0, sourceId: 'burgs:0' }]);
  expect(places[0]?.description).toBe(description);
});

test.each([
  [' \n', 'burgs CSV: empty', 0],
  ['Burg,x,y\nUr,1,2', 'missing required header', 0],
  [`${HEADER}Ur,1,2\n\n,1,2`, 'row 3: missing Burg name', 1],
  [`${HEADER}Ur,,2`, 'row 2 ("Ur"): missing/non-numeric', 0],
  [`${HEADER}Ur,1,2°`, 'row 2 ("Ur"): missing/non-numeric', 0],
  [`${HEADER}Ur,1,2,"Sumer\nKish,3,4`, 'row 2: a quotation mark is never closed', 1],
])('%j warns', (csv, warning, kept) => {
  const { places, warnings } = finishAtOnce(parseBurgsCsv(csv));
  expect([places.length, warnings]).toEqual([kept, [expect.stringContaining(warning)]]);
});
