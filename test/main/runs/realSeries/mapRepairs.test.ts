import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { assignPlaceToFrame, setFrameAnchor } from '../../../../src/main/db/queries/map/mapFrames';
import { savePlacePositions } from '../../../../src/main/db/queries/map/mapLayout';
import { setPlacePosition } from '../../../../src/main/db/queries/map/mapPlaces';
import { AUTHORS_SERIES, withOpenedSeries, writeJson } from '../../../../src/main/runs/kit/realSeries';
import { plantFrame, plantPlace, plantScene, at as setAt, who } from '../../../../src/main/runs/map/movementFixtures';
import { RULED } from '../../../../src/main/runs/map/repairs/mapTruthApply/rulings';
import {
  POND,
  STEAMER_ROOMS,
  STEAMER_SHIP,
  STEAMER_UNRULED,
} from '../../../../src/main/runs/map/repairs/rowRulingsApply/rulings';
import * as names from '../../../../src/main/runs/map/repairs/ruledNames';
import { createCountryBasemap } from '../../../../src/main/services/map/frames/basemaps/countryBasemap';
import { linkLocationRef } from '../../../../src/main/services/map/places/locationLinks';
import { rowsOf, type Scratch, testRuns } from './harness';

const { FRANCE, SEINE_CASTLE, DIEPPE_CASTLE, VESSEL, MAIN_CHARACTER } = names;

function plantOverlaid(places: string[]): void {
  for (const name of places) plantPlace(name, [10, 10]);
  savePlacePositions(places.map((placeId) => ({ placeId, lat: 20, lon: 20 })));
}

/** The three series as the rulings expect them, and the census that was kept from before. */
async function plantMapTruth(at: Scratch): Promise<void> {
  await withOpenedSeries(at.main, async () => {
    await createCountryBasemap('250');
    plantOverlaid([...RULED.moved, ...RULED.kept, RULED.cellars]);
    assignPlaceToFrame(SEINE_CASTLE, FRANCE, 2, 47);
    plantFrame(VESSEL, 'vessel');
    for (const [index, setting] of [SEINE_CASTLE, DIEPPE_CASTLE, ...RULED.paths].entries()) {
      plantScene(1001 + index, [who(MAIN_CHARACTER), setAt(setting)]);
    }
    plantScene(1010, [setAt(RULED.dock)], { title: names.GANGWAY_SCENE });
    linkLocationRef(RULED.paths[0] ?? '', SEINE_CASTLE);
  });
  await withOpenedSeries(at.second, () => plantOverlaid(RULED.keptInSecond));
  await withOpenedSeries(at.third, () => plantOverlaid([RULED.adoptedInThird]));
  const folder = join(at.cwd, '.charter-run', 'census-67-pre-68-03');
  mkdirSync(folder, { recursive: true });
  const leg = { who: MAIN_CHARACTER, fromScene: 122, toScene: 123, legKey: `character:${MAIN_CHARACTER}|s1001|s1002` };
  writeJson(join(folder, 'rows.json'), { rows: [{ series: AUTHORS_SERIES.main, map: 'globe', ...leg }] });
}

const plantRowRulings = (at: Scratch) =>
  withOpenedSeries(at.main, async () => {
    await createCountryBasemap('250');
    for (const room of STEAMER_ROOMS) plantPlace(room, [40, -40]);
    plantPlace(STEAMER_UNRULED);
    for (const name of [SEINE_CASTLE, POND, STEAMER_SHIP]) {
      plantPlace(name, [47, 2], 'settlement', 'registered');
      assignPlaceToFrame(name, FRANCE, 3, 46);
    }
    setFrameAnchor(FRANCE, 1, 1, 2, 0, 1, 1);
  });

const positionOf = async (dbPath: string, name: string) =>
  (await rowsOf(dbPath, `SELECT lat, lon FROM map_places WHERE name = '${name}'`))[0];

const mapTruth = (more = {}) => ({ variables: () => ({ KELMO_MAP_TRUTH: '1', ...more }) });
const applyMapTruth = (more = {}) => mapTruth({ KELMO_MAP_TRUTH_APPLY: '1', ...more });
const CELLARS = { KELMO_MAP_TRUTH_STEP: 'cellars' };
const rowRulings = { variables: () => ({ KELMO_ROW_RULINGS: '1' }) };
const applyRowRulings = { variables: () => ({ KELMO_ROW_RULINGS: '1', KELMO_ROW_RULINGS_APPLY: '1' }) };

