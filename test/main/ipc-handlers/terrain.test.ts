/*
 * Drives the import of map files from the choice of files to the commit, and on to taking an
 * import back or deleting its map. `load` writes the files and answers the file chooser with them,
 * preview and commit then work on whatever is loaded, and `commit` runs that whole path from an
 * empty set of sources. One story serves all the tests, while `frameId` points at a map that is
 * made anew for each of them. Much of what is checked is ownership: which places belong to the
 * import and go with it, and which the author has made hers by moving, naming or using them.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { secretStoreOf } from '../../../desktop';
import { getRawDatabase } from '../../../src/main/db/database';
import {
  assignPlaceToFrame,
  listChildFrames,
  listPlacesInFrame,
  listTerrainFeatures,
  setPlaceFramePosition,
} from '../../../src/main/db/queries/map/mapFrames';
import {
  listPlaces,
  setPlacePosition,
  setPlaceRegisteredPosition,
  setRelations,
  upsertPlace,
} from '../../../src/main/db/queries/map/mapPlaces';
import { renamePlace } from '../../../src/main/db/queries/map/placeMoves';
import { getHandlerContext } from '../../../src/main/ipc-handlers/frame';
import { setInstallation } from '../../../src/main/services/app/installation';
import { ask, openHandlerContext } from './handlerContext';

let context: Awaited<ReturnType<typeof openHandlerContext>>;
let frameId: string;

beforeAll(async () => {
  context = await openHandlerContext();
  setInstallation({ userDataFolder: context.folder, isPackaged: false, secrets: secretStoreOf(null) });
  // No story is open yet at this request, so it passes 0; the requests after it pass 1.
  await ask(0, 'series:create', { name: 'The Salt Road', description: '' });
});
beforeEach(async () => {
  await ask(1, 'terrain:clearSources');
  // The tests share one story and `map:placeNames` answers for all of it, so places of an earlier
  // test would show up in the next. Shapes are listed by map, and the new map has none.
  getRawDatabase().exec('DELETE FROM map_places; DELETE FROM map_place_frames');
  frameId = (await ask(1, 'terrain:createFrame', { name: 'Vale', frameKind: 'region' }))?.id ?? '';
});
afterAll(() => context.close());

/** A file without a text isn't there. */
function load(files: Record<string, string | null>) {
  // The chooser still answers with the path of a file that was not written. The folder is shared
  // by all the tests, so such a name must not be one that another test writes.
  for (const [name, text] of Object.entries(files)) if (text !== null) writeFileSync(join(context.folder, name), text);
  getHandlerContext().window.chooseFiles = async () => Object.keys(files).map((name) => join(context.folder, name));
  return ask(1, 'terrain:loadSources');
}

/**
 * The text is a bare line that doesn't say what it depicts. The tests write it under different
 * file names, to have rivers, roads or a coast.
 */
const RIVERS = '{"features":[{"geometry":{"type":"LineString","coordinates":[[0,0],[1,1]]}}]}';
const DRAWING = '<svg viewBox="0 0 9 9"><g id="coast"><circle r="1"/></g><g id="woods"><circle r="1"/></g></svg>';
/**
 * Longitude comes before latitude, and they serve as x and y: the row `Ur,1,2` lies at x 1 and y
 * 2.
 */
const burgs = (name: string): string => `Burg,Longitude,Latitude\n${name},1,2`;

test('files that can’t be used are named, and leave nothing to commit', async () => {
  const bad = {
    'gone.csv': null,
    'cut.json': '{"features":[',
    'save.json': '{"pack":1,"grid":1,"info":1}',
    'page.SVG': '<p>',
  };
  expect(await load(bad)).toEqual({
    files: [],
    warnings: [
      expect.stringContaining('"gone.csv": could not read — skipped ('),
      expect.stringContaining('"cut.json": not valid JSON — skipped ('),
      expect.stringContaining('"save.json" is an Azgaar FULL map export'),
      expect.stringContaining('"page.SVG": no importable geography found — not an SVG document'),
    ],
  });
  // Loading answers with warnings and doesn't fail; the refusal comes at the commit, which finds
  // no source.
  await expect(ask(1, 'terrain:commit', frameId, [])).rejects.toThrow('No import sources loaded');
});

