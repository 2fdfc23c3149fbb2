/*
 * Connects the page's series requests to the queries and services that list, open, change, export
 * and delete a series. Creating and switching both finish opening the series before the change is
 * announced, so a failure announces nothing. Deletion is the delicate path: it refuses the active
 * series and stops the work on the database file before purging it.
 */
import {
  currentSeries,
  getActiveSeries,
  getSeries,
  listSeries,
  requireSeries,
  updateSeries,
} from '../db/queries/series/series';
import { endOfThreadsOn } from '../db/workerConnection';
import { exportBeforeDeletion } from '../services/exchange/exportBeforeDeletion';
import { afterExports } from '../services/exchange/exportQueue';
import { purgeSeries } from '../services/series/seriesPurge';
import { createAndOpenSeries, switchSeries } from '../services/series/seriesSwitch';
import { cancelTasksOn } from '../services/tasks/taskRegistry';
import { getHandlerContext, handle, pushSeriesSwitched } from './frame';

/**
 * Throws rather than returning a flag, so a deletion cannot run on past it.
 */
function requireClosed(id: string): void {
  if (getActiveSeries() === id) throw new Error('Cannot delete the active series. Switch to another series first.');
}

export function registerSeriesChannels(): void {
  handle('series:list', () => listSeries());
  handle('series:get', (id) => getSeries(id));
  handle('series:getActive', () => currentSeries());

  handle('series:create', async (input) => {
    const { userDataFolder, graphClient } = getHandlerContext();
    const series = await createAndOpenSeries(input, userDataFolder, graphClient);
    pushSeriesSwitched(series);
    return series;
  });

  handle('series:switch', async (id) => {
    const { window, graphClient } = getHandlerContext();
    const { series, notice } = await switchSeries(id, graphClient);
    pushSeriesSwitched(series);
    // Not awaited, so the reply with the new series does not wait for the author to close the
    // notice.
    if (notice) void window.ask({ ...notice, kind: 'warning', buttons: ['OK'] });
    return series;
  });

  // When the update yields null or undefined, the series is looked up by id instead.
  handle('series:update', (id, changes) => updateSeries(id, changes) ?? requireSeries(id));

  handle('series:delete', (id) =>
    afterExports(async () => {
      // Looked up inside the callback, so the record is the one that exists when the deletion gets
      // its turn, not when it was requested.
      const series = requireSeries(id);
      requireClosed(id);
      // Otherwise an AI goes on with a text that is gone, and is paid for it.
      await cancelTasksOn(series.dbPath);
      await endOfThreadsOn(series.dbPath);
      // Asked a second time because the two awaits above give other requests room to run, and one
      // of them may have made this series the active one.
      requireClosed(id);
      return purgeSeries(series, getHandlerContext().userDataFolder);
    }),
  );

  handle('series:export', async (id, destination) => {
    const series = requireSeries(id);
    const title = `Export "${series.name}" before deleting`;
    // A destination sent along skips the dialog. If the author picks no folder, the reply is `{
    // cancelled: true }` and no export starts.
    const folder = destination ?? (await getHandlerContext().window.chooseFolder({ title, mayCreate: true }));
    return folder ? exportBeforeDeletion(series, folder) : { cancelled: true };
  });
}
