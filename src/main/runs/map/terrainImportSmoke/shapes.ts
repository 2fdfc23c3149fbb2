/*
 * Runs the terrain import against a planted frame and compares what comes back, and what is
 * stored, with values worked out by hand. The preview check covers the box, the place candidates
 * and the size warnings, and shows that nothing is written. The refusal check feeds control points
 * that cannot fix a transform, and the commit check imports the same world twice and then an empty
 * one. They share WORLD and burgsCsv, and they expect to start from a store with no places in it.
 */
import type { Point } from '../../../../shared/types/map/map';
import { listTerrainFeatures, setTerrainFeatures } from '../../../db/queries/map/mapFrames';
import { listPlaceNames } from '../../../db/queries/map/mapPlaces';
import { commitTerrainImport, previewTerrainImport } from '../../../services/map/terrain/terrainImport';
import { plantFrame, plantPlace } from '../movementFixtures';
import { ENLARGED, failureOf, lines, markers, pair, placeCalled, placesOn, type Same } from './fixtures';

const eastwards = (length: number): Point[] => Array.from({ length }, (_, x) => [x, 0]);
/**
 * ENLARGED takes x to 10x + 100 and y to 10y, so the river's end (4, 2) lands on (140, 20). The
 * third number, 99, must not reach the stored coordinates, which checkCommit compares in full.
 */
const WORLD = [
  lines('rivers', [
    [0, 0],
    [4, 2, 99],
  ]),
  markers('Mill', 'Ford'),
];
/**
 * Ford also appears as a marker in WORLD, so the two sources clash on purpose. Its position here,
 * (3, -1), lands on (130, -10).
 */
const burgsCsv = 'Burg,Longitude,Latitude,Port\nFord,3,-1,port';
const DUPLICATE = 'duplicate imported place name "Ford" — first occurrence wins';

export async function checkPreview(same: Same): Promise<void> {
  plantFrame('Vale', 'region');
  plantPlace('Mill');
  const preview = await previewTerrainImport('Vale', WORLD, ENLARGED, undefined, { burgsCsv });
  // The river gives x from 100 to 140 and the upper y of 20. The lower y of -10 comes from Ford
  // alone, so a box built only from shapes would fail here.
  same('the box holds shapes and places, registered', preview.bbox, { minX: 100, minY: -10, maxX: 140, maxY: 20 });
  same(
    'a settlement wins over its marker, and known names are told',
    [preview.placeCandidates, preview.warnings],
    [
      [
        { name: 'Ford', placeKind: 'settlement', matchesExisting: false },
        { name: 'Mill', placeKind: 'landmark', matchesExisting: true },
      ],
      [DUPLICATE],
    ],
  );
  same('a preview writes nothing', [listPlaceNames(), listTerrainFeatures('Vale')], [['Mill'], []]);

  const warningsOf = async (features: number, svgText = '') => {
    // The layer has two vertices per shape, so 5,000 shapes add 10,000 vertices.
    const layer = lines('roads', ...Array.from({ length: features }, () => eastwards(2)));
    const svgSources = svgText ? [{ sourceKey: 'map', text: svgText }] : [];
    return (await previewTerrainImport('Vale', [layer], [], undefined, { svgSources })).warnings;
  };
  // An array in a template string is joined with commas, giving "0,0,1,0,2,0", which is a valid
  // points list for a polyline.
  const coast = `<svg viewBox="0 0 1 1"><g id="coast"><polyline points="${eastwards(40_001)}"/></g></svg>`;
  same('five thousand shapes are not yet many', await warningsOf(5_000), []);
  same('one more is', await warningsOf(5_001), [
    'large import: 5001 terrain features (> 5000) — expect a heavy write + render load',
  ]);
  // The coast is shape number 5,001, so the warning about the shape count comes first and is cut
  // off. What remains is about vertices: 40,001 of 50,001 is 80 percent.
  const [dense = ''] = await warningsOf(5_000, coast).then((warnings) => warnings.slice(1));
  same('a dense import names its heaviest layer', /Heaviest layer is "(\w+)".*\((\d+)%\)/.exec(dense)?.slice(1), [
    'coast',
    '80',
  ]);
}