test('a later file takes the place of its like, and what is loaded is committed as a task', async () => {
  await load({ 'old.csv': burgs('Ur'), 'rivers.json': RIVERS, 'rivers.svg': DRAWING });
  // This load adds to the one before. The towns and the rivers replace their like, although the
  // extensions differ in case or kind, and the drawing stays loaded. `JSON.parse` refuses a
  // leading byte order mark, so that has to be gone before the text is parsed.
  const loaded = await load({ 'new.CSV': burgs('Kish'), 'rivers.geojson': `\uFEFF${RIVERS}` });
  expect(loaded?.warnings).toEqual([
    '"new.CSV" replaces the previously loaded burgs CSV',
    '"rivers.geojson" replaces the previously loaded "rivers" layer',
  ]);
  await ask(1, 'terrain:setExcludedLayers', ['woods']);
  // An empty field has to be refused as it is: JavaScript arithmetic would take null for 0 and put
  // the point on the edge of the map.
  const typed = { importX: 0, importY: 0, frameX: 1, frameY: null as never };
  await expect(ask(1, 'terrain:preview', frameId, [typed])).rejects.toThrow('must be a number');

  await ask(1, 'terrain:commit', frameId, []);
  // The coast comes from the drawing of the first load. Its woods were excluded and are missing.
  expect(listTerrainFeatures(frameId).map(({ featureKind }) => featureKind)).toEqual(['river', 'coastline']);
  expect(await ask(1, 'map:placeNames')).toEqual(['Kish']);
  expect(getRawDatabase().prepare("SELECT title FROM search_index('Kish')").pluck().all()).toEqual(['Kish']);
  expect(await ask(1, 'task:list')).toContainEqual(expect.objectContaining({ title: 'Terrain import', state: 'done' }));
});

test.each<{ files: Record<string, string>; top: number; warnings: unknown[] }>([
  { files: { 'isle.svg': DRAWING }, top: 9, warnings: [] },
  { files: { 'isle.svg': DRAWING }, top: -9, warnings: [expect.stringContaining('mirror your drawing')] },
  { files: { 'rivers.json': RIVERS }, top: -9, warnings: [] },
])('control points that turn a drawing upside down are told: $files, $top', async ({ files, top, warnings }) => {
  await load(files);
  const points = [
    [0, 0],
    [9, 0],
    [0, 9],
  ].map(([importX = 0, importY = 0]) => ({ importX, importY, frameX: importX, frameY: (importY * top) / 9 }));
  expect(await ask(1, 'terrain:preview', frameId, points)).toMatchObject({ warnings });
});

test('a file that gives nothing but warnings leaves the earlier import alone', async () => {
  await load({ 'burgs.csv': burgs('Ur') });
  await ask(1, 'terrain:commit', frameId, []);
  expect((await ask(1, 'task:list'))[0]).toMatchObject({ outcome: { count: 1, noun: 'place' } });
  // The columns are not those of a town table. The load still takes the place of the earlier
  // `burgs.csv`, so the commit has nothing usable and must refuse before it removes Ur.
  await load({ 'burgs.csv': 'Name,X,Y\nUr,1,2' });
  await expect(ask(1, 'terrain:commit', frameId, [])).rejects.toThrow('missing required header');
  expect(await ask(1, 'map:placeNames')).toEqual(['Ur']);
});

/**
 * The points (0, 0) and (1, 0) map onto themselves, which leaves scale, rotation and shift as they
 * are. Coordinates in a file are therefore coordinates on the map.
 */
const IDENTITY = [0, 1].map((at) => ({ importX: at, importY: 0, frameX: at, frameY: 0 }));

/** Answers what the preview says of it, and then what was done. */
async function commit(files: Record<string, string>) {
  // Sources pile up from load to load. Without this, files of an earlier commit would be imported
  // again, and nothing could be missing from a new version.
  await ask(1, 'terrain:clearSources');
  await load(files);
  // Has to be asked before the commit, as what it foretells is gone afterwards.
  const { removes } = await ask(1, 'terrain:preview', frameId, IDENTITY);
  return { removes, ...(await ask(1, 'terrain:commit', frameId, IDENTITY)) };
}

