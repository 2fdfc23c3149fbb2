import type { DesktopWindow, Notification } from '../../../../desktop';
import { coerceNotifyOnFinish } from '../../../shared/app/appearance';
import { elapsedMs, notificationText } from '../../../shared/tasks/taskNarration';
import type { TaskRecord } from '../../../shared/types/app/task';
import { storedSetting } from '../../db/queries/app/settings';
import { failureMessage } from '../app/failureMessage';
import { getInstallation } from '../app/installation';
import { createLogger } from '../app/logger';

/** Tells the author outside the window how long work is doing, and once when it is done. */

const logger = createLogger('ReadySignal');

const NOTIFY_AFTER_MS = 60_000;
const NOTIFY_THRESHOLD_ENV = 'KELMO_NOTIFY_AFTER_MS';
/** The page where the author reviews what a reading found. */
export const READY_ROUTE = '/ingestion';

const notifyOnFinishMetaKey = (): string => 'notify_on_finish';
export const { resolve: resolveNotifyOnFinish, set: setNotifyOnFinish } = storedSetting(
  notifyOnFinishMetaKey(),
  coerceNotifyOnFinish,
);

export interface SignalSurface {
  isSupported(): boolean;
  notify(notification: Notification): void;
  /** −1 removes the progress, 2 is busy without a fraction, 0 to 1 a fraction. */
  setProgress(value: number): void;
  /** Brings the window forward on one of its pages. */
  focusAndRoute(route: string): void;
}

const realSurface = (window: DesktopWindow): SignalSurface => ({
  isSupported: () => window.notifications.isSupported(),
  notify: (notification) => window.notifications.show(notification),
  setProgress: (value) => window.setProgress(value),
  focusAndRoute(route) {
    if (!window.isOpen()) return;
    window.bringForward();
    window.send('ready:navigate', route);
  },
});

let windowSurface: SignalSurface | null = null;
let surfaceOfTest: SignalSurface | null = null;
const getSurface = (): SignalSurface | null => surfaceOfTest ?? windowSurface;

/** Without a window, as in a headless run, tasks end in silence. */
export function setSignalWindow(window: DesktopWindow | null): void {
  windowSurface = window && realSurface(window);
}

/** The tasks for which it is decided whether the author is told: once for each. */
const notified = new Set<string>();

export const shouldNotify = (task: TaskRecord, nowMs: number, thresholdMs = NOTIFY_AFTER_MS): boolean =>
  task.state !== 'running' && elapsedMs(task, nowMs) >= thresholdMs;

export function progressValueFor(tasks: TaskRecord[]): number {
  const running = tasks.filter((task) => task.state === 'running');
  if (running.length === 0) return -1;
  const fractions = running.flatMap(({ progress }) =>
    progress && progress.total > 0 ? [Math.min(1, Math.max(0, progress.done / progress.total))] : [],
  );
  return fractions.length === 0 ? 2 : Math.max(...fractions);
}

let thresholdReported = false;

function reportThresholdOnce(level: 'info' | 'warn', message: string): void {
  if (!thresholdReported) logger[level](NOTIFY_THRESHOLD_ENV + message);
  thresholdReported = true;
}

/** How long a task has to run before its end is announced; a developer can shorten it. */
export function resolveNotifyAfterMs(): number {
  const setting = process.env[NOTIFY_THRESHOLD_ENV];
  if (!setting) return NOTIFY_AFTER_MS;
  if (getInstallation().isPackaged) {
    reportThresholdOnce('info', ` ignored: a packaged build keeps the ${NOTIFY_AFTER_MS}ms rule`);
    return NOTIFY_AFTER_MS;
  }
  const threshold = Number(setting);
  if (!Number.isFinite(threshold) || threshold < 0) {
    reportThresholdOnce('warn', `="${setting}" is not a number — keeping the ${NOTIFY_AFTER_MS}ms rule`);
    return NOTIFY_AFTER_MS;
  }
  reportThresholdOnce('info', `=${threshold} — development override active (default is ${NOTIFY_AFTER_MS}ms)`);
  return threshold;
}

/** Hears of every change of a task, with all tasks as they stand. */
export function onTaskSnapshot(task: TaskRecord, tasks: TaskRecord[], nowMs = Date.now()): void {
  try {
    const surface = getSurface();
    if (!surface) return;
    showProgress(surface, tasks);
    if (notified.has(task.id) || !shouldNotify(task, nowMs, resolveNotifyAfterMs())) return;
    notified.add(task.id);
    if (!resolveNotifyOnFinish() || !surface.isSupported()) return;
    surface.notify({ ...notificationText(task, nowMs), onClick: () => getSurface()?.focusAndRoute(READY_ROUTE) });
  } catch (failure) {
    logger.info(`ready signal suppressed: ${failureMessage(failure)}`);
  }
}

function showProgress(surface: SignalSurface, tasks: TaskRecord[]): void {
  try {
    surface.setProgress(progressValueFor(tasks));
  } catch {
    // Not every desktop can show it, and the notification matters more.
  }
}

/** Null brings the window back. */
export function __setSignalSurfaceForTest(surface: SignalSurface | null): void {
  surfaceOfTest = surface;
  notified.clear();
}
