import { randomUUID } from 'node:crypto';
import type { DesktopWindow } from '../../../../desktop';
import type { TaskStage } from '../../../shared/tasks/taskNarration';
import type { Quantity, TaskProgress, TaskRecord } from '../../../shared/types/app/task';
import { currentDatabasePath } from '../../db/database';
import { createLogger } from '../app/logger';
import { onTaskSnapshot, setSignalWindow } from './readySignal';
import { actionLine, appendLog, cancelLine, intentLine, openRunLog, readRunLog, resultLine } from './runLog';

const logger = createLogger('TaskRegistry');

/** Tasks stay listed until the process ends; their logs outlive it. */
const tasks = new Map<string, { record: TaskRecord; cancel: AbortController }>();
const subscribers = new Set<(task: TaskRecord) => void>();
let taskWindow: DesktopWindow | null = null;

export type TaskReport = (
  stage: TaskStage,
  detail?: string,
  patch?: { batchId?: string; progress?: TaskProgress; subject?: string },
) => void;

export interface StartedTask {
  task: TaskRecord;
  /** The work watches it, stops, and ends the task itself as cancelled. */
  signal: AbortSignal;
  report: TaskReport;
}

const nowIso = (): string => new Date().toISOString();
const nameOf = (task: TaskRecord): string => `${task.kind} "${task.title}" (${task.id})`;

/** `id` is that of a task which an earlier process left unfinished. */
export function startTask(
  input: Pick<TaskRecord, 'kind' | 'series' | 'title' | 'cancellable' | 'intent'> & { id?: string },
): StartedTask {
  const { id = randomUUID(), kind, series, title, cancellable, intent } = input;
  const at = nowIso();
  const record: TaskRecord = {
    id,
    kind,
    series,
    seriesPath: currentDatabasePath(),
    title,
    startedAt: at,
    updatedAt: at,
    stage: 'starting',
    detail: '',
    state: 'running',
    ...(intent && { intent }),
    logPath: openRunLog(kind, series, id),
    cancellable,
  };
  const cancel = new AbortController();
  tasks.set(id, { record, cancel });
  appendLog(record.logPath, intentLine({ ...input, at, taskId: id }));
  logger.info(`task started: ${nameOf(record)}`);
  emit(record);
  return { task: record, signal: cancel.signal, report: reporterOf(id) };
}

function reporterOf(id: string): TaskReport {
  return (stage, detail = '', { batchId, progress, subject } = {}) => {
    const record = tasks.get(id)?.record;
    if (!record) return;
    if (progress) record.progress = { ...progress };
    else if (stage !== record.stage) delete record.progress;
    if (batchId) record.batchId = batchId;
    if (subject) record.subject = subject;
    Object.assign(record, { stage, detail, updatedAt: nowIso() });
    appendLog(record.logPath, actionLine({ ...record, at: record.updatedAt }));
    emit(record);
  };
}

export function finishTask(
  id: string,
  state: Exclude<TaskRecord['state'], 'running'>,
  note?: string,
  outcome?: Quantity,
  coverage?: TaskRecord['coverage'],
): void {
  const record = tasks.get(id)?.record;
  if (!record) return;
  Object.assign(record, { state, updatedAt: nowIso() });
  if (note) record.error = note;
  if (outcome) record.outcome = outcome;
  if (coverage) record.coverage = coverage;
  delete record.progress;
  appendLog(record.logPath, resultLine({ ...record, at: record.updatedAt, error: note }));
  logger.info(`task ${state}: ${nameOf(record)}`);
  emit(record);
}

/** Asks the work to stop. Answers the batch that it last submitted, which the provider would go on with. */
export function cancelTask(id: string): { batchId?: string } | null {
  const task = tasks.get(id);
  if (!task) return null;
  task.cancel.abort();
  appendLog(task.record.logPath, cancelLine(nowIso()));
  logger.info(`task cancel requested: ${nameOf(task.record)}`);
  return { batchId: task.record.batchId };
}

const endOf = (id: string): Promise<void> =>
  new Promise((resolve) => {
    const stopListening = subscribeTaskUpdates((task) => {
      if (task.id !== id || task.state === 'running') return;
      stopListening();
      resolve();
    });
  });

/** Before the file of a series goes: cancels what can be cancelled of the work on it, and waits for its end. */
export async function cancelTasksOn(seriesPath: string): Promise<void> {
  const ids = [...tasks.values()]
    .filter(({ record }) => record.seriesPath === seriesPath && record.cancellable && record.state === 'running')
    .map(({ record }) => record.id);
  const ended = ids.map(endOf);
  ids.forEach(cancelTask);
  await Promise.all(ended);
}

export function getTask(id: string): TaskRecord | null {
  const task = tasks.get(id);
  return task ? { ...task.record } : null;
}

/** The most recently changed first. */
export function listTasks(): TaskRecord[] {
  return [...tasks.values()]
    .map(({ record }) => ({ ...record }))
    .sort((a, b) => (a.updatedAt < b.updatedAt ? -1 : Number(a.updatedAt > b.updatedAt)))
    .reverse();
}

export function readTaskLog(id: string): string | null {
  const task = tasks.get(id);
  return task ? readRunLog(task.record.logPath) : null;
}

export function subscribeTaskUpdates(listener: (task: TaskRecord) => void): () => void {
  subscribers.add(listener);
  return () => subscribers.delete(listener);
}

/** The window that hears of every change and tells the author of the end; null when there is none any more. */
export function setTaskWindow(window: DesktopWindow | null): void {
  taskWindow = window;
  setSignalWindow(window);
}

/** Tells of a change. Whoever listens can fail without any effect on the task. */
function emit(record: TaskRecord): void {
  const snapshot = { ...record };
  const listeners = [
    ...subscribers,
    (task: TaskRecord) => taskWindow?.isOpen() && taskWindow.send('task:update', task),
    (task: TaskRecord) => onTaskSnapshot(task, listTasks()),
  ];
  for (const listener of listeners) {
    try {
      listener(snapshot);
    } catch {
      // The task goes on, and its log tells the rest.
    }
  }
}

export function __resetTaskRegistryForTest(): void {
  tasks.clear();
  subscribers.clear();
  setTaskWindow(null);
}
