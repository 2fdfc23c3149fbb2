import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import {
  becomeOnlyApplication,
  closeUserDataFolder,
  type DesktopWindow,
  isPackaged,
  openSecretStore,
  userDataFolder,
} from '../../desktop';
import { applicationName } from './applicationName';
import { reportFailuresOf } from './handlerFailures';
import { finishSaves, pageRests, pushToPage } from './ipc-handlers/frame';
import { createWindow, getMainWindow } from './mainWindow';
import { closeStores, openLastSeries, openRegistry, seedMapData } from './openStores';
import { dispatchHeadlessRun, isHeadlessRunSelected } from './runs/dispatch';
import { unlockSavedKeys } from './services/ai/apiKey';
import { failureMessage } from './services/app/failureMessage';
import { setInstallation } from './services/app/installation';
import { createLogger } from './services/app/logger';
import { installSessionLog } from './services/app/sessionLog';
import { afterExports } from './services/exchange/exportQueue';
import { GraphClient } from './services/graph/GraphClient';
import { graphStateAfterRebuild, onRebuildEnded, tryRebuildGraph } from './services/series/GraphRebuilder';
import { rebuildAfterMissedWrites } from './services/series/rebuildAfterMissedWrites';
import { checkSearch } from './services/series/seriesSwitch';
import { setTaskWindow } from './services/tasks/taskRegistry';

const logger = createLogger('Main');

async function start(): Promise<void> {
  // The launcher sets it for this process, which has read it by now. No program that we open is to inherit it.
  delete process.env.MALLOC_ARENA_MAX;
  const name = applicationName();
  closeUserDataFolder(name);
  const folder = userDataFolder(name);
  installSessionLog(join(folder, 'logs'));
  process.on('uncaughtExceptionMonitor', (failure) => logger.error('The application stops', failure));
  logger.info('Taleweft starting...');
  setInstallation({ userDataFolder: folder, isPackaged, secrets: openSecretStore(name) });
  await dispatchHeadlessRun('A');
  await dispatchHeadlessRun('B');
  if (!isHeadlessRunSelected() && !(await becomeOnlyApplication(folder, bringWindowForward))) {
    return logger.info('Taleweft is already running; its window was brought forward.');
  }

  const registry = openRegistry(folder);
  const seeding = seedMapData();
  if (isHeadlessRunSelected()) {
    // The window needn't wait for it, but a run could end before it is done.
    await seeding;
    openLastSeries(folder);
    await checkSearch();
    // The window asks once a key is needed, and a run may need one at any step.
    await unlockSavedKeys();
    await dispatchHeadlessRun('C');
    await dispatchHeadlessRun('D');
    await dispatchHeadlessRun('E');
  }

  // What nobody waited for has failed: no reason to take the window away, with the typing in it.
  process.on('unhandledRejection', (failure) => logger.error('Background work failed', failure));
  // The browser takes longest, so it starts first.
  let loadPage = (): void => undefined;
  const window = createWindow(new Promise((ready) => (loadPage = ready)));
  const closed = new Promise<Error | null>((resolve) => window.onClosed(resolve));
  // Most of the program hangs on the handlers, and is read while the browser starts.
  const { registerIpcHandlers, takeUpBrokenOffWork } = await import('./ipc-handlers');
  const openingNotice = openLastSeries(folder);
  const graphClient = await openGraph();
  rebuildAfterMissedWrites(graphClient);
  if (process.env.KELMO_FIRST_RUN_WINDOW === '1') reportFailuresOf(window);
  // Filling it takes seconds in a long series, and only what asks the graph itself has to wait for that.
  // The browser asks for each file of the page, and the page for what it shows first. Both would wait behind the graph.
  const firstView = new Promise<void>((loaded) => window.onLoaded(loaded)).then(() =>
    pageRests(FIRST_VIEW_MS, LATEST_FILL_MS),
  );
  const filled = fillGraph(graphClient, firstView);
  registerIpcHandlers({ window, graphClient, userDataFolder: folder });
  void filled.then(takeUpBrokenOffWork);
  setTaskWindow(window);
  reportGraphState(window, graphClient);
  warnOnce(window, [
    ...(registry ? [{ title: 'The list of your stories was mended', message: registry.mended }] : []),
    ...(openingNotice ? [openingNotice] : []),
  ]);
  loadPage();
  await stop(graphClient, await closed);
}

/** A page that has asked for nothing during this time after it has loaded has its first view. */
const FIRST_VIEW_MS = 250;
/** Whoever waits for the graph doesn't wait longer than this for a page that goes on asking. */
const LATEST_FILL_MS = 2000;

/** False once the author has closed the window: whoever starts the application then wants a new one. */
function bringWindowForward(): boolean {
  const window = getMainWindow();
  window?.bringForward();
  return window?.isOpen() ?? true;
}

async function openGraph(): Promise<GraphClient> {
  const graphClient = new GraphClient();
  const goWithout = (failure: unknown): void => logger.error('The stories open without the knowledge graph', failure);
  try {
    await graphClient.open();
    // The page needn't wait for the tables: whatever is given to the graph runs after them.
    graphClient.initSchema().then(() => logger.info('Knowledge graph ready (in-process WASM, :memory:)'), goWithout);
  } catch (failure) {
    goWithout(failure);
  }
  return graphClient;
}

async function fillGraph(graphClient: GraphClient, notBefore: Promise<void>): Promise<void> {
  const counts = await tryRebuildGraph(graphClient, notBefore);
  if (counts)
    logger.info(`Knowledge graph rebuilt from SQLite (${counts.drafts} drafts, ${counts.characters} characters)`);
  await checkSearch();
}

function reportGraphState(window: DesktopWindow, graphClient: GraphClient): void {
  const report = (): void =>
    void graphStateAfterRebuild(graphClient).then((state) => pushToPage('neo4j:stateChanged', state));
  window.onLoaded(report);
  onRebuildEnded(report);
}

function warnOnce(window: DesktopWindow, warnings: { title: string; message: string; detail?: string }[]): void {
  async function warn(): Promise<void> {
    for (const warning of warnings) await window.ask({ ...warning, kind: 'warning', buttons: ['OK'] });
  }
  const forget = window.onLoaded(() => {
    forget();
    void warn();
  });
}

/** What the last saves and exports get, so that a stuck one doesn't keep the application from starting again. */
const LAST_SAVES_MS = 10_000;

async function stop(graphClient: GraphClient, failure: Error | null): Promise<void> {
  setTaskWindow(null);
  await Promise.race([finishSaves().then(() => afterExports(() => undefined)), wait(LAST_SAVES_MS)]);
  closeStores();
  void graphClient.close();
  if (failure) fail(failure);
  else process.exit(0);
}

function fail(failure: unknown): void {
  logger.error(failureMessage(failure));
  process.exit(1);
}

start().catch(fail);
