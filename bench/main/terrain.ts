import { upsertFrame } from '../../src/main/db/queries/map/mapFrames';
import { commitTerrainImport, previewTerrainImport } from '../../src/main/services/map/terrain/terrainImport';
import { within } from '../kit/figures';
import { withLongWorld } from '../kit/longWorld';
import { showLongWork } from '../kit/timing';

const SETTLEMENTS = 5_000;
const ONE_ACT = 'an import is one act, on all its places or none';

function settlements(stem: string): { burgsCsv: string } {
  const rows = Array.from(
    { length: SETTLEMENTS },
    (_, at) => `${at},${stem} ${at},${at % 360},${at % 90},${at * 7},port`,
  );
  return { burgsCsv: ['Id,Burg,Longitude,Latitude,Population,Port', ...rows].join('\n') };
}

/** Importing a generated world's settlements into a long series. */
export const measure = (): Promise<void> =>
  withLongWorld(async () => {
    upsertFrame({ id: 'world', name: 'World', frameKind: 'region' });
    const [first, other] = [settlements('Burg'), settlements('Town')];
    await showLongWork('previewing 5,000 settlements', () => previewTerrainImport('world', [], [], undefined, first));
    await showLongWork(
      within(2000, 'importing them'),
      () => commitTerrainImport('world', [], [], undefined, first),
      ONE_ACT,
    );
    await showLongWork('… again', () => commitTerrainImport('world', [], [], undefined, first), ONE_ACT);
    await showLongWork(
      '… 5,000 others in their place',
      () => commitTerrainImport('world', [], [], undefined, other),
      ONE_ACT,
    );
  });
