/*
 * Serves the page's health checks, release news, log files and support reports. Desktop abilities
 * such as opening a folder or an address are handed to the services as functions, so this is where
 * the two sides meet. The health check and release modules are imported when a request first needs
 * them.
 */
import { knownFolder, openAddress, openFolder, showInFolder } from '../../../desktop';
import { isSafeLink } from '../../shared/support/releaseList';
import { logsFolder } from '../services/app/installation';
import { listLogFiles, readLogFile } from '../services/support/logFiles';
import { buildBundleNow } from '../services/support/supportFacts';
import { mailSupport, openLogsFolder, saveSupportReport } from '../services/support/supportReport';
import { getHandlerContext, handle } from './frame';

// Loaded at first use: the health check brings the providers' clients along.
const healthCheck = () => import('../services/support/healthCheck');
/**
 * Calling this again is cheap: the runtime keeps a module once it has loaded, so later requests
 * get the same instance.
 */
const releaseList = () => import('../services/support/releaseList');

export function registerSupportChannels(): void {
  handle('doctor:run', async () => (await healthCheck()).runHealthChecks());
  handle('ollama:status', async () => (await healthCheck()).runHealthCheck('ollama'));

  handle('release:check', async () => (await releaseList()).checkForNewerRelease());
  handle('release:open', (url) => {
    // The check stands before the address is opened, so a refused link never reaches the system
    // and the page gets this sentence as the failure.
    if (!isSafeLink(url)) throw new Error('Only an https link from the list of releases can be opened.');
    // As it was read when it was judged: the system might read the bare text in another way.
    return openAddress(new URL(url).href);
  });

  handle('logs:list', () => listLogFiles(logsFolder()));
  handle('logs:read', (fileName) => readLogFile(logsFolder(), fileName));
  handle('logs:openFolder', () => openLogsFolder(openFolder));

  // The browser versions are passed as a function, so the window is looked up when the bundle asks
  // for them rather than when the channels are registered.
  handle('support:preview', (onlyFileName) =>
    buildBundleNow(() => getHandlerContext().window.browserVersions(), onlyFileName),
  );
  // The Downloads folder is looked up for each save, and the service is given the function that
  // shows a file in its folder.
  handle('support:save', (text, suggestedFileName) =>
    saveSupportReport(text, suggestedFileName, { folder: knownFolder('Downloads'), showInFolder }),
  );
  handle('support:mail', (summary, subjectSuffix) => mailSupport(summary, subjectSuffix, openAddress));
}