test('a map comes in parts, and each part replaces only its like', async () => {
  // Drops the first two parts of the id and leaves the name of the file and a number, as in
  // `rivers may:0`.
  const shapes = () => listTerrainFeatures(frameId).map(({ id }) => id.split(':').slice(2).join(':'));
  await commit({ 'rivers may.json': RIVERS });
  await commit({ 'burgs.csv': `${burgs('Ur')}\nKish,3,4\nEridu,5,6` });
  setPlaceFramePosition('import:place:eridu', 7, 7, frameId);
  // Roads are neither rivers nor towns, so this part removes nothing.
  expect((await commit({ 'roads.json': RIVERS })).removes).toEqual({ features: 0, places: [] });
  expect([shapes(), await ask(1, 'map:placeNames')]).toEqual([
    ['rivers may:0', 'roads:0'],
    ['Eridu', 'Kish', 'Ur'],
  ]);
  const redrawn = await commit({ 'rivers june.json': RIVERS, 'burgs.csv': burgs('Ur') });
  // The rivers of June replace those of May, though the file has another name. Kish and Eridu are
  // both missing from the new towns, but only Kish goes: Eridu was put at (7, 7) by hand.
  expect(redrawn.removes).toEqual({ features: 1, places: ['Kish'] });
  expect([shapes(), await ask(1, 'map:placeNames')]).toEqual([
    ['rivers june:0', 'roads:0'],
    ['Eridu', 'Ur'],
  ]);
  // The places that she has put somewhere are hers.
  expect((await commit({ 'none.json': '{"features":[]}' })).removes).toEqual({ features: 2, places: ['Ur'] });
  expect([shapes(), await ask(1, 'map:placeNames')]).toEqual([[], ['Eridu']]);
});

test('a town that she took off the map stays off it, and she is told', async () => {
  const towns = { 'burgs.csv': `${burgs('Ur')}\nKish,3,4` };
  await commit(towns);
  // Without a map, the place is taken off this one but is not deleted. The next commit of the same
  // file must not put it back.
  await ask(1, 'map:assignPlaceToFrame', { placeId: 'import:place:ur', frameId: null, frameX: null, frameY: null });
  expect((await commit(towns)).warnings).toEqual([expect.stringContaining('"Ur" stays off this map')]);
  expect(listPlacesInFrame(frameId).map(({ name }) => name)).toEqual(['Kish']);
});

test('a town that she took off one map stays off it, whatever becomes of another with the same towns', async () => {
  const towns = { 'burgs.csv': `${burgs('Ur')}\nKish,3,4\nEridu,5,6` };
  const onMap = () => listPlacesInFrame(frameId).map(({ name }) => name);
  // Names Eridu before there is such a place. The relation counts as a use by the story, and it is
  // why Eridu outlives both maps at the end.
  setRelations('Hill', [{ toRef: 'Eridu', relationKind: 'near' }]);
  const first = frameId;
  await commit({ 'burgs.csv': `${burgs('Ur')}\nKish,3,4` });
  await ask(1, 'map:assignPlaceToFrame', { placeId: 'import:place:ur', frameId: null, frameX: null, frameY: null });

  frameId = (await ask(1, 'terrain:createFrame', { name: 'Moor', frameKind: 'region' }))?.id ?? '';
  await commit(towns);
  expect(onMap()).toEqual(['Eridu', 'Kish', 'Ur']);
  // No town is deleted with this map: the first map had brought Ur and Kish, and a relation names
  // Eridu. All three are released and lie on no map.
  expect(await ask(1, 'frame:delete', frameId)).toMatchObject({ placesDeleted: 0, placesReleased: 3 });

  frameId = first;
  // She took only one of them off, although both are on no map now.
  await commit(towns);
  // Ur's removal is remembered for this map, so it stays off. Kish had merely lost its place
  // through the other map, and returns.
  expect(onMap()).toEqual(['Eridu', 'Kish']);
  // It came with the map, so it goes with it.
  await ask(1, 'frame:delete', frameId);
  expect(await ask(1, 'map:placeNames')).toEqual(['Eridu']);
});

