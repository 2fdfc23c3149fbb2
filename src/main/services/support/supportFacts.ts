/*
 * Gathers what a support report tells about the machine, the settings and the disk use, and passes
 * it on with the known keys to buildSupportBundle. Control starts in buildBundleNow, which unlocks
 * the saved keys before anything else and then collects the three groups of facts one after
 * another. Questions that may fail go through ifAvailable, which turns a failure into a logged
 * warning and an undefined value.
 */
import { cpus, freemem, homedir, release, totalmem } from 'node:os';
import type { BrowserVersions } from '../../../../desktop';
import { AI_PROVIDERS } from '../../../shared/ai/constants';
import { sum } from '../../../shared/common/sums';
import { messageOf } from '../../../shared/common/unknownValues';
import type { SupportBundle } from '../../../shared/types/app/support';
import { currentSeries, listSeries } from '../../db/queries/series/series';
import {
  resolveFromEnv,
  resolveFromStore,
  resolveIngestProviderDetailed,
  resolveLocalRunDevice,
  resolveModelTiers,
  unlockSavedKeys,
} from '../ai/apiKey';
import { getAppearance } from '../app/appearance';
import { appIdentity } from '../app/appIdentity';
import { logsFolder } from '../app/installation';
import { createLogger } from '../app/logger';
import { measureSeriesFiles } from '../upkeep/seriesFiles';
import { listLogFiles } from './logFiles';
import { type AppFacts, buildSupportBundle, type StorageFacts, type SystemFacts } from './supportBundle';

const log = createLogger('Support');

const UNKNOWN = '(unknown)';

/** A report is made when something is wrong: it goes without what can't be learnt. */
async function ifAvailable<T>(what: string, learn: () => T | Promise<T>): Promise<T | undefined> {
  try {
    // The await matters: a promise returned without it would reject after the try block was left,
    // and the catch below would miss it.
    return await learn();
  } catch (failure) {
    log.warn(`The support report goes without ${what}: ${messageOf(failure)}`);
    return undefined;
  }
}

async function supportSystemFacts(askBrowser: () => Promise<BrowserVersions>): Promise<SystemFacts> {
  const { version: appVersion, ...identity } = appIdentity();
  const versions = await ifAvailable('the browser', askBrowser);
  const appearance = await ifAvailable('the appearance', getAppearance);
  // Node gives an empty list when it can't learn the processors; the report then shows a count of
  // 0 and an unknown model.
  const processors = cpus();
  return {
    platform: process.platform,
    release: release(),
    arch: process.arch,
    appVersion,
    ...identity,
    browserVersion: versions?.browser || UNKNOWN,
    engineVersion: versions?.engine || UNKNOWN,
    nodeVersion: process.versions.node,
    cpu: processors[0]?.model.trim() || UNKNOWN,
    cpuCount: processors.length,
    totalMemBytes: totalmem(),
    freeMemBytes: freemem(),
    locale: Intl.DateTimeFormat().resolvedOptions().locale,
    textScale: appearance?.textScale,
    theme: appearance?.theme,
  };
}

function supportAppFacts(): AppFacts {
  const { provider, overridden, reason } = resolveIngestProviderDetailed();
  // Tiers may share a model, and the Set lists it once: tiers that resolve to a, a and b give [a,
  // b].
  return {
    provider,
    providerOverridden: overridden,
    providerReason: reason,
    models: [...new Set(Object.values<string>({ ...resolveModelTiers(provider) }))],
    localRunDevice: resolveLocalRunDevice(),
    activeSeries: currentSeries()?.slug,
  };
}

/** File sizes alone: a whole census would read every page of every series. */
async function supportStorageFacts(): Promise<StorageFacts> {
  // One series that can't be measured rejects the whole, so the report goes without storage totals
  // instead of showing sums that are too low.
  const series = await Promise.all(listSeries().map(({ dbPath }) => measureSeriesFiles(dbPath)));
  const logs = listLogFiles(logsFolder());
  return {
    seriesCount: series.length,
    seriesBytes: sum(series.map(({ totalBytes }) => totalBytes)),
    logFileCount: logs.length,
    logBytes: sum(logs.map(({ bytes }) => bytes)),
  };
}

export async function buildBundleNow(
  askBrowser: () => Promise<BrowserVersions>,
  onlyFileName?: string,
): Promise<SupportBundle> {
  // The report leaves out any key that the logs may hold, so it has to know them.
  await unlockSavedKeys();
  // A provider can have a key in the store and another in the environment, and both are passed on.
  // A missing one becomes an empty list, which flat() removes.
  return buildSupportBundle({
    logsDir: logsFolder(),
    system: await supportSystemFacts(askBrowser),
    app: await ifAvailable('the settings', supportAppFacts),
    storage: await ifAvailable('the storage totals', supportStorageFacts),
    onlyFileName,
    homeFolder: homedir(),
    keys: AI_PROVIDERS.flatMap((provider) => [resolveFromStore(provider) ?? [], resolveFromEnv(provider) ?? []].flat()),
  });
}
