import { copyFileSync } from 'node:fs';
import { closeDatabase, initDatabase, inTransaction } from '../../src/main/db/database';
import { assignPlaceToFrame, setTerrainFeatures, upsertFrame } from '../../src/main/db/queries/map/mapFrames';
import { listPlaces } from '../../src/main/db/queries/map/mapPlaces';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { deriveTimeline } from '../../src/main/services/timeline/deriveTimeline';
import type { TerrainFeatureInput } from '../../src/shared/types/map/map';
import { show, showAmount, within } from '../kit/figures';
import { longWorld } from '../kit/longWorld';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnSeries } from '../kit/startOnSeries';
import { median } from '../kit/timing';
import { showElements, showFrames } from '../kit/windowFrames';

const SHAPES = 5_000;
const DRAGS = 5;

/** Fields of a dozen corners each, a hundred in a row. */
function shapeAt(at: number): TerrainFeatureInput {
  const ring = Array.from({ length: 13 }, (_, corner) => [
    (at % 100) * 10 + 5 * Math.cos((corner * Math.PI) / 6),
    Math.floor(at / 100) * 10 + 5 * Math.sin((corner * Math.PI) / 6),
  ]);
  return { featureKind: at % 3 === 0 ? 'forest' : 'landmass', geometryType: 'Polygon', coordinates: [ring] };
}

/** One map with every place of the long series. */
function prepare(dbPath: string): void {
  copyFileSync(longWorld(), dbPath);
  initDatabase(dbPath);
  deriveTimeline();
  inTransaction(() => {
    upsertFrame({ id: 'realm', name: 'Realm', frameKind: 'region', anchorScale: 0.01 });
    setTerrainFeatures(
      'realm',
      Array.from({ length: SHAPES }, (_, at) => shapeAt(at)),
    );
    for (const [at, { id }] of listPlaces().entries())
      assignPlaceToFrame(id, 'realm', (at % 75) * 13, Math.floor(at / 75) * 12);
  });
  closeDatabase();
}

/** Each answer is known by a field that only it has. */
const STEPS = {
  framePositionSource: 'a dragged place is stored',
  terrainFeatures: '  the frame is read again',
  extentDiagonal: within(1000, '  its audit is fresh'),
  seqRange: '  its movement is fresh',
};

/**
 * Notes how long after the drop each answer reaches the page, and whether the terrain is drawn again. The bridge is
 * frozen, so the answers are seen where the page parses them.
 */
const WATCH = `(() => {
  addEventListener('mouseup', ({ timeStamp }) => { window.drop = { at: timeStamp }; }, true);
  const parse = JSON.parse;
  JSON.parse = (...args) => {
    const parsed = parse(...args);
    const step = ${JSON.stringify(Object.keys(STEPS))}.find((field) => parsed?.[1]?.value?.[field] !== undefined);
    if (step && window.drop) drop[step] ??= performance.now() - drop.at;
    return parsed;
  };
  window.terrainChanges = 0;
  new MutationObserver(() => { terrainChanges += 1; }).observe(${has('.map-terrain')}, { childList: true, subtree: true });
})()`;

/** A local map of 3,000 places and 5,000 shapes in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const { page, ended } = await startOnSeries(userDataFolder, prepare);
    await page.getByText('connected', { exact: true }).waitFor();
    const { time, showMedians } = createStopwatch(page, 1000);
    const press = (name: RegExp) => () => page.getByRole('button', { name }).first().click();
    await time('opening the map', 'click', press(/^Frames/), has('.map-place'));
    await page.getByText('▶ Play').waitFor();
    await press(/^Edit$/)();
    await page.evaluate(WATCH);

    const drops: Record<string, number>[] = [];
    const { x = 0, y = 0, width = 0, height = 0 } = (await page.locator('[data-map=local]').boundingBox()) ?? {};
    for (let drag = 0; drag < DRAGS; drag += 1) {
      await page.waitForTimeout(1000);
      const from = await page.evaluate<[number, number]>(`[...document.querySelectorAll('.map-place .map-shape')]
        .map((shape) => shape.getBoundingClientRect()).map(({ x, y, width }) => [x + width / 2, y + width / 2])
        .find((point) => document.elementFromPoint(...point)?.closest('.map-place'))`);
      await page.mouse.move(...from);
      await page.mouse.down();
      await page.mouse.move(x + width / 2 + drag * 20, y + height / 2, { steps: 3 });
      await page.mouse.up();
      await page.waitForFunction(() => 'seqRange' in Reflect.get(window, 'drop'));
      drops.push(await page.evaluate('drop'));
    }
    const terrainChanges = await page.evaluate<number>('terrainChanges');

    await press(/^Edit$/)();
    await showElements(page);
    const scrubber = page.getByRole('slider', { name: 'Scrub story-time' });
    await scrubber.fill(String(Math.round(Number(await scrubber.getAttribute('max')) / 2)));
    await press(/^▶ Play$/)();
    await showFrames(page, 'a frame of playing', { turning: false });
    // Close up, most of the ways lead out of sight.
    await page.mouse.move(x + width / 2, y + height / 2);
    for (let turn = 0; turn < 12; turn += 1) await page.mouse.wheel(0, -200);
    await page.waitForTimeout(1000);
    await showFrames(page, '… close up', { turning: false });
    await page.close();
    await ended;
    showMedians();
    for (const [field, what] of Object.entries(STEPS))
      show(what, median(drops.map((drop) => drop[field] ?? Number.NaN)));
    showAmount(within(0, '  times the terrain was drawn again'), terrainChanges, '');
  });