test('a town that the story uses outlives a new version of its map, and the map itself', async () => {
  // The towns are named for the way in which the story will use them; Ur stays unused. Being
  // registered is no use either, since such a position follows from the map.
  const towns = ['Ur', 'Scene', 'Prop', 'Passage', 'Voyage', 'Related', 'Globe', 'Registered', 'Elsewhere'];
  await commit({ 'burgs.csv': ['Burg,Longitude,Latitude', ...towns.map((name) => `${name}by,1,2`)].join('\n') });
  const other = await ask(1, 'terrain:createFrame', { name: 'Moor', frameKind: 'region' });
  assignPlaceToFrame('import:place:elsewhereby', other?.id ?? '');
  setPlacePosition('import:place:globeby', 1, 2);
  setPlaceRegisteredPosition('import:place:registeredby', 1, 2);
  setRelations('Hill', [{ toRef: 'Relatedby', relationKind: 'near' }]);
  // The uses take different forms: a name within a sentence, a name in other letter case, one end
  // of a journey, and a waypoint that holds the id and not the name.
  getRawDatabase().exec(`
    INSERT INTO scene_profiles (name, setting) VALUES ('Dusk', 'The gate of Sceneby, at dusk');
    INSERT INTO prop_profiles (name, last_known_location) VALUES ('Lamp', 'propby');
    INSERT INTO traversal_edges (id, subject_kind, ref_a, ref_b) VALUES ('1', 'location', 'Hill', 'Passageby');
    INSERT INTO vessel_waypoints (id, frame_id, event_id, place_id) VALUES ('1', 'x', 'x', 'import:place:voyageby')`);
  const used = ['Globeby', 'Passageby', 'Propby', 'Relatedby', 'Sceneby', 'Voyageby'];

  const redrawn = await commit({ 'burgs.csv': burgs('Kish') });
  // Elsewhereby is removed from this map but not deleted, as it lies on another one too; it is
  // still among the names at the end.
  expect(redrawn.removes.places).toEqual(['Elsewhereby', 'Registeredby', 'Urby']);
  expect(listPlacesInFrame(frameId).map(({ name }) => name)).toEqual(['Globeby', 'Kish', ...used.slice(1)]);

  // The count is a forecast of the deletion that follows: Kish, which nothing uses, is deleted,
  // and the six used towns are released.
  expect(await ask(1, 'frame:countPlacesOnDelete', frameId)).toEqual({ deleted: 1, released: 6 });
  expect(await ask(1, 'frame:delete', frameId)).toMatchObject({ deleted: true, placesDeleted: 1, placesReleased: 6 });
  expect(await ask(1, 'map:placeNames')).toEqual(['Elsewhereby', ...used]);
});

