import { messageOf } from '../shared/common/unknownValues';
import { closeDatabase } from './db/database';
import { getActiveSeries, getSeries } from './db/queries/series/series';
import { closeRegistry, initRegistry, isDamagedFile, registryPathIn } from './db/registry';
import { assertReadable } from './files/assertReadable';
import { setDatabaseAside } from './files/databaseFiles';
import { failureMessage, isDiskFull } from './services/app/failureMessage';
import { createLogger } from './services/app/logger';
import { seedBasemapCredits, seedBundledGazetteer } from './services/map/gazetteer/gazetteerSeed';
import { migrateExistingData } from './services/series/legacyMigration';
import { followMovedFolders, registerUnlistedFolders } from './services/series/seriesFolders';
import { type OpeningNotice, openSeries } from './services/series/seriesSwitch';

const logger = createLogger('Main');

/** No story opens without some room beside its file. The launcher shows this where there is no window yet. */
const DISK_FULL_AT_START =
  'The disk is full, so your stories can’t be opened. What you saved is safe: make some room, then start Taleweft again.';

/** Answers where a damaged registry was set aside, when a new one had to take its place. */
function initOrReplaceRegistry(path: string): string | null {
  try {
    initRegistry(path);
    return null;
  } catch (failure) {
    if (!isDamagedFile(failure)) throw failure;
    assertReadable(path);
    logger.error('The registry is damaged', failure);
    const keptPath = setDatabaseAside(path);
    initRegistry(path);
    return keptPath;
  }
}

/** Opens the registry and brings it in step with the series' folders. Answers what the author should hear of that. */
export function openRegistry(userDataFolder: string): { mended: string } | null {
  const path = registryPathIn(userDataFolder);
  try {
    const keptPath = initOrReplaceRegistry(path);
    logger.info('Registry initialized', path);
    followMovedFolders(userDataFolder);
    const names = registerUnlistedFolders(userDataFolder).map(({ name }) => `“${name}”`);
    const sentences = [
      keptPath && `The list was damaged and is kept as ${keptPath}. Your settings and keys have to be entered again.`,
      names.length > 0 && `Found in your data folder and listed again: ${names.join(', ')}.`,
    ].filter(Boolean);
    if (sentences.length === 0) return null;
    logger.warn(sentences.join(' '));
    return { mended: sentences.join(' ') };
  } catch (failure) {
    // The sentences for the author speak of a story's file, and this is none.
    const why = isDiskFull(failure)
      ? DISK_FULL_AT_START
      : `The list of your stories could not be opened: ${path} (${messageOf(failure)})`;
    throw new Error(why, { cause: failure });
  }
}

/** A story can be written without it, so a failure is only logged. */
export async function seedMapData(): Promise<void> {
  try {
    seedBasemapCredits();
    const { outcome, entries, sourceId } = await seedBundledGazetteer();
    logger.info(`Gazetteer ${outcome}: ${entries} entries (${sourceId})`);
  } catch (failure) {
    logger.error('Gazetteer seed failed; continuing without it', failure);
  }
}

/**
 * Opens the series that was open last, which can be that of an early version. When its file refuses, the author is told
 * so and can open another one: a damaged book must not lock her out of the others.
 */
export function openLastSeries(userDataFolder: string): OpeningNotice | null {
  try {
    migrateExistingData(userDataFolder);
    const series = getSeries(getActiveSeries() ?? '');
    if (!series) return null;
    const notice = openSeries(series);
    logger.info(`Opened series DB: ${series.name} (${series.dbPath})`);
    return notice;
  } catch (failure) {
    logger.error('The last series did not open', failure);
    return {
      title: 'Your last story did not open',
      message: failureMessage(failure),
      detail: 'You can go on with another story.',
    };
  }
}

export function closeStores(): void {
  closeDatabase();
  closeRegistry();
}
