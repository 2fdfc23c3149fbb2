import { getAppearance, setAppearance } from '../services/appearance';
import { appIdentity } from '../services/appIdentity';
import { readFirstRunStatus } from '../services/firstRunStatus';
import { resolveNotifyOnFinish, setNotifyOnFinish } from '../services/readySignal';
import { cancelTask, getTask, listTasks, readTaskLog } from '../services/taskRegistry';
import { handle } from './frame';

export function registerSettingsChannels(): void {
  handle('app:identity', () => appIdentity());

  handle('appearance:get', () => getAppearance());
  handle('appearance:set', (changes) => setAppearance(typeof changes === 'number' ? { textScale: changes } : changes));
  handle('notify:get', () => ({ notifyOnFinish: resolveNotifyOnFinish() }));
  handle('notify:set', (notifyOnFinish) => ({ notifyOnFinish: setNotifyOnFinish(notifyOnFinish) }));
  handle('firstRun:status', () => readFirstRunStatus());

  handle('task:list', () => listTasks());
  handle('task:cancel', (id) => {
    cancelTask(id);
    return getTask(id);
  });
  handle('task:readLog', (id) => readTaskLog(id));
}
