import type { TaskRecord } from '../app/task';
import { channel } from './channel';

export const TASK_CHANNELS = {
  'task:list': channel<() => TaskRecord[]>()(),
  /** Asks the task to stop; it is cancelled once it has. */
  'task:cancel': channel<(id: string) => TaskRecord | null>()(),
  'task:readLog': channel<(id: string) => string | null>()(),
};