test('an import is taken back from a map of hers, and leaves there what isn’t its own', async () => {
  const spots = () => listPlacesInFrame(frameId).map(({ name, frameX }) => `${name} ${frameX}`);
  for (const name of ['Hill', 'Tor', 'Well']) upsertPlace({ id: name, name, placeKind: 'landmark' });
  await commit({ 'coast.json': RIVERS, 'burgs.csv': `${burgs('Ur')}\nTor,2,2` });
  setPlaceFramePosition('Tor', 9, 9, frameId);
  const [shapes, before] = [listTerrainFeatures(frameId), spots()];
  // A town of another map, and in use there.
  upsertPlace({ id: 'import:place:larsa', name: 'Larsa', placeKind: 'settlement' });
  assignPlaceToFrame(
    'import:place:larsa',
    (await ask(1, 'terrain:createFrame', { name: 'Moor', frameKind: 'region' }))?.id ?? '',
  );
  setRelations('Hill', [{ toRef: 'Larsa', relationKind: 'near' }]);

  const wrong = ['Hill,3,3', 'Tor,4,4', 'Kish,5,5', 'Eridu,6,6', 'Nippur,7,7', 'Lagash,8,8', 'Larsa,9,9'];
  const files = { 'roads.json': RIVERS, 'wrong.csv': ['Burg,Longitude,Latitude', ...wrong].join('\n') };
  // One load keeps one town table, so `burgs.csv`, which comes last, replaces `wrong.csv`. It
  // repeats Ur, which would otherwise be missing from the new version and be removed.
  await commit({ ...files, 'burgs.csv': `${burgs('Ur')}\n${wrong.join('\n')}` });
  setPlaceFramePosition('import:place:eridu', 1, 1, frameId);
  setRelations('Tor', [{ toRef: 'Nippur', relationKind: 'near' }]);
  await ask(1, 'map:assignPlaceToFrame', { placeId: 'import:place:lagash', frameId: null, frameX: null, frameY: null });

  await ask(1, 'terrain:clearSources');
  // Taking back goes by the files that are loaded, so these name only the mistaken part. Ur and
  // the coast are in neither file and have to stay.
  await load(files);
  const forecast = await ask(1, 'terrain:previewTakeBack', frameId, IDENTITY);
  // The seven rows split into three that she has moved or used, and four that go. Of those four,
  // Kish and Lagash are deleted, while Hill and Larsa were there without this import and merely
  // leave the map.
  expect(forecast).toEqual({ features: 1, places: 4, kept: ['Eridu', 'Nippur', 'Tor'] });
  expect(await ask(1, 'terrain:takeBack', frameId, IDENTITY)).toEqual(forecast);
  expect(listTerrainFeatures(frameId)).toEqual(shapes);
  expect(spots()).toEqual(['Eridu 1', 'Nippur 7', ...before]);
  expect(await ask(1, 'map:placeNames')).toEqual(['Eridu', 'Hill', 'Larsa', 'Nippur', 'Tor', 'Ur', 'Well']);
});

test('a town goes with its import once the location that she had made of it is deleted', async () => {
  // Both towns become locations of hers, and one location is deleted again. The difference shows
  // that the location kept the town, and that nothing of it lingers.
  const files = { 'burgs.csv': `${burgs('Opis')}\nGirsu,3,4` };
  await commit(files);
  for (const name of ['Opis', 'Girsu']) await ask(1, 'writing:createLocation', { name, description: 'A ford.' });
  await ask(1, 'writing:deleteLocation', 'Opis');
  expect(await ask(1, 'terrain:takeBack', frameId, IDENTITY)).toMatchObject({ places: 1, kept: ['Girsu'] });
});

test('on a country’s map a place stays where it lies on the globe, through an import and its end', async () => {
  upsertPlace({ id: 'Suva', name: 'Suva', placeKind: 'settlement', lat: -18.1, lon: 178.4 });
  upsertPlace({ id: 'Ba', name: 'Ba', placeKind: 'settlement', lat: -17.6, lon: 177.7, positionSource: 'derived' });
  ({ frameId } = await ask(1, 'basemap:createCountry', '242'));
  const before = listPlacesInFrame(frameId);
  const files = { 'burgs.csv': 'Burg,Longitude,Latitude\nSuva,178,-17\nBa,178,-17\nNadi,177,-18' };
  // The file puts Suva and Ba elsewhere, but both keep the position that they have on the globe
  // and count as preserved. Nadi alone is created, so it alone goes when the import is taken back.
  expect(await commit(files)).toMatchObject({ placesPreserved: 2, placesCreated: 1 });
  expect(await ask(1, 'terrain:takeBack', frameId, IDENTITY)).toMatchObject({ places: 1, kept: ['Ba', 'Suva'] });
  expect(listPlacesInFrame(frameId)).toEqual(before);
});

