import { expect, test } from 'vitest';
import { seedBasemapCredits } from '../../../src/main/services/map/gazetteer/gazetteerSeed';
import type { GazetteerImportRequest } from '../../../src/shared/types/map/gazetteer';
import { ask } from './handlerContext';
import { fileWith, NOW, readingForEachTest } from './readingContext';

readingForEachTest();

const FORM = { id: ' mine ', title: '', url: '', credit: 'By me', licence: '', licenceUrl: '', licenceSpdx: 'MIT' };

const importList = (fileName: string, text: string, form: Partial<GazetteerImportRequest> = {}) =>
  ask(NOW, 'gazetteer:import', { ...FORM, attributionRequired: true, filePath: fileWith(fileName, text), ...form });
const entriesNamed = async (name: string) => (await ask(NOW, 'gazetteer:lookup', name)).hits.map(({ entry }) => entry);

const VELMOOR = 'name,lat,lon\nVelmoor,1,2';

test('a CSV is read by the names of its columns, and its list can be deleted', async () => {
  const rows = ['\uFEFFPlace,Latitude,LNG,pop', '', 'Fog,,2', '"Ash, ""Old""",1.5,-2,300', 'Far,91,0', 'Odd,north,0'];
  const outcome = await importList('list.CSV', rows.join('\r\n'));
  expect(outcome).toEqual({ outcome: 'imported', sourceId: 'mine', entries: 1, skipped: 3 });
  expect(await entriesNamed('ash,  "old" (location unspecified)')).toMatchObject([
    { extId: 'row:2', lat: 1.5, lon: -2, popMax: 300 },
  ]);
  expect(await ask(NOW, 'gazetteer:listSources')).toMatchObject([{ title: 'mine', origin: 'imported', entryCount: 1 }]);
  await ask(NOW, 'gazetteer:deleteSource', 'mine');
  expect(await ask(NOW, 'gazetteer:count')).toBe(0);
});

test('GeoJSON points replace the earlier list of that id', async () => {
  const point = (coordinates: unknown[], type = 'Point') => ({
    geometry: { type, coordinates },
    properties: { NAME: ' Утро ', adm0name: 'Rus' },
  });
  const unusable = [null, point([0, 0], 'LineString'), point([0, 95]), point(['1', '2']), point([1])];
  const features = [...unusable, point([3, 4]), { ...point([5, 6]), id: 0 }];
  await importList('old.csv', VELMOOR);
  const text = `\uFEFF${JSON.stringify({ type: 'FeatureCollection', features })}`;
  expect(await importList('new.geojson', text)).toMatchObject({ entries: 2, skipped: 5 });
  expect(await entriesNamed('утро')).toMatchObject([
    { extId: '0' },
    { extId: 'row:6', lon: 3, lat: 4, country: 'Rus' },
  ]);
  expect(await entriesNamed('Velmoor')).toEqual([]);
});

test.each([
  { why: 'needs a short id', outcome: 'failed', form: { id: ' ' } },
  { why: 'ships with Taleweft', outcome: 'refused', form: { id: 'naturalearth-50m' } },
  { why: 'No licence was declared', outcome: 'refused', form: { licenceSpdx: ' ' } },
  { why: 'SHARE-ALIKE', outcome: 'refused', form: { licenceSpdx: 'ODbL-1.0' } },
  { why: 'is not one of the licences', outcome: 'refused', form: { licenceSpdx: 'mit' } },
  { why: 'Could not read that file', outcome: 'failed', form: { filePath: '/nowhere/list.csv' } },
  { why: 'not a GeoJSON FeatureCollection', outcome: 'failed', file: 'list.json', text: 'null' },
  { why: 'CSV header must name', outcome: 'failed', text: 'name,x,y\nA,1,2' },
  { why: 'No usable rows were found (1 skipped)', outcome: 'failed', text: 'name,lat,lon\nA,,' },
  { why: 'More than one row has the id "7"', outcome: 'failed', text: 'id,name,lat,lon\n7,A,1,2\n7,B,3,4' },
  { why: 'it has 250001 rows', outcome: 'failed', text: `name,lat,lon${'\nA,1,2'.repeat(250_001)}` },
])('"$why" leaves every list and credit as it was', async ({ why, outcome, form, file, text }) => {
  seedBasemapCredits();
  await importList('old.csv', VELMOOR);
  const before = await ask(NOW, 'gazetteer:listSources');
  const answer = await importList(file ?? 'list.csv', text ?? VELMOOR, { credit: 'By another', ...form });
  expect(answer).toMatchObject({ outcome, entries: 0, reason: expect.stringContaining(why) });
  expect(await ask(NOW, 'gazetteer:listSources')).toEqual(before);
  expect(await entriesNamed('Velmoor')).toHaveLength(1);
});
