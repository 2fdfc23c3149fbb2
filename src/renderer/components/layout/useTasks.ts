import { useEffect, useState } from 'react';
import type { TaskRecord } from '../../../shared/types/app/task';

type Tasks = ReadonlyMap<string, TaskRecord>;

const withTasks = (held: Tasks, tasks: TaskRecord[]): Tasks =>
  new Map([...held, ...tasks.map((task) => [task.id, task] as const)]);

/** What a task couldn't read is left for the author, and its card says how to go on. */
const hasLeftSome = ({ state, coverage }: TaskRecord): boolean =>
  state === 'failed' || (coverage !== undefined && coverage.read < coverage.sent);

const isSameWork = (one: TaskRecord, other: TaskRecord): boolean =>
  one.kind === other.kind && one.title === other.title && one.series === other.series;

/**
 * Every task that runs, and every one that has ended since this page was loaded until the author dismisses it. One that has
 * left nothing to do also gives way to the next that begins, and any to the same work begun again.
 */
export function useTasks(): { tasks: TaskRecord[]; dismiss(id: string): void } {
  const [held, setHeld] = useState<Tasks>(new Map());
  const [dismissed, setDismissed] = useState<ReadonlySet<string>>(new Set());

  useEffect(() => {
    let mounted = true;
    // Without the list, the card goes on with what it hears.
    taleweft.task.list().then(
      (listed) => {
        if (!mounted) return;
        const ended = listed.filter(({ state }) => state !== 'running').map(({ id }) => id);
        setDismissed((ids) => new Set([...ids, ...ended]));
        setHeld((heard) => withTasks(heard, listed));
      },
      () => undefined,
    );
    const stopListening = taleweft.on('task:update', (task) => setHeld((last) => withTasks(last, [task])));
    return () => {
      mounted = false;
      stopListening();
    };
  }, []);

  const all = [...held.values()];
  function isPast(task: TaskRecord): boolean {
    const later = all.filter(({ startedAt }) => startedAt > task.updatedAt);
    return dismissed.has(task.id) || later.some((next) => !hasLeftSome(task) || isSameWork(task, next));
  }
  return {
    tasks: all
      .filter((task) => task.state === 'running' || !isPast(task))
      .sort((a, b) => Number(a.updatedAt < b.updatedAt) - Number(a.updatedAt > b.updatedAt)),
    dismiss: (id) => setDismissed((ids) => new Set([...ids, id])),
  };
}
