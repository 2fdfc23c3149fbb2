import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, getRawDatabase, initDatabase } from '../../src/main/db/database';
import { createSeries } from '../../src/main/db/queries/series/series';
import { applyRetentionPolicy } from '../../src/main/db/queries/upkeep/retentionPrune';
import { withTemporaryRegistry } from '../../src/main/runs/kit/series';
import { compactSeries, tidySearchIndex } from '../../src/main/services/upkeep/seriesMaintenance';
import { censusWithSample, storagePaths } from '../../src/main/services/upkeep/storageCensus';
import { show, showHold } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { longestHoldMs, medianMs } from '../kit/timing';

async function showWithHold(what: string, job: () => unknown, bareSql?: string): Promise<void> {
  let ours = 0;
  const hold = await longestHoldMs(async () => {
    ours = await medianMs(1, job);
  });
  show(what, ours, bareSql ? await medianMs(1, () => getRawDatabase().exec(bareSql)) : undefined);
  showHold(hold);
}

/** Measuring, compacting and thinning a long series while it is open. */
export const measure = (): Promise<void> =>
  withTemporaryRegistry(async (folder) => {
    const series = createSeries('long', { name: 'Long' }, 'long', join(folder, 'taleweft.db'), folder);
    copyFileSync(longSeries(), series.dbPath);
    initDatabase(series.dbPath);
    const checkpoint = 'PRAGMA wal_checkpoint(TRUNCATE)';
    await showWithHold(
      'census',
      () => censusWithSample(storagePaths(folder)),
      'SELECT * FROM dbstat WHERE aggregate = TRUE',
    );
    await showWithHold('compacting', () => compactSeries(series), `VACUUM; ${checkpoint}`);
    await showWithHold(
      'tidying the search index',
      () => tidySearchIndex(series),
      `INSERT INTO search_index (search_index) VALUES ('optimize'), ('rebuild'); ${checkpoint}`,
    );
    await showWithHold('counting a prune', () => applyRetentionPolicy('thin-observations', { ranBy: 'bench' }));
    closeDatabase();
  });
