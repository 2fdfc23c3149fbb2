import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { becomeOnlyApplication, type DesktopWindow, isPackaged, openSecretStore, userDataFolder } from '../../desktop';
import { applicationName } from './applicationName';
import { reportFailuresOf } from './handlerFailures';
import { registerIpcHandlers } from './ipc-handlers';
import { finishSaves, pushToPage } from './ipc-handlers/frame';
import { createWindow, getMainWindow } from './mainWindow';
import { closeStores, openLastSeries, openRegistry } from './openStores';
import { dispatchHeadlessRun, isHeadlessRunSelected } from './runs/dispatch';
import { failureMessage } from './services/app/failureMessage';
import { setInstallation } from './services/app/installation';
import { createLogger } from './services/app/logger';
import { installSessionLog } from './services/app/sessionLog';
import { GraphClient } from './services/graph/GraphClient';
import { rebuildGraphReplacingAll } from './services/series/GraphRebuilder';
import { setTaskWindow } from './services/tasks/taskRegistry';

const logger = createLogger('Main');

async function start(): Promise<void> {
  const name = applicationName();
  const folder = userDataFolder(name);
  installSessionLog(join(folder, 'logs'));
  process.on('uncaughtExceptionMonitor', (failure) => logger.error('The application stops', failure));
  logger.info('Taleweft starting...');
  setInstallation({ userDataFolder: folder, isPackaged, secrets: await openSecretStore(name) });
  await dispatchHeadlessRun('A');
  await dispatchHeadlessRun('B');
  if (!isHeadlessRunSelected() && !(await becomeOnlyApplication(folder, bringWindowForward))) {
    return logger.info('Taleweft is already running; its window was brought forward.');
  }

  openRegistry(folder);
  const unopened = openLastSeries(folder);
  await dispatchHeadlessRun('C');
  await dispatchHeadlessRun('D');
  await dispatchHeadlessRun('E');

  // What nobody waited for has failed: no reason to take the window away, with the typing in it.
  process.on('unhandledRejection', (failure) => logger.error('Background work failed', failure));
  const graphClient = await openGraph();
  const window = createWindow();
  if (process.env.KELMO_FIRST_RUN_WINDOW === '1') reportFailuresOf(window);
  // Filling it takes seconds in a long series, and only what asks the graph itself has to wait for that.
  const graphIsFilled = fillGraph(graphClient);
  registerIpcHandlers({ window, graphClient, graphIsFilled, userDataFolder: folder });
  setTaskWindow(window);
  window.onLoaded(() => void graphIsFilled.then(() => pushToPage('neo4j:stateChanged', 'connected')));
  if (unopened) warnOnce(window, unopened.problem);
  window.onClosed((failure) => void stop(graphClient, failure));
}

/** False once the author has closed the window: whoever starts the application then wants a new one. */
function bringWindowForward(): boolean {
  const window = getMainWindow();
  window?.bringForward();
  return window?.isOpen() ?? true;
}

async function openGraph(): Promise<GraphClient> {
  const graphClient = new GraphClient();
  await graphClient.open();
  await graphClient.initSchema();
  logger.info('Knowledge graph ready (in-process WASM, :memory:)');
  return graphClient;
}

async function fillGraph(graphClient: GraphClient): Promise<void> {
  const { drafts, characters } = await rebuildGraphReplacingAll(graphClient);
  logger.info(`Knowledge graph rebuilt from SQLite (${drafts} drafts, ${characters} characters)`);
}

function warnOnce(window: DesktopWindow, problem: string): void {
  const forget = window.onLoaded(() => {
    forget();
    void window.ask({
      kind: 'warning',
      title: 'Your last story did not open',
      message: problem,
      detail: 'You can go on with another story.',
      buttons: ['OK'],
    });
  });
}

/** What the last saves get, so that a stuck one doesn't keep the application from starting again. */
const LAST_SAVES_MS = 10_000;

async function stop(graphClient: GraphClient, failure: Error | null): Promise<void> {
  setTaskWindow(null);
  await Promise.race([finishSaves(), wait(LAST_SAVES_MS)]);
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