test('what an import had moved on the globe is back there once that is taken back, or its map deleted', async () => {
  const onGlobe = () =>
    listPlaces().map(({ name, lat, lon }) => `${name} ${lat && Math.round(lat)},${lon && Math.round(lon)}`);
  for (const name of ['Hill', 'The Keep']) upsertPlace({ id: name, name, placeKind: 'landmark' });
  const hers = { 'burgs.csv': `${burgs('Ur')}\nKish,30,40\nHill,5,6` };
  await commit(hers);
  // Ur is the one town with a position on the globe. Registration derives the others from it, and
  // those are the values that have to come back.
  setPlacePosition('import:place:ur', 12, 21);
  await ask(1, 'frame:applyGlobeRegistration', frameId);
  const before = onGlobe();

  // The towns of the whole map slip into the plan of one of them.
  const root = frameId;
  const at = { parentFrameId: root, anchorTx: 1, anchorTy: 2 };
  frameId = (await ask(1, 'frame:createChild', { ...at, name: 'Streets', frameKind: 'town' })).id;
  // At a tenth of the scale the towns crowd around the anchor, so the commit below moves them on
  // the globe too.
  await ask(1, 'frame:setChildAnchor', { frameId, anchorScale: 0.1, anchorRotationDeg: 0 });
  // Deleting comes second, because both rounds need the nested map.
  for (const end of ['terrain:takeBack', 'frame:delete'] as const) {
    await commit(hers);
    expect(onGlobe()).not.toEqual(before);
    await (end === 'frame:delete' ? ask(1, end, frameId) : ask(1, end, frameId, IDENTITY));
    expect(onGlobe(), end).toEqual(before);
  }

  // Another world has a Hill, too, and a castle that she took for her Keep.
  frameId = root;
  await commit({ 'burgs.csv': 'Burg,Longitude,Latitude\nHill,7,7\nCastle,9,9' });
  // The same file once more, now with Castle matched to a place that she already has. Taking it
  // back removes two places from the map, Hill and The Keep, and leaves The Keep in the story
  // without a position.
  await ask(1, 'terrain:commit', frameId, IDENTITY, [{ importName: 'Castle', bibleName: 'The Keep' }]);
  expect(await ask(1, 'terrain:takeBack', frameId, IDENTITY)).toMatchObject({ places: 2, kept: [] });
  expect(listPlacesInFrame(frameId).map(({ name }) => name)).toEqual(['Ur']);
  await commit(hers);
  expect(onGlobe()).toEqual(before);
});

test('a town keeps the name, kind and terrain that she gave it, and moves with the new version', async () => {
  await commit({ 'burgs.csv': `${burgs('Ur')}\nKish,3,4` });
  renamePlace('Ur', 'Ur of the Reeds');
  await ask(1, 'map:setPlaceKind', { id: 'import:place:ur', placeKind: 'landmark' });
  await ask(1, 'map:setPlaceTerrain', { id: 'import:place:kish', terrain: 'marsh' });
  // The file still says Ur. The town is recognised in spite of its new name, and moves from (1, 2)
  // to (3, 4), as she had not placed it herself. Kish is missing from the file and stays for its
  // terrain.
  await commit({ 'burgs.csv': 'Burg,Longitude,Latitude\nUr,3,4' });
  expect(listPlacesInFrame(frameId)).toMatchObject([
    { name: 'Kish', terrain: 'marsh' },
    { name: 'Ur of the Reeds', placeKind: 'landmark', frameX: 3, frameY: 4 },
  ]);
  // A file of landmarks doesn't replace the town that she has made one.
  const tower = { geometry: { type: 'Point', coordinates: [5, 6] }, properties: { name: 'Tower', type: 'towers' } };
  const { removes } = await commit({ 'markers.json': JSON.stringify({ features: [tower] }) });
  expect(removes.places).toEqual([]);
});

test('a town that moves with a new version, or is new in it, does so on the globe too once the map lies there', async () => {
  const towns = (...rows: string[]) => ({ 'burgs.csv': ['Burg,Longitude,Latitude', ...rows].join('\n') });
  const place = (name: string) => listPlacesInFrame(frameId).find((one) => one.name === name);
  await commit(towns('Ur,1,1', 'Kish,2,2', 'Eridu,3,3'));
  // Ur lies at (1, 1), so this makes latitude y + 10 and longitude x + 20. Kish, moved to (5, 4),
  // must therefore come to 14 and 25, and Nippur at (4, 4) to 14 and 24.
  setPlacePosition('import:place:ur', 11, 21);
  await ask(1, 'frame:applyGlobeRegistration', frameId);
  await commit(towns('Ur,1,1', 'Kish,5,4', 'Eridu,3,3', 'Nippur,4,4'));
  expect(['Ur', 'Kish', 'Eridu', 'Nippur'].map(place)).toMatchObject([
    { lat: 11, lon: 21 },
    { lat: 14, lon: 25, positionSource: 'registered' },
    { lat: 13, lon: 23 },
    { lat: 14, lon: 24, positionSource: 'registered' },
  ]);
  // The position that she gave Ur on the globe outweighs the new version, so Ur stays there, and a
  // warning tells of the difference.
  const { warnings } = await commit(towns('Ur,2,1'));
  expect([warnings, place('Ur')]).toMatchObject([[expect.stringContaining('"Ur" has moved')], { lat: 11, lon: 21 }]);
});

