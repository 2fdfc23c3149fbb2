import { join } from 'node:path';
import { closeDatabase, initDatabase } from './db/database';
import { getActiveSeries, getSeries } from './db/queries/series';
import { closeRegistry, initRegistry } from './db/registry';
import { createLogger } from './services/logger';

const logger = createLogger('Main');

export function openRegistry(userDataFolder: string): void {
  const path = join(userDataFolder, 'taleweft-registry.db');
  initRegistry(path);
  logger.info('Registry initialized', path);
}

/**
 * Opens the series that was open last. When its file refuses, the author is told so and can open another one: a damaged
 * book must not lock her out of the others.
 */
export function openActiveSeries(): { problem: string } | null {
  const series = getSeries(getActiveSeries() ?? '');
  if (!series) return null;
  try {
    initDatabase(series.dbPath);
    logger.info(`Opened series DB: ${series.name} (${series.dbPath})`);
    return null;
  } catch (failure) {
    logger.error(`The series "${series.name}" did not open`, failure);
    const why = failure instanceof Error ? failure.message : String(failure);
    return { problem: `“${series.name}” could not be opened (${why}). Its file is as it was: ${series.dbPath}` };
  }
}

export function closeStores(): void {
  closeDatabase();
  closeRegistry();
}