const COINCIDENT = 'control points are coincident — they cannot determine a similarity';
const DEGENERATE = 'control points are degenerate (coincident or collinear) — they cannot determine a transform';
/**
 * Two points are asked for a similarity and three for a fuller transform, hence the two reasons.
 * In the last case the added point lies on the line through the sources of ENLARGED.
 */
const UNUSABLE = [
  { what: 'two points at one spot', points: [pair([1, 1], [0, 0]), pair([1, 1], [5, 5])], why: COINCIDENT },
  { what: 'two points with one target', points: [pair([0, 0], [5, 5]), pair([1, 1], [5, 5])], why: COINCIDENT },
  { what: 'three points on a line', points: [...ENLARGED, pair([2, 0], [0, 9])], why: DEGENERATE },
];

export async function checkRefusals(same: Same): Promise<void> {
  plantFrame('Vale', 'region');
  for (const { what, points, why } of UNUSABLE) {
    const { bbox, residuals, warnings, featureCounts } = await previewTerrainImport('Vale', WORLD, points);
    // A preview reports the bad registration as a warning and leaves the box null, while the river
    // is still counted. The commit below fails with the bare reason, without the prefix.
    same(
      `${what}: the preview warns and still counts`,
      [bbox, residuals, warnings, featureCounts.river],
      [null, [], [`registration failed: ${why}`], 1],
    );
    same(`${what}: the commit fails`, await failureOf(() => commitTerrainImport('Vale', WORLD, points)), why);
  }
  same(
    'an unknown frame is refused',
    await failureOf(() => commitTerrainImport('Moor', WORLD, [])),
    'commitTerrainImport: no frame with id "Moor"',
  );
  same('nothing was written', [listPlaceNames(), listTerrainFeatures('Vale')], [[], []]);

  // This import does write, so it has to follow the check that nothing was written. Ten times
  // 1e308 is beyond the largest double and becomes Infinity, so only the other river is stored.
  const far = await commitTerrainImport(
    'Vale',
    [
      lines('rivers', eastwards(2), [
        [0, 0],
        [1e308, 0],
      ]),
    ],
    ENLARGED,
  );
  same('a shape that overflows is left out, with a warning', [far.featuresReplaced, far.warnings.length], [1, 1]);
}

export async function checkCommit(same: Same): Promise<void> {
  plantFrame('Vale', 'region');
  // A shape drawn by hand must outlive the imports below, including the empty one.
  setTerrainFeatures('Vale', [
    { id: 'drawn', featureKind: 'route', geometryType: 'LineString', coordinates: eastwards(2) },
  ]);
  const shapes = () =>
    listTerrainFeatures('Vale').map(({ id, source, coordinates }) => `${id} ${source} ${coordinates}`);
  const commit = () => commitTerrainImport('Vale', WORLD, ENLARGED, undefined, { burgsCsv });
  const summary = {
    featuresReplaced: 1,
    placesCreated: 2,
    placesLinked: 0,
    placesPreserved: 0,
    placesPruned: 0,
    warnings: [DUPLICATE],
  };
  // The second round expects the same summary and the same rows, so a repeated import replaces its
  // own shapes and places instead of adding to them or linking to them.
  for (const time of ['first', 'second']) {
    same(`the ${time} commit is summed up`, await commit(), summary);
    same('its shapes stand beside the drawn one', shapes(), [
      'drawn manual 0,0,1,0',
      'import:Vale:rivers:0 import 100,0,140,20',
    ]);
    same('its places stand on the frame', placesOn('Vale'), ['Ford 130,-10', 'Mill 110,10']);
  }
  const { id, description, positionSource, lat } = placeCalled('Ford') ?? {};
  same(
    'a new place is the import’s own',
    [id, description, positionSource, lat],
    ['import:place:ford', 'port', 'imported', null],
  );
  // With no layers the import still clears its earlier shapes and places, while the manual shape
  // stays because its source is not the import.
  await commitTerrainImport('Vale', [], []);
  same(
    'an empty version takes away only what was imported',
    [shapes(), listPlaceNames()],
    [['drawn manual 0,0,1,0'], []],
  );
}
