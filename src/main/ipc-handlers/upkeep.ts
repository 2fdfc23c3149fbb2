/*
 * Offers the page storage figures, maintenance of a series' files, pruning of history and tuning.
 * Requests that name a series resolve the id to a full record first, so an unknown id fails before
 * any file is touched. Pruning has a further condition: the series must be the one that is open.
 */
import type { SeriesRecord } from '../../shared/types/app/series';
import { currentDatabasePath } from '../db/database';
import { getSeries } from '../db/queries/series/series';
import { applyRetentionPolicy, describePolicies } from '../db/queries/upkeep/retentionPrune';
import { listObservations } from '../db/queries/upkeep/storageObservations';
import { removeStrayFiles } from '../services/upkeep/seriesFiles';
import { checkpointSeries, compactSeries, tidySearchIndex } from '../services/upkeep/seriesMaintenance';
import { censusWithSample, storagePaths } from '../services/upkeep/storageCensus';
import { applyTuning, computeTuning } from '../services/upkeep/tuningEstimator';
import { getHandlerContext, handle } from './frame';

/**
 * Turns a missing record into an error that names the id, which lets the handlers below pass the
 * result straight on.
 */
function seriesOrThrow(id: string): SeriesRecord {
  const series = getSeries(id);
  if (!series) throw new Error(`No such series: ${id}`);
  return series;
}

export function registerUpkeepChannels(): void {
  handle('storage:census', () => censusWithSample(storagePaths(getHandlerContext().userDataFolder)));
  handle('storage:policies', () => describePolicies());
  handle('storage:compact', (id) => compactSeries(seriesOrThrow(id)));
  handle('storage:checkpoint', (id) => checkpointSeries(seriesOrThrow(id)));
  handle('storage:reindex', (id) => tidySearchIndex(seriesOrThrow(id)));
  handle('storage:removeStrays', (id, paths) => removeStrayFiles(seriesOrThrow(id), paths));
  handle('storage:prune', (id, policy, dryRun) => {
    const { name, dbPath } = seriesOrThrow(id);
    // `applyRetentionPolicy` is given neither an id nor a path, so nothing in the call says which
    // series is meant. Comparing the paths keeps a request for one series from pruning another
    // that happens to be open. A dry run has to meet the same condition, since its figures would
    // otherwise describe the wrong series.
    if (dbPath !== currentDatabasePath()) {
      throw new Error(`Open "${name}" first — history is only tidied in the series you have open.`);
    }
    // `ranBy` is fixed here, marking the run as one a person asked for.
    return applyRetentionPolicy(policy, { dryRun, ranBy: 'human' });
  });
  handle('storage:observations', () => listObservations());
  handle('tuning:report', () => computeTuning());
  handle('tuning:apply', () => applyTuning());
}
