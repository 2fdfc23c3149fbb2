/*
 * Passes the page's requests about identity, appearance, notifications, first run and background
 * tasks to their services, adding little beyond the shape of a reply.
 */
import { getAppearance, setAppearance } from '../services/app/appearance';
import { appIdentity } from '../services/app/appIdentity';
import { readFirstRunStatus } from '../services/series/firstRunStatus';
import { resolveNotifyOnFinish, setNotifyOnFinish } from '../services/tasks/readySignal';
import { cancelTask, getTask, listTasks, readTaskLog } from '../services/tasks/taskRegistry';
import { handle } from './frame';

export function registerSettingsChannels(): void {
  handle('app:identity', () => appIdentity());

  handle('appearance:get', () => getAppearance());
  // Accepts a bare number as shorthand for the text scale: 1.25 becomes `{ textScale: 1.25 }`,
  // while an object goes through unchanged.
  handle('appearance:set', (changes) => setAppearance(typeof changes === 'number' ? { textScale: changes } : changes));
  handle('notify:get', () => ({ notifyOnFinish: resolveNotifyOnFinish() }));
  // Replies with what the setter returns, in the same shape as `notify:get`, so the page can treat
  // both replies alike.
  handle('notify:set', (notifyOnFinish) => ({ notifyOnFinish: setNotifyOnFinish(notifyOnFinish) }));
  handle('firstRun:status', () => readFirstRunStatus());

  handle('task:list', () => listTasks());
  handle('task:cancel', (id) => {
    cancelTask(id);
    // Read after the cancel call, so the page gets the task's record as it stands then.
    return getTask(id);
  });
  handle('task:readLog', (id) => readTaskLog(id));
}