test('a town that is new in a map of degrees is on the globe like the others', async () => {
  await commit({ 'burgs.csv': `${burgs('Ur')}\nKish,3,4` });
  // Latitude is taken from y and longitude from x, so one unit of the map is one degree. Eridu at
  // (5, 6) must come out at latitude 6 and longitude 5.
  for (const { id, frameX, frameY } of listPlacesInFrame(frameId)) setPlacePosition(id, Number(frameY), Number(frameX));
  await ask(1, 'frame:applyGlobeRegistration', frameId);
  await commit({ 'burgs.csv': `${burgs('Ur')}\nEridu,5,6` });
  const eridu = listPlacesInFrame(frameId).find(({ name }) => name === 'Eridu');
  expect(eridu).toMatchObject({ lat: 6, lon: 5, positionSource: 'registered' });
});

test('a nested map moves with its town, also where another town takes the old spot', async () => {
  const towns = (...rows: string[]) => ({ 'burgs.csv': ['Burg,Longitude,Latitude', ...rows].join('\n') });
  await commit(towns('Ur,1,1', 'Kish,2,2', 'Harbour,3,3', 'Quay,3,3'));
  const nest = (name: string, at: number) =>
    ask(1, 'frame:createChild', { parentFrameId: frameId, name, frameKind: 'town', anchorTx: at, anchorTy: at });
  // The nested maps lie at 1, 2 and 3, on the spots of Ur, Kish and Quay. Harbour shares the last
  // spot, and there the name of the map tells whose it is.
  for (const [at, name] of ['Streets of Ur', 'Kish', 'Quay'].entries()) await nest(name, at + 1);
  // Ur moves to where Kish was. If the towns were handled one after the other by their spots
  // alone, the map of Ur could go from 1 to 2 and then on to 5 with Kish. Quay must not follow
  // Harbour either.
  await commit(towns('Ur,2,2', 'Kish,5,5', 'Harbour,6,6', 'Quay,3,3'));
  const spots = () => listChildFrames(frameId).map(({ name, anchorTx }) => `${name} ${anchorTx}`);
  expect(spots()).toEqual(['Kish 5', 'Quay 3', 'Streets of Ur 2']);
  await ask(1, 'frame:movePlace', { id: 'import:place:quay', frameX: 7, frameY: 7, frameId });
  expect(spots()).toEqual(['Kish 5', 'Quay 7', 'Streets of Ur 2']);
  // The town in which her map lies is no longer only the import's.
  expect((await commit(towns('Harbour,6,6'))).removes.places).toEqual([]);
});

test('a commit that fails among its places leaves the shapes as they were', async () => {
  await load({ 'rivers.json': RIVERS });
  await ask(1, 'terrain:commit', frameId, []);
  await load({ 'roads.json': RIVERS, 'burgs.csv': burgs('Nippur') });
  // Fails the commit when it puts the town on the map, to show that shapes and places are written
  // together or not at all. The trigger is not temporary and is not dropped, so a later test in
  // this story could place nothing; this one has to stay last.
  getRawDatabase().exec(
    "CREATE TRIGGER full BEFORE INSERT ON map_place_frames BEGIN SELECT raise(ABORT, 'No room.'); END",
  );
  await expect(ask(1, 'terrain:commit', frameId, [])).rejects.toThrow('No room.');
  expect([listTerrainFeatures(frameId).length, await ask(1, 'map:placeNames')]).toEqual([1, []]);
});
