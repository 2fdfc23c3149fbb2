import { join } from 'node:path';
import { closeDatabase } from './db/database';
import { getActiveSeries, getSeries } from './db/queries/series/series';
import { closeRegistry, initRegistry } from './db/registry';
import { failureMessage } from './services/app/failureMessage';
import { createLogger } from './services/app/logger';
import { migrateExistingData } from './services/series/legacyMigration';
import { openSeries } from './services/series/seriesSwitch';

const logger = createLogger('Main');

export function openRegistry(userDataFolder: string): void {
  const path = join(userDataFolder, 'taleweft-registry.db');
  try {
    initRegistry(path);
  } catch (failure) {
    const why = failureMessage(failure);
    throw new Error(`The list of your stories could not be opened: ${path} (${why})`, { cause: failure });
  }
  logger.info('Registry initialized', path);
}

/**
 * Opens the series that was open last, which can be that of an early version. When its file refuses, the author is told
 * so and can open another one: a damaged book must not lock her out of the others.
 */
export function openLastSeries(userDataFolder: string): { problem: string } | null {
  try {
    migrateExistingData(userDataFolder);
    const series = getSeries(getActiveSeries() ?? '');
    if (!series) return null;
    openSeries(series);
    logger.info(`Opened series DB: ${series.name} (${series.dbPath})`);
    return null;
  } catch (failure) {
    logger.error('The last series did not open', failure);
    return { problem: failureMessage(failure) };
  }
}

export function closeStores(): void {
  closeDatabase();
  closeRegistry();
}
