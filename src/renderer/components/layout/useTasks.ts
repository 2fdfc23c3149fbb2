import { useEffect, useState } from 'react';
import type { TaskRecord } from '../../../shared/types/app/task';

type Tasks = ReadonlyMap<string, TaskRecord>;

const withTasks = (tasks: Tasks, newTasks: TaskRecord[]): Tasks =>
  new Map([...tasks, ...newTasks.map((task) => [task.id, task] as const)]);

/** What a task couldn't read is left for the author, and its card says how to go on. */
const hasLeftSome = ({ state, coverage }: TaskRecord): boolean =>
  state === 'failed' || (coverage !== undefined && coverage.read < coverage.sent);

const isSameWork = (task: TaskRecord, otherTask: TaskRecord): boolean =>
  task.kind === otherTask.kind && task.title === otherTask.title && task.series === otherTask.series;

/**
 * Every task that runs, and every one that has ended since this page was loaded until the author dismisses it. One that has
 * left nothing to do also gives way to the next that begins, and any to the same work begun again.
 */
export function useTasks(): { tasks: TaskRecord[]; dismiss(id: string): void } {
  const [tasks, setTasks] = useState<Tasks>(new Map());
  const [dismissed, setDismissed] = useState<ReadonlySet<string>>(new Set());

  useEffect(() => {
    let mounted = true;
    // Without the list, the card goes on with what it hears.
    taleweft.task.list().then(
      (listed) => {
        if (!mounted) return;
        const endedIds = listed.filter(({ state }) => state !== 'running').map(({ id }) => id);
        setDismissed((ids) => new Set([...ids, ...endedIds]));
        setTasks((heard) => withTasks(heard, listed));
      },
      () => undefined,
    );
    const stopListening = taleweft.on('task:update', (task) => setTasks((last) => withTasks(last, [task])));
    return () => {
      mounted = false;
      stopListening();
    };
  }, []);

  const taskList = [...tasks.values()];
  function isPast(task: TaskRecord): boolean {
    const laterTasks = taskList.filter(({ startedAt }) => startedAt > task.updatedAt);
    return dismissed.has(task.id) || laterTasks.some((next) => !hasLeftSome(task) || isSameWork(task, next));
  }
  return {
    tasks: taskList
      .filter((task) => task.state === 'running' || !isPast(task))
      .sort((a, b) => Number(a.updatedAt < b.updatedAt) - Number(a.updatedAt > b.updatedAt)),
    dismiss: (id) => setDismissed((ids) => new Set([...ids, id])),
  };
}
