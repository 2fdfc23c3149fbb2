import { copyFileSync } from 'node:fs';
import type { SeriesRecord } from '../../src/shared/types/app/series';
import { type Application, type StartOptions, startApplication } from '../../test/window/kit';
import { longSeries } from './longSeries';

/** The application, open on a new series that `prepare` has filled. */
export async function startOnSeries(
  userDataFolder: string,
  prepare: (dbPath: string) => unknown,
  environment?: StartOptions['environment'],
): Promise<Application> {
  const first = await startApplication({ userDataFolder });
  const { dbPath } = await first.page.evaluate<SeriesRecord>("taleweft.series.create({ name: 'Long' })");
  await first.page.close();
  await first.ended;
  await prepare(dbPath);
  return startApplication({ userDataFolder, environment });
}

/** The same on a copy of the long series. */
export const startOnLongSeries = (userDataFolder: string, prepare: (dbPath: string) => void): Promise<Application> =>
  startOnSeries(userDataFolder, (dbPath) => {
    copyFileSync(longSeries(), dbPath);
    prepare(dbPath);
  });