testRuns([
  {
    name: 'the census accounts for every leg and finding, and misses a series that is not there',
    variables: () => ({ KELMO_JUMP_PACE_CENSUS: '1' }),
    says: [/✓ choreography-demo \/ globe: moving [1-9].* findings ([1-9]), joined \1/, /UNCHANGED .*plotkiln\.db/],
    check: (at) =>
      expect(readFileSync(join(at.cwd, '.charter-run', 'census-67', 'rows.md'), 'utf8')).toMatch(
        /^\| \d \| moving \|.*\| impossible-travel \|$/m,
      ),
    next: [
      {
        variables: () => ({ KELMO_JUMP_PACE_CENSUS: '1', KELMO_JUMP_PACE_SERIES: 'gone; ;choreography-demo' }),
        code: 1,
        says: ['✗ gone: no corpus', '✓ choreography-demo', 'LAW BROKEN'],
      },
      {
        variables: (at) => ({ KELMO_JUMP_PACE_CENSUS: '1', KELMO_JUMP_PACE_OUT: join(at.userData, 'series') }),
        code: 1,
        says: 'would take its place',
      },
    ],
  },
  {
    name: 'the map truth is applied once, and a second start keeps the first backup',
    prepare: plantMapTruth,
    ...applyMapTruth(),
    code: 1,
    says: 'no approved ledger',
    next: [
      {
        ...mapTruth(),
        says: ['14 rows, 4 ref actions', 'withdrew "a narrow', /REAL leg .* · 58 km/, 'MAP_TRUTH_DRY_OK'],
      },
      {
        ...applyMapTruth(),
        writes: true,
        says: 'MAP_TRUTH_APPLY_OK',
        async check(at) {
          expect(await positionOf(at.main, SEINE_CASTLE)).toEqual(names.ON_THE_SEINE);
          expect(await positionOf(at.third, RULED.adoptedInThird)).toEqual({ lat: 20, lon: 20 });
        },
      },
      {
        ...applyMapTruth(),
        code: 1,
        says: 'NOTHING WRITTEN.',
        async check(at) {
          const backups = join(at.cwd, '.charter-run', '68-04', 'backup');
          const [first = ''] = readdirSync(backups).sort();
          const backup = join(backups, first, AUTHORS_SERIES.main, 'taleweft.db');
          expect(await positionOf(backup, SEINE_CASTLE)).toEqual({ lat: 10, lon: 10 });
        },
      },
    ],
  },
  {
    name: 'a place that the author moved after the dry run stops the apply',
    async prepare(at) {
      await withOpenedSeries(at.main, () => plantPlace(RULED.cellars, [10, 10]));
    },
    ...mapTruth(CELLARS),
    says: 'MAP_TRUTH_DRY_OK',
    next: [
      {
        prepare: (at) => withOpenedSeries(at.main, () => setPlacePosition(RULED.cellars, 11, 12)),
        ...applyMapTruth(CELLARS),
        code: 1,
        says: ['NOTHING WRITTEN.', 'position 10, 10 → 11, 12'],
      },
    ],
  },
  {
    name: 'the row rulings are applied once',
    prepare: plantRowRulings,
    ...rowRulings,
    says: ['before 3 · after 0', 'ROW_RULINGS_DRY_OK'],
    next: [
      {
        ...applyRowRulings,
        writes: true,
        says: [`✓ Gangway: aboard ${VESSEL}`, 'ROW_RULINGS_APPLY_OK'],
        check: async (at) => expect(await positionOf(at.main, POND)).toEqual({ lat: 48.849, lon: 2.253 }),
      },
      { ...applyRowRulings, code: 1, says: 'NOTHING WRITTEN.' },
    ],
  },
  {
    name: 'one refused write takes the whole ledger back',
    async prepare(at) {
      await plantRowRulings(at);
      await withOpenedSeries(at.main, () => assignPlaceToFrame('Gangway', FRANCE, 3, 46));
    },
    ...rowRulings,
    code: 1,
    says: ['✗ REFUSED Gangway', 'ROW_RULINGS_DRY FAIL'],
    next: [
      {
        ...applyRowRulings,
        code: 1,
        writes: true,
        says: ['rolled back', 'ROW_RULINGS_APPLY FAIL'],
        restores: ['map_places', 'map_frames'],
      },
    ],
  },
]);
